/*
 * Scores how well two pacing stimuli match when it isn't known which phase of one belongs to which
 * phase of the other. ComparePComponents tries each shift that brings together two phases without
 * opposite signs, LayOver sums overlap and mismatch for it, and the shift with the highest margin
 * wins.
 */
#include "monitoring/pacing/stimulus_phases.h"

#include <algorithm>
#include <cstdlib>

namespace ecg::pacing {
namespace {

int PhaseOrZero(const Phases& phases, int phase) { return phase >= 1 && phase <= kMaxPPhases ? int{phases[phase]} : 0; }

/// A phase without a partner is all mismatch.
PhaseComparison LayOver(const Phases& candidate, const Phases& reference, int shift) {
  PhaseComparison comparison{.shift = shift, .overlap = 0, .mismatch = 0};
  // The range takes in phases of either side that stick out past the other. At shift -1, a
  // candidate of -30, 40 on a reference of 50 has overlap 40 and mismatch 30 + 10, so margin 0.
  for (int phase = std::min(1, 1 - shift); phase <= std::max(kMaxPPhases, kMaxPPhases - shift); ++phase) {
    const int own = PhaseOrZero(candidate, phase);
    const int other = PhaseOrZero(reference, phase + shift);
    comparison.overlap += std::min(std::abs(own), std::abs(other));
    // Opposite signs add up here, so such a pair costs the margin its larger size.
    comparison.mismatch += std::abs(own - other);
  }
  return comparison;
}

}  // namespace

int PhaseCount(const Phases& phases) {
  int count = kMaxPPhases;
  while (count > 0 && phases[count] == 0) --count;
  return count;
}

int LargestPhase(const Phases& phases, int count) {
  int largest = 1;
  for (int phase = 2; phase <= count; ++phase) {
    if (std::abs(phases[phase]) > std::abs(phases[largest])) largest = phase;
  }
  return largest;
}

int LargestPhaseSize(const Phases& phases) { return std::abs(phases[LargestPhase(phases)]); }

PhaseComparison ComparePComponents(const Phases& candidate, const Phases& reference) {
  // At least 1, so that an empty stimulus is compared too: its product of 0 passes the sign test.
  const int candidate_length = std::max(PhaseCount(candidate), 1);
  const int reference_length = std::max(PhaseCount(reference), 1);
  PhaseComparison best;
  for (int own = 1; own <= candidate_length; ++own) {
    for (int other = 1; other <= reference_length; ++other) {
      if (candidate[own] * reference[other] < 0) continue;
      const PhaseComparison comparison = LayOver(candidate, reference, other - own);
      if (comparison.Margin() > best.Margin()) best = comparison;
    }
  }
  return best;
}

}  // namespace ecg::pacing
