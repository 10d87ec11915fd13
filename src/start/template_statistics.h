#pragma once

#include "start/rest_cycles.h"

namespace ecg::start_pass {

/// Fills the empty form CurrentForm, and the leads of the current P type, from the single cycles with that mark. This
/// is for a record with two kinds of beats: its own measurements describe only one of them.
///
/// Sets AbortFlag and stops at a lead whose cycles have no QRS duration.
void CalcTemplateStats(const CycleMarks& marks, int mark);

}  // namespace ecg::start_pass
