#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "monitoring/data_blocks.h"
#include "record_passes/st_episodes/st_episodes.h"

namespace ecg {

// The event rules on ischaemic shifts of ST: 31 to 33 for an elevation, 34 and 35 for a depression.

/// Block and rule of the latest ST alarm that was reported. At first it is long ago, and any rule outranks it.
inline constexpr int kNoStAlarmBlock = -1000;
inline constexpr int kNoStAlarmRule = 50;
RECORDED(StartsAt<Integer, kNoStAlarmBlock>) LastStAlarmBlock;
RECORDED(StartsAt<SmallInt, kNoStAlarmRule>) LastStAlarmRule;
/// StEpisodePeak at the lead's latest alarm: a shift well beyond it may alarm again.
RECORDED(PerStShift<SmallInt>) StAlarmPeak;

/// [block][position of the lead]: the top of the QRS and the lower phase of T of the main form at the end of the block.
/// No analysis fills the two tables, so the rules on a depression compare with 0.
RECORDED(Table<SmallInt, 1, kMaxDataBlocks, 1, kMaxLeads>) FormBlockDescriptor13;
RECORDED(Table<SmallInt, 1, kMaxDataBlocks, 1, kMaxLeads>) FormBlockTMinimum;

/// Tests the rules for the open episode of a lead, which at the end of `block` has lasted `minutes`.
void TestStAlarmRules(int kind, int lead, int block, float minutes);

}  // namespace ecg
