#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/answer_state.h"
#include "recording/lead_list.h"

namespace ecg {

// The recording in steps of 5 seconds, as a pass over the stored beats finds them. Leads are positions in LeadList.

/// There is no value for the step.
inline constexpr int kNoTrend = -200;
using TrendValue = StartsAt<SmallInt, kNoTrend>;

/// What was measured in a step. ST levels and T values are in tenths of a millimetre, QT and PQ in hundredths of a
/// second.
struct TrendRecord {
  Table<TrendValue, 1, kMaxLeads> StLevel;
  Table<TrendValue, 1, kMaxLeads> TValue;
  TrendValue HeartRate;
  TrendValue Qt;
  TrendValue Pq;
};
RECORDED(Table<TrendRecord, 1, kMaxTrendSteps>) TrendTable;

/// Slope class of the ST segment, 1..3.
RECORDED(Table<TrendValue, 1, kMaxTrendSteps, 1, kMaxLeads>) StSlopeClassTrend;
/// Mean level of the signal behind the QRS; -125 = not measured in this step.
RECORDED(Table<TrendValue, 1, kMaxTrendSteps, 1, kMaxLeads>) RepolMeanTrend;
/// Mean ST level of the minute that ends with the step.
RECORDED(Table<TrendValue, 1, kMaxTrendSteps, 1, kMaxLeads>) StMinuteTrend;
/// 1 = right bundle branch block, 2 = another change of the conduction, 0 = none.
RECORDED(Table<SmallInt, 1, kMaxTrendSteps>) ConductionTrend;

}  // namespace ecg
