/*
 * Tidies the marks of rhythm and conduction in single walks from PassStartBeat to the beat before
 * BeatCount. A mark stands on the first beat of its episode and holds until the next mark, so
 * erasing one lets the episode before it run on. CorrectRhythmStartBeats and
 * ConsolidateConductionMarks change beat classes, and ConsolidateRhythmMarks counts beats by
 * class, so the order of the calls affects which rhythms count as too short.
 */
#include "record_passes/episodes/mark_cleanup.h"

#include <algorithm>

#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "record_passes/episodes/rhythm_terms.h"
#include "record_passes/pass_position.h"
#include "record_passes/stored_beats.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::episodes {
namespace {

/// The beats that make up a rhythm.
CodeSet ClassesOf(int rhythm) {
  switch (rhythm) {
    case kSinusRhythm:
    case kAvRhythm:
      return kRhythmClasses;
    case kSupraventricularTachycardia:
    case kSinusTachycardia:
      return kSupraventricularGroup | kNormalBeat;
    case kUndeterminedRhythm:
    case kAtrialRhythm:
    case kDoubtfulAtrialRhythm:
    case kFibrillationRhythm:
    case kMigrationRhythm:
      return kConductedClasses;
    case kVentricularRhythm:
    case kAberrantTachycardia:
      return kVentricularGroup | CodeSet{kConductionBeat, kParasystolicBeat};
    case kPacedRhythm:
      return {kPacedBeat, kMissedStimulusBeat, kUnconfirmedPacedBeat, kEarlyPacedBeat, kPseudofusionBeat};
    default:
      return {};
  }
}

// Judges a rhythm only when the next mark arrives, by the number of its own beats since its mark.
// The last rhythm of the pass meets no further mark and therefore stays as it is.
class MarkConsolidation {
 public:
  void Run() {
    for (int beat = PassStartBeat; beat < BeatCount; ++beat) {
      // The mark is settled before the beat is counted, so that the beat counts for the rhythm it
      // begins.
      if (RhythmMarks[beat] >= 0) Settle(beat, RhythmMarks[beat]);
      if (HasClass(beat, ClassesOf(rhythm_))) ++beats_;
    }
  }

 private:
  void Settle(int beat, int mark) {
    if (start_ == 0) {
      // With four countable beats in front, a mark at beat 5 stays there, while one at beat 4 has
      // only three before it and moves to beat 1. Later passes don't begin at beat 1 and keep
      // their first mark in place.
      if (beats_ < 4 && beat > 2 && PassStartBeat == 1) {
        MoveToFirstBeat(beat, mark);
      } else {
        Keep(beat, mark);
      }
    } else if (mark == RhythmMarks[start_] && mark != kPacedRhythm) {
      RhythmMarks[beat] = kNoRhythmMark;
    } else if (IsTooShortBefore(mark)) {
      Merge(beat, mark);
    } else {
      Keep(beat, mark);
    }
  }

  // The count in beats_ isn't reset, because the beats before the mark now belong to this rhythm.
  void MoveToFirstBeat(int beat, int mark) {
    RhythmMarks[beat] = kNoRhythmMark;
    RhythmMarks[1] = mark;
    PassStartRhythm = mark;
    start_ = 1;
    rhythm_ = mark;
  }

  void Keep(int beat, int mark) {
    previous_rhythm_ = rhythm_;
    rhythm_ = mark;
    start_ = beat;
    beats_ = 0;
  }

  bool IsTooShortBefore(int next_rhythm) const {
    // Two paroxysms stay two, however few beats lie between them.
    const auto lies_between = [&](CodeSet rhythms) {
      return rhythms.Has(previous_rhythm_) && rhythms.Has(next_rhythm);
    };
    if (lies_between(kWideRhythms) || lies_between({kFibrillationRhythm, kSupraventricularTachycardia})) return false;

    constexpr CodeSet kHardToRecognize = kRhythmsOfAPType | CodeSet{kFibrillationRhythm, kMigrationRhythm};
    // Returns at once, so the milder limit after a paroxysm doesn't apply here: an undetermined
    // rhythm of three beats before fibrillation is merged, one of four stays.
    if (rhythm_ == kUndeterminedRhythm && kHardToRecognize.Has(next_rhythm)) return beats_ <= 3;

    const bool ends_paroxysm = CodeSet{kUndeterminedRhythm, kSinusRhythm}.Has(rhythm_) &&
                               (kWideRhythms | kSupraventricularTachycardia).Has(previous_rhythm_);
    // Two beats of sinus rhythm right after a tachycardia are enough to stand; elsewhere a rhythm
    // needs three.
    return beats_ < (ends_paroxysm ? 2 : 3);
  }

  void Merge(int beat, int mark) {
    beats_ = 0;
    // The end of a tachycardia, of a ventricular or of a paced rhythm is sharp: the beats go to the next rhythm.
    if (previous_rhythm_ > kMigrationRhythm && previous_rhythm_ != kAvRhythm) {
      RhythmMarks[start_] = mark;
      RhythmMarks[beat] = kNoRhythmMark;
      rhythm_ = mark;
      return;
    }
    RhythmMarks[start_] = kNoRhythmMark;
    if (previous_rhythm_ == kFibrillationRhythm && HasMark(beat, {kPairMark, kParoxysmMark})) {
      rhythm_ = kFibrillationRhythm;
      previous_rhythm_ = kUndeterminedRhythm;
    } else {
      // The previous rhythm now lasts up to this beat, and previous_rhythm_ stays as it was
      // because the merged rhythm never counted.
      rhythm_ = mark;
      start_ = beat;
    }
  }

  /// The running rhythm, the beat of its mark (0 = none yet) and how many of its own beats it has had.
  int rhythm_ = kUndeterminedRhythm;
  int start_ = 0;
  int beats_ = 0;
  int previous_rhythm_ = kUndeterminedRhythm;
};

// The rate has to drop clearly but not too far: with 800 before, the interval after must lie
// between 960 and 1200. A pause marked as AV block is left alone.
bool IsShortPauseBeforeSlowerRhythm(int beat) {
  const int before = BeatRR[beat - 1];
  const int after = BeatRR[beat + 1];
  return HasClass(beat, kPauseBeat) && AvBlockMarks[beat] == 0 && BeatRR[beat] < Dur1500 && after > 1.2 * before &&
         after < 1.5 * before;
}

// The beats from start up to, but not including, end. If the short episode was a return to normal
// conduction, erasing its mark is enough: its beats keep their class and the conduction before it
// runs on.
void DissolveConductionEpisode(int start, int end) {
  const int code = BeatConductionCodes[start];
  BeatConductionCodes[start] = kNoConductionMark;
  if (code <= kNormalConduction) return;
  for (int beat = start; beat < end; ++beat) Relabel(beat, kConductionBeat, code);
}

}  // namespace

void CorrectRhythmStartBeats() {
  // Beat 3 is the earliest, since the interval of beat - 2 is read below.
  for (int beat = std::max<int>(PassStartBeat, 3); beat < BeatCount; ++beat) {
    if (!(kAtrialRhythms | CodeSet{kUndeterminedRhythm, kSinusRhythm}).Has(RhythmMarks[beat])) continue;
    // After an interval of 800, a supraventricular beat at 750 isn't early enough (the limit is
    // 720) and becomes normal.
    if (HasClass(beat - 1, kSupraventricularGroup) && BeatRR[beat - 1] > 0.9 * BeatRR[beat - 2]) {
      BeatClasses[beat - 1] = kNormalBeat;
    }
    if (IsShortPauseBeforeSlowerRhythm(beat)) Relabel(beat, kLateBeat, kPauseLikeMark);
  }
}

void ConsolidateRhythmMarks() { MarkConsolidation().Run(); }

void ConsolidateConductionMarks() {
  int last_mark = 0;
  for (int beat = PassStartBeat; beat < BeatCount; ++beat) {
    const int code = BeatConductionCodes[beat];
    if (code < 0) continue;
    if (last_mark == 0 && PassStartBeat == 1 && beat > 1 && beat <= 4) {
      BeatConductionCodes[beat] = kNoConductionMark;
      BeatConductionCodes[1] = code;
      PassStartConduction = code;
    } else if (last_mark > 0 && beat - last_mark < 3) {
      DissolveConductionEpisode(last_mark, beat);
    }
    last_mark = beat;
  }
}

}  // namespace ecg::episodes
