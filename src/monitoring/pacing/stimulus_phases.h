#pragma once

#include "base/numbers.h"
#include "base/table.h"
#include "monitoring/complex_window.h"

namespace ecg::pacing {

/// A stimulus in one lead: the signed amplitudes of its swings, 0 = none. How many of them the sampling catches differs
/// from beat to beat.
using Phases = Table<SmallInt, 1, kMaxPPhases>;

/// Number of the last phase that isn't 0; 0 = there is none.
int PhaseCount(const Phases& phases);

/// Number of the largest among the first `count` phases; the first one of equally large ones.
int LargestPhase(const Phases& phases, int count = kMaxPPhases);

/// Its size, without the sign.
int LargestPhaseSize(const Phases& phases);

/// One stimulus laid over another. As it starts, it says that the two fit in no way.
struct PhaseComparison {
  /// Phase n of the candidate lies on phase n + shift of the reference.
  int shift = 0;
  /// The amplitude that the two have in common, and that in which they differ, summed over the phases.
  int overlap = 0;
  int mismatch = 10'000;

  int Margin() const { return overlap - mismatch; }
};

/// The best of the ways in which a phase of the candidate meets one of the reference that doesn't point the other way.
PhaseComparison ComparePComponents(const Phases& candidate, const Phases& reference);

}  // namespace ecg::pacing
