#pragma once

namespace ecg {

/// What the delineation of the averaged cycles is done for.
enum class AveragedCycleUse {
  /// The first measures and codes of the leads in EcgResult.
  kAllWaves,
  /// Better P waves for the leads in which the average of SelectSimilarCycles agrees with the characteristic P wave and
  /// with the PQ of the record.
  kPWaveCorrection,
};

/// Appends the AveragedCycle of every lead to the record, behind WorkLength, and has it delineated there as
/// kRepresentativeCycle. A lead in which that fails keeps its row and loses its representative cycle (CycleRejected).
void DelineateAveragedCycles(AveragedCycleUse use);

}  // namespace ecg
