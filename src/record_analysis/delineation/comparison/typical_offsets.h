#pragma once

namespace ecg {

// Where a typical cycle has its landmarks: TypicalOffset (typical_cycle.h), and what follows from it.

/// The ordinary cycle whose distance from the QRS onset to its CyclePoint most other cycles share, 0 = too few agree.
int ChooseLandmarkCycle(int pass, int landmark);

/// Sets TypicalOffset by those cycles; a landmark without one keeps its offset. Entry 0 of CycleTEnd moves to shortly
/// before the place where the first P wave should begin.
void SetTypicalOffsets(int pass);

/// Sets ExpectedLandmark anew for a cycle that begins at CurrentQrsOnset. In the second sweep an ordinary cycle should
/// have its landmarks at the typical distances; of others it is only known that a QRS lasts 160 ms at most.
void ExpectLandmarks(int pass, int cycle);

/// When the leads never agreed on the end of T, its offset is taken from CycleTEnd. False when the pass has no ordinary
/// cycle left.
[[nodiscard]] bool CompleteTypicalTEnd(int pass);

/// Sets AveragedCyclePreOnset so that the averaged cycle holds P and T; where it can't hold both, T.
void SetAveragedCycleWindow();

}  // namespace ecg
