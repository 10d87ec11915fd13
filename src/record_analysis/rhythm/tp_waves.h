#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_tables.h"
#include "recording/lead_list.h"

namespace ecg {

// The TP stretch, from the end of the T wave to the next P wave or QRS, is where a lead shows nothing but atrial waves
// (flutter, fibrillation) and tremor.

/// Length in samples of the TP stretch before the cycle; may be 0 or negative.
RECORDED(Table<SmallInt, 1, kMaxLeads, 1, kMaxCycles>) TpLength;
/// Height of the waves in it, see MeasureSwingAmplitude.
RECORDED(Table<SmallInt, 1, kMaxLeads, 1, kMaxCycles>) TpSwing;
/// Mean TpSwing of the lead over its long stretches, 0 = there are too few.
RECORDED(Table<SmallInt, 1, kMaxLeads>) AtrialActivityLevel;
/// How far the signal beside the lead's QRS complexes lies below zero at most, in signal units; 0 = it doesn't.
RECORDED(Table<SmallInt, 1, kMaxLeads>) LeadLevelMax;

/// Measures the TP stretches of a pass and prepares its leads for the search for cycles: QRS complexes in quiet
/// surroundings are replaced by a line, leads with atrial waves are smoothed. It works with the cycles that an earlier
/// analysis found; without any it only sets the AtrialActivityLevel of the leads to 0. Paced recordings stay as they
/// are.
void MeasureTpWaves(int pass);

/// What AtrialActivityLevel becomes by TpLength and TpSwing of the lead; `long_stretches` is the number of stretches
/// that were measured now and have at least kLongTpStretch samples.
int MeanTpSwing(int pass, int lead, int long_stretches);
inline constexpr int kLongTpStretch = 30;

}  // namespace ecg
