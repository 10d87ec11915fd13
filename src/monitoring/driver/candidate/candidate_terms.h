#pragma once

#include <optional>

#include "monitoring/complex_window.h"
#include "monitoring/driver/pass_terms.h"
#include "recording/lead_list.h"

namespace ecg::driver {

// Terms of the rules that weigh the candidate (complex 0) against complex 1. Leads are positions in LeadList.

/// By how much the candidate is more like its best form than complex 1 is like its own.
inline int SimilarityGap() { return NewComplex().BestMatch().Similarity - LatestComplex().BestMatch().Similarity; }

/// From complex 2 to the candidate: one interval of the rhythm when complex 1 is no beat.
inline int SpanAroundLatest() { return NewComplex().RR + LatestComplex().RR; }

/// Tells whether the interval before the candidate is like the three before it.
inline bool CandidateKeepsTheRhythm() {
  return FitsIntervalsOf(NewComplex().RR, {kLatestComplex, kCurrentComplex, kPreviousComplex});
}

/// Tells whether more than five in six leads show a complex poorly.
inline bool IsWeakNearlyEverywhere(const QrsComplex& complex) {
  return complex.WeakLeadCount > LeadCount * (10.0 / 12);
}

/// Tells whether the candidate is very wide and begins right behind the QRS of complex 1, as a T wave does.
bool IsWideWaveBehindLatest();

/// Tells whether the deflections near a complex are too large to be P waves.
bool IsRestlessNear(const QrsComplex& complex, int lead);

/// The one wave of a QRS that goes in one direction only.
struct MonophasicWave {
  bool upward = false;
  int amplitude = 0;
  /// Between the wave points on both sides of it; above 0.
  int duration = 0;
  /// Amplitude per sample of that duration.
  float steepness = 0;
};

/// None when the complex goes both ways in the lead, or the bounds of its wave are unknown.
std::optional<MonophasicWave> FindMonophasicWave(const QrsComplex& complex, int lead);

}  // namespace ecg::driver
