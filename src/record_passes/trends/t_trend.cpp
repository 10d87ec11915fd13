#include "record_passes/trends/t_trend.h"

#include <algorithm>

#include "monitoring/step_trends.h"
#include "record_passes/pass_position.h"
#include "record_passes/trends/step_sums.h"
#include "recording/monitoring_events.h"
#include "recording/monitoring_result.h"
#include "recording/processing_options.h"

namespace ecg {
namespace {

bool WasReportedLately(int lead, int block) {
  return TAlarmBlocks[lead] + 9 >= block || StAlarmCounts[kElevation][lead] + 5 >= block ||
         StAlarmCounts[kDepression][lead] + 5 >= block;
}

/// A change of conduction changes the T waves with it, and they take minutes to settle.
bool ConductionHasSettled() {
  return ConductionMarkBeat == 0 || BeatOnset[BeatCursor] - BeatOnset[ConductionMarkBeat] > 5 * PortionLength;
}

/// Result: the step of the last minute from which the value has fallen further than `drop` knew; 0 = none.
int FindDeeperFall(int lead, int value, TDrop& drop) {
  int from_step = 0;
  for (int step = PassStep - 1; step >= std::max(PassStep - 13, 1); --step) {
    const int earlier = TrendTable[step].TValue[lead];
    if (earlier > kNoTrend && value - earlier < drop.fall) {
      drop = {value - earlier, BeatCursor};
      from_step = step;
    }
  }
  return from_step;
}

/// A T wave that was nearly as deep in the minute before that step only swings: the fall shrinks to what is new.
void DiscountEarlierDepth(int lead, int value, int from_step, TDrop& drop) {
  const float limit = 10.0F * P_sm_to[lead];
  for (int step = from_step - 1; step >= std::max(from_step - 12, 1) && static_cast<float>(drop.fall) < limit; --step) {
    const int earlier = TrendTable[step].TValue[lead];
    if (earlier > kNoTrend && value - earlier > drop.fall) drop = {value - earlier, BeatCursor};
  }
}

}  // namespace

void EndTStep(int lead, int block, const ValueSum& t_depth, int heart_rate, TDrop& drop) {
  if (t_depth.count < (heart_rate < kSlowStepRate ? 1 : 2)) return;
  const int value = -t_depth.Mean();
  if (value < MonitoringResult.TValueMin[lead]) {
    MonitoringResult.TValueMin[lead] = value;
    MonitoringResult.TValueMinPosition[lead] = BeatOnset[BeatCursor];
  }
  if (!PassesTakeParts()) return;

  TrendTable[PassStep].TValue[lead] = value;
  const bool deep = static_cast<float>(value) < 10.0F * P_to[lead];
  if (!deep || WasReportedLately(lead, block) || !ConductionHasSettled()) return;
  DiscountEarlierDepth(lead, value, FindDeeperFall(lead, value, drop), drop);
}

}  // namespace ecg
