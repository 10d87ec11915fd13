#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "monitoring/beat_classes.h"

namespace ecg {

// The changes of rhythm that the walk over the beats has accepted.

inline constexpr int kMaxRhythmEvents = 1000;

/// The latest rhythms in the order of time: the beat at which each began, and its code. Entries above `count` are 0.
struct RhythmEventTable {
  Table<Integer, 1, kMaxRhythmEvents> beats;
  Table<SmallInt, 1, kMaxRhythmEvents> codes;
  SmallInt count;
};
RECORDED(RhythmEventTable) RhythmEventList;

/// 1 once atrial fibrillation has set in during the recording, rather than been there from its start.
RECORDED(Byte) AfOnsetFlag;
/// 1 = an ST episode was open or suspected when the latest ventricular rhythm began.
RECORDED(Byte) StEpisodeOpenFlag;

/// The early beats that are no extrasystoles in a rhythm, because it consists of them; most rhythms have none.
CodeSet ClassOfRhythm(int rhythm);

/// Appends the rhythm that is marked at BeatCursor. A full list drops its oldest 100 entries first.
void AddRhythmEvent();

/// Starts the list, and the rhythm in force, with the rhythm of the first beat of the recording.
void StartRhythmEvents();

/// Takes up the rhythm that is marked at BeatCursor, a beat of `block`, unless the one in force goes on right behind
/// it.
void FollowRhythmMark(int block);

/// At the start of a pass: takes up a mark that an earlier pass has put on a beat of the part before.
void FollowStoredRhythmMark();

}  // namespace ecg
