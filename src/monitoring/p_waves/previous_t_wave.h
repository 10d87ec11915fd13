#pragma once

#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "recording/beat_tables.h"

namespace ecg::atrial {

/// How far ST and T of the previous beat stray from those of the beats before it; 0 without such a beat.
inline int PreviousRepolDeviation(int lead) {
  return PreviousBeat >= 1 ? int{BeatRepolDeviation[PreviousBeat][lead]} : 0;
}

/// Tells whether they stray by at least so much behind a usual QRS: then something has disturbed the lead shortly
/// before the P wave.
inline bool PreviousTWaveIsDisturbed(int lead, int deviation) {
  return PreviousRepolDeviation(lead) >= deviation && PreviousComplex().MatchStatus == kCurrentFormMatch;
}

}  // namespace ecg::atrial
