#pragma once

namespace ecg {

/// Averaging many cycles blurs a P wave whose PQ varies. This chooses the two cycles of each pass whose P waves agree
/// best and replaces AveragedCycle, Ap1_har and Ap2_har of the leads by their means. A lead that doesn't get both
/// (SimilarCycleCount) has no averaged cycle afterwards. An_pq comes first.
void SelectSimilarCycles();

}  // namespace ecg
