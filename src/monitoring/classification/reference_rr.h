#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/answer_state.h"

namespace ecg {

// How ReferenceRR (start_references.h) has moved with the beats.

/// ReferenceRR at the end of each 5-second step, in samples; 0 = none.
RECORDED(Table<SmallInt, 1, kMaxTrendSteps>) RrTrend;
/// The step of RrTrend that is filled next.
RECORDED(StartsAt<SmallInt, 1>) RrTrendIndex;
/// Absolute onset of the complex that moved ReferenceRR last.
RECORDED(StartsAt<Integer, -2000>) ReferenceRRPosition;

}  // namespace ecg
