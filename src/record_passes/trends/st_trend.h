#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_passes/trends/step_sums.h"
#include "recording/lead_list.h"

namespace ecg {

// The ST level of a lead from step to step. Each step with a level is written twice: when it ends, smoothed with the
// one before it; and when the next one ends, smoothed with both neighbours. A neighbour counts the less, the further
// away it is. Only the second value can become an extreme of the recording.

/// The weighted mean of a step before any smoothing, in tenths of a millimetre, and the weight of its beats.
struct StepStMean {
  Integer level;
  Integer weight;
};

/// The two latest steps in which a lead had a level.
struct LeadStHistory {
  /// Number of the latest one, 0 = none yet; and its distance from the one before it.
  SmallInt StLastStep;
  SmallInt StGap;
  StepStMean last;
  StepStMean before_last;
};
RECORDED(Table<LeadStHistory, 1, kMaxLeads>) StHistory;

/// Enters the level, slope class and mean of a lead (position in LeadList) for PassStep, which ends at BeatCursor with
/// this heart rate.
void EndStStep(int lead, const StepSums& step, int heart_rate);

/// Fills StMinuteTrend for the blocks of the pass.
void AverageStOverMinutes();

}  // namespace ecg
