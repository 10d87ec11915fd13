#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_tables.h"

namespace ecg {

/// End of the cycle's T wave over the leads of the pass, 0 = none. Entry 0 is estimated for the T wave before the first
/// cycle.
RECORDED(Table<Integer, 1, kMaxPasses, 0, kMaxCycles>) CycleTEnd;

}  // namespace ecg
