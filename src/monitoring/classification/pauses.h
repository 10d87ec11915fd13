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
/// Number of pause-like beats after an interval of more than 1.65 times ReferenceRR.
RECORDED(Integer) LongPauseCount;
/// Number of such or long intervals in a row, up to the present beat.
RECORDED(SmallInt) LongRrRun;
/// Absolute onset of the latest extrasystole or pause.
RECORDED(Integer) LastEctopicOnset;

}  // namespace ecg
