#pragma once

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"

namespace ecg {

// How the passes of all rooms read and rewrite a stored beat.

/// The entry of a per-beat table, for rules that look around a beat: a beat before the first or behind the last one
/// reads as cleared.
template <class T>
typename T::Value AtBeat(const PerBeat<T>& table, int beat) {
  return beat >= 1 && beat <= BeatCount ? table[beat] : T{};
}

/// The time of a beat, in seconds of the recording.
inline int SecondOfBeat(int beat) { return RoundedMean(AtBeat(BeatOnset, beat), Dur1000); }

/// Tells whether the interval before the beat neither begins nor ends at an artefact. Not so for beat 1.
inline bool IsCleanInterval(int beat) {
  return HasOtherClass(beat, kArtefactBeat) && HasOtherClass(beat - 1, kArtefactBeat);
}

/// Value of BeatConductionCodes where nothing changes.
inline constexpr int kNoConductionMark = -1;

/// Keep a rhythm or a ConductionCode up to date during a walk: call them for every beat.
inline void FollowRhythm(int beat, int& rhythm) {
  if (RhythmMarks[beat] >= 0) rhythm = RhythmMarks[beat];
}
inline void FollowConduction(int beat, int& conduction) {
  if (BeatConductionCodes[beat] >= 0) conduction = BeatConductionCodes[beat];
}

inline void Relabel(int beat, int beat_class, int mark = kNoMark) {
  BeatClasses[beat] = beat_class;
  EctopyMarks[beat] = mark;
}

/// A late beat whose interval has grown by more than half at once: it may be a pause after all. Not for beat 1.
inline bool IsAbruptLateBeat(int beat) {
  return HasClass(beat, kLateBeat) && HasMark(beat, {kNoMark, kPauseLikeMark}) && BeatRR[beat] > 1.5 * BeatRR[beat - 1];
}

}  // namespace ecg
