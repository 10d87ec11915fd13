#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"
#include "recording/monitoring_events.h"

namespace ecg {

// Episodes of ST elevation and depression, found in the trend of the 5-second steps.
//
// Block by block the highest and the lowest level of each lead are collected (st_episodes.cpp). From these extremes an
// episode is suspected, opened, followed and closed (lead_episode.h). While it is open it is held against the ST alarm
// rules (st_alarms.h); a closed one goes into "ep_st.tmp" (episode_report.h). Episodes live on from pass to pass.
//
// Levels are in tenths of a millimetre, times are steps.

/// [kElevation or kDepression][position of the lead]
template <class T>
using PerStShift = Table<T, kElevation, kDepression, 1, kMaxLeads>;

/// First step of the open episode, and of one that is only suspected; 0 = none. At most one of the two is set.
RECORDED(PerStShift<Integer>) StEpisodeStart;
RECORDED(PerStShift<Integer>) StEpisodeSuspect;
/// Latest step that kept the open episode going.
RECORDED(PerStShift<Integer>) StEpisodeLastStep;
/// Mean level of a minute before the episode.
RECORDED(PerStShift<SmallInt>) StEpisodeBase;
/// Its farthest level, and the step of that one, whose ConductionTrend is that of the episode.
RECORDED(PerStShift<SmallInt>) StEpisodePeak;
RECORDED(PerStShift<SmallInt>) StEpisodePeakStep;
/// How far a shift lies off its base that has grown beyond StAlarmLimits in the latest block; below 0 for a depression,
/// 0 = none has.
RECORDED(PerStShift<SmallInt>) StEpisodeRise;

/// Follows the episodes through the blocks of the pass, whose trends must be filled. Walks the beats once more, and so
/// moves BeatCursor, PassStep, CurrentRhythm and VentricularRhythmFlag.
void CollectStEpisodes();

/// Forgets the open and the suspected episodes of all leads.
void CancelStEpisodes();

}  // namespace ecg
