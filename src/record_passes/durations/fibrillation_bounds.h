#pragma once

namespace ecg::durations {

// Only the fastest beats of a fibrillation pass for extrasystoles. How far it really reaches shows in the beats around
// such a run: short or unsteady intervals, and atrial waves that rival P.

enum class Towards { kStart = -1, kEnd = 1 };

enum class BoundVerdict {
  kJoins,
  kUnknown,  ///< an artefact: the search goes on behind it
  kStops,
};

/// Judges a beat that the search for a bound of the fibrillation has reached, against the mean interval of the run.
BoundVerdict JudgeBoundBeat(int beat, Towards direction, int mean_rr);

}  // namespace ecg::durations
