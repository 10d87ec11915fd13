#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// A recording can be passed over in parts (TextLogOn), each of which goes on where the one before it ended. A part may
// find that a rhythm began among the beats of an earlier one, which are in the file of beats, "Fanh2.tmp", by then.

/// Number of beats in that file.
RECORDED(Integer) StoredBeatCount;
/// 1 = a pass has changed the rhythm mark of one of them.
RECORDED(Byte) StoredMarkChanged;

/// First beats of the episodes that the previous part left open; 0 = none. One of fibrillation, one of a ventricular or
/// aberrant rhythm, and one of any other run of ectopic beats, which may yet turn out to be fibrillation.
RECORDED(Integer) OpenAfEpisodeStart;
RECORDED(Integer) OpenVEpisodeStart;
RECORDED(Integer) OpenSvEpisodeStart;

/// Copies the beat's entry of RhythmMarks into its record of the file, if there is such a record. Raises an Error when
/// the file fails.
void StoreBeatRhythmMark(int beat);

/// To be called when a beat has got a new rhythm mark. If the beat is a stored one, this rewrites its record and lets
/// the following passes start from that rhythm (PassStartRhythm, StoredMarkBeat, PassStartBeat, StoredMarkChanged).
void StoreChangedRhythmMark(int beat);

}  // namespace ecg
