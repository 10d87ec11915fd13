#pragma once

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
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

/// Phases have something in common only as far as they point the same way.
inline MatchPoints ComparePhase(Wave reference, Wave candidate, bool with_durations) {
  const int in_same_direction = reference.amplitude > 0 ? candidate.amplitude : -candidate.amplitude;
  MatchPoints points{std::clamp(in_same_direction, 0, std::abs(reference.amplitude)),
                     std::abs(reference.amplitude - candidate.amplitude)};
  if (with_durations && reference.duration > 0 && candidate.duration > 0) {
    points.unlike += RoundedHalf(std::abs(reference.duration - candidate.duration));
  }
  return points;
}

/// The shift is a constant, so that the compiler knows which phase has no partner.
template <int kShift>
WavePairing PairPhases(const TPhases& reference, const TPhases& candidate, bool with_durations) {
  MatchPoints points;
  for (const int phase : {kFirstTElement, kSecondTElement}) {
    const Wave partner = IsTPhase(phase + kShift) ? candidate[phase + kShift] : Wave{};
    points += ComparePhase(reference[phase], partner, with_durations);
  }
  if (kShift != 0) points.unlike += std::abs(candidate[UnpairedCandidatePhase(kShift)].amplitude);
  return {points, kShift};
}

/// The shift is -1, 0 or 1.
inline WavePairing CompareTWaveComponents(const TPhases& reference, const TPhases& candidate, bool with_durations) {
  const auto has_two_phases = [](const TPhases& phases) { return phases[kSecondTElement].amplitude != 0; };
  WavePairing best;
  if (has_two_phases(reference)) best.TakeIfBetter(PairPhases<-1>(reference, candidate, with_durations));
  best.TakeIfBetter(PairPhases<0>(reference, candidate, with_durations));
  if (has_two_phases(candidate)) best.TakeIfBetter(PairPhases<1>(reference, candidate, with_durations));
  return best;
}

}  // namespace ecg::qrs_forms
