#pragma once

namespace ecg {

/// Averages the typical cycles of every lead, aligned on their QRS onset, to its AveragedCycle. A lead without any gets
/// zeros and loses its representative cycle (CycleRejected). The cycles are grouped, and the representative cycles and
/// AveragedCyclePreOnset are set before.
void BuildAveragedCycles();

}  // namespace ecg
