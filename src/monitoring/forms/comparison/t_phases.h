#pragma once

#include "base/table.h"
#include "monitoring/forms/comparison/comparator.h"
#include "monitoring/forms/comparison/wave_grades.h"
#include "monitoring/qrs_descriptor.h"

// A T wave may be found with one phase in one beat and with two in the next, so the phases of two T waves are paired in
// the way that fits best.
namespace ecg::qrs_forms {

using TPhases = Table<Wave, kFirstTElement, kSecondTElement>;

inline TPhases TPhasesOf(const QrsDescriptor& descriptor, int lead) {
  return {WaveOf(descriptor, lead, kFirstTElement), WaveOf(descriptor, lead, kSecondTElement)};
}

/// The phase of the candidate that a shift other than 0 leaves without a partner.
inline int UnpairedCandidatePhase(int shift) { return shift > 0 ? kFirstTElement : kSecondTElement; }

/// The shift is -1, 0 or 1.
WavePairing CompareTWaveComponents(const TPhases& reference, const TPhases& candidate, bool with_durations);

}  // namespace ecg::qrs_forms
