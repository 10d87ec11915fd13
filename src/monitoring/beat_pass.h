#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// From where, and from which state, a pass over the stored beats of a recording starts.

/// First beat, and first and last 30-second block. The last one is that of the header of the recording: 0 during
/// monitoring. Whoever runs the passes sets the blocks.
RECORDED(StartsAt<Integer, 1>) PassStartBeat;
RECORDED(StartsAt<SmallInt, 1>) PassStartBlock;
RECORDED(SmallInt) PassEndBlock;
/// The rhythm there (as in RhythmMarks) and the beat at which it began.
RECORDED(SmallInt) PassStartRhythm;
RECORDED(StartsAt<Integer, 1>) StoredMarkBeat;
/// The rhythm before that one, and its beat.
RECORDED(SmallInt) PreviousRhythm;
RECORDED(Integer) PreviousRhythmBeat;
/// ConductionCode and AtrialState there.
RECORDED(SmallInt) PassStartConduction;
RECORDED(SmallInt) PassStartPacedState;

/// The ConductionCode in force at the beat that the pass has reached. A new ECG at rest taken there belongs to it.
RECORDED(SmallInt) ConductionState;

// What the search for supraventricular tachycardias hands on from one pass to the next.

/// Number of early beats that turned out to be part of an irregular rhythm, by the pattern of the intervals around
/// them.
RECORDED(Integer) SvtPatternRelabelCount;
/// Number of findings in the timing of single beats that say the same.
RECORDED(Integer) SvtTimingEvidenceCount;
/// Last beat of the stretch whose pattern of intervals is known.
RECORDED(Integer) RRPatternWindowEnd;

}  // namespace ecg
