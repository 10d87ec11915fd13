/*
 * Scores two T waves under each allowed pairing of their phases and keeps the best pairing with
 * its shift.
 */
#include "monitoring/forms/comparison/t_phases.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"

namespace ecg::qrs_forms {
namespace {

MatchPoints ComparePhase(Wave reference, Wave candidate, bool with_durations) {
  const int in_same_direction = reference.amplitude > 0 ? candidate.amplitude : -candidate.amplitude;
  // Amplitudes -40 and -30 give 30 points alike and 10 unlike; 40 and -10 give 0 and 50.
  MatchPoints points{std::clamp(in_same_direction, 0, std::abs(reference.amplitude)),
                     std::abs(reference.amplitude - candidate.amplitude)};
  // A missing partner has duration 0, so it costs amplitude points only.
  if (with_durations && reference.duration > 0 && candidate.duration > 0) {
    points.unlike += RoundHalfEven(0.5 * std::abs(reference.duration - candidate.duration));
  }
  return points;
}

}  // namespace

WavePairing CompareTWaveComponents(const TPhases& reference, const TPhases& candidate, bool with_durations) {
  // Shift -1 pairs the reference's second phase with the candidate's first, so the reference needs
  // a second one.
  const int first = reference[kSecondTElement].amplitude != 0 ? -1 : 0;
  const int last = candidate[kSecondTElement].amplitude != 0 ? 1 : 0;

  WavePairing best;
  for (int shift = first; shift <= last; ++shift) {
    MatchPoints points;
    for (const int phase : {kFirstTElement, kSecondTElement}) {
      const Wave partner = IsTPhase(phase + shift) ? candidate[phase + shift] : Wave{};
      points += ComparePhase(reference[phase], partner, with_durations);
    }
    // The loop visits reference phases only, so the candidate's leftover phase is charged here.
    if (shift != 0) points.unlike += std::abs(candidate[UnpairedCandidatePhase(shift)].amplitude);
    best.TakeIfBetter({points, shift});
  }
  return best;
}

}  // namespace ecg::qrs_forms
