#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// What the analysis remembers of long intervals, to tell a pause from an irregular rhythm and to see whether pauses
// come back at one interval, as a conduction block makes them. Intervals are in samples.

/// The latest pause-like beats, newest first: their intervals and beat numbers; 0 = empty.
RECORDED(Table<SmallInt, 1, 20>) PauseHistoryRR;
RECORDED(Table<Integer, 1, 20>) PauseHistoryBeat;
/// 1 = recent pauses repeat one interval; and the mean of it, which only counts then.
RECORDED(Byte) PeriodicPausesFlag;
RECORDED(SmallInt) PeriodicPauseMeanRR;
/// Mean interval from the last P wave before a pause to the extra atrial wave in it; 0 = too few.
RECORDED(SmallInt) ExtraPMeanInterval;
/// First beat of the run of pauses that is going on; 0 = none.
RECORDED(Integer) PauseRunStart;
/// Its pauses by PauseKind, their mean interval, and the number of ordinary beats since the last of them.
RECORDED(Table<Integer, 0, 4>) PauseRunKindCounts;
RECORDED(SmallInt) PauseRunMeanRR;
RECORDED(SmallInt) PauseRunQuietBeats;
/// Mean BeatAtrialInterval of the pauses of that run; 0 = none. It stays when the run has ended.
RECORDED(SmallInt) PauseRunMeanPP;
/// Number of pause-like beats after an interval of more than 1.65 times ReferenceRR.
RECORDED(Integer) LongPauseCount;
/// Number of such or long intervals in a row, up to the present beat.
RECORDED(SmallInt) LongRrRun;
/// Absolute onset of the latest extrasystole or pause.
RECORDED(Integer) LastEctopicOnset;

/// Decides whether the interval before the beat under analysis is a pause or merely long, and of which kind; keeps the
/// history and the runs of pauses. Needs more than three beats. Its stages are in pauses/pause_stages.h.
void ClassifyPause();

}  // namespace ecg
