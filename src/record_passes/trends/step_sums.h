#pragma once

#include "base/table.h"
#include "record_passes/trends/pass_findings.h"
#include "recording/lead_list.h"

namespace ecg {

// What the beats of one 5-second step add up to. Intervals are in samples, levels in tenths of a millimetre.

struct LeadStepSums {
  /// A beat weighs the more, the better its ST segment agrees with those of the beats before it.
  int WeightSum = 0;
  int WeightedBeats = 0;
  int WeightedStSum = 0;
  int WeightedSlopeClassSum = 0;
  /// Mean level of the ST segment, and depth of a negative T wave.
  ValueSum mean_level;
  ValueSum t_depth;
};

struct StepSums {
  Table<LeadStepSums, 1, kMaxLeads> leads{};
  ValueSum pq;
  ValueSum qt;
  /// By the code of the rhythm in force.
  Table<ValueSum, 0, 14> rhythm_rr{};
  /// Beats with a wide complex.
  int StepVentricularBeats = 0;
};

/// Below this heart rate a step has so few beats that a single value has to do.
inline constexpr int kSlowStepRate = 55;

/// Tells whether the beat came from the atria and was conducted as usual, so that its ST and T are the patient's own.
bool HasOwnRepolarization(int beat);

/// Adds what was measured in a beat of the block, apart from its interval; keeps the longest PQ of the recording.
void AddBeatToStep(int beat, int block, StepSums& step, PassFindings& findings);

}  // namespace ecg
