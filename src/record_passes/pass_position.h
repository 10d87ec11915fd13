#pragma once

#include <string>

#include "base/numbers.h"
#include "base/recorded.h"
#include "monitoring/beat_classes.h"
#include "record_passes/stored_beats.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"

namespace ecg {

// Where the walk that builds the conclusion stands, and what is in force there.

/// The beat that it has reached.
RECORDED(Integer) BeatCursor;
/// The 5-second step that it is filling. (StStepCount is the step of the monitoring, which a pass leaves alone.)
RECORDED(SmallInt) PassStep;

/// The rhythm in force, as in RhythmMarks, and the beat at which it began.
RECORDED(SmallInt) CurrentRhythm;
RECORDED(Integer) CurrentRhythmBeat;
/// Not 0 while the ventricles are excited from within, by a rhythm of their own or by a pacemaker: ST and QT mean
/// nothing then.
RECORDED(SmallInt) VentricularRhythmFlag;

/// Rhythms with wide complexes.
inline constexpr CodeSet kWideRhythms{kVentricularRhythm, kAberrantTachycardia};

/// What VentricularRhythmFlag has to be in a rhythm, which is paced in this way if it is a paced one.
bool IsExcitedFromWithin(int rhythm, int pacing_state);
/// Brings VentricularRhythmFlag up to the rhythm mark of a beat, if it has one.
void FollowExcitation(int beat);

// ---- The time grid: blocks of 30 seconds, each of six steps

inline constexpr int kStepsPerBlock = 6;
inline constexpr int kBlocksPerMinute = 2;
inline constexpr int kStepsPerMinute = kBlocksPerMinute * kStepsPerBlock;
inline constexpr int kBlocksPerFiveMinutes = 5 * kBlocksPerMinute;
inline constexpr int kBlocksPerHour = 60 * kBlocksPerMinute;

inline int StepLength() { return PortionLength / kStepsPerBlock; }
constexpr int FirstStepOfBlock(int block) { return (block - 1) * kStepsPerBlock + 1; }

/// The QRS onset of a beat; 0 for one that isn't counted.
inline int OnsetOfBeat(int beat) { return AtBeat(BeatOnset, beat); }

/// The beat at which the walk of a block begins; below 1 when it has none.
int FirstWalkedBeat(int block);
/// Tells whether a beat of the block is the last one of the step.
bool BeatEndsStep(int beat, int step, int block);
/// The step that follows when a beat has ended one: steps without a beat are skipped, and the last one of the day never
/// ends.
int StepAfter(int step, int beat);

/// Hours, minutes and seconds, as in "1:5:3".
std::string HoursMinutesSeconds(int seconds);

/// The hour of the day in which a block ends. The one after the midnight within a recording is 24, not 0.
int HourOfBlock(int block);
/// Tells whether the block lies between 23 and 7 o'clock.
bool IsNightBlock(int block);

}  // namespace ecg
