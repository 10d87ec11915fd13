#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_tables.h"

namespace ecg {

/// End of the cycle's T wave over the leads of the pass, 0 = none. Entry 0 is estimated for the T wave before the first
/// cycle.
RECORDED(Table<Integer, 1, kMaxPasses, 0, kMaxCycles>) CycleTEnd;

/// Sets CycleTEnd and CycleQt of a cycle that has a CommonQrsOnset: every lead shows where its T wave ends, and the
/// steeper its last limb is, the more it counts. Without such a lead the end is assumed by the expected QT, and CycleQt
/// stays 0. Both are 0 before; DelineationSignal holds only the means of its blocks.
///
/// A cycle whose T wave the record's end would cut is excluded. A ventricular beat that falls into the T wave has its
/// CommonQrsOnset moved to the end of T.
void FindTEnd(int pass, int cycle);

/// Sets entry 0 of CycleTEnd: as far before the first R peak as the T waves of the pass end before theirs.
void EstimateTEndBeforeFirstCycle(int pass);

/// Sets TypicalQt. QT hardly changes within seconds: when most cycles agree on it, the T ends of the others are taken
/// for mistakes and moved there.
void FitTEndsToTypicalQt();

}  // namespace ecg
