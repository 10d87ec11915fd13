#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// What the conclusion rules leave of the statements that they chose.

/// Entry 0 is the final level of urgency, entries 1..10 are the numbers of the first statements; 0 = none.
RECORDED(Table<Byte, 0, 10>) ConclusionCodes;
/// Highest urgency of the statements on each area.
RECORDED(Table<Byte, 1, 16>) AreaUrgency;

}  // namespace ecg
