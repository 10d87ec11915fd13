// Pauses in the light of the rhythms: one behind an extrasystole, or at the end of a tachycardia, means something else
// than one out of a steady sinus rhythm.

#include <algorithm>

#include "monitoring/beat_pass.h"
#include "record_passes/beats/beat_passes.h"
#include "record_passes/stored_beats.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

void MakePause(int beat, int kind) {
  BeatClasses[beat] = kPauseBeat;
  PauseKind[beat] = kind;
}

/// Of two long intervals in a row the monitoring may have marked only the second, shorter one.
void TakeOverNextPause(int beat) {
  const int rr = BeatRR[beat];
  const bool is_long = rr > 1.2 * BeatReferenceRR[beat] || rr > Dur1800;
  const bool longer_than_next_pause = HasClass(beat + 1, kPauseBeat) && rr > BeatRR[beat + 1];
  if (!HasClass(beat, {kNormalBeat, kLateBeat}) || !is_long || !longer_than_next_pause) return;
  MakePause(beat, 0);
  EctopyMarks[beat] = EctopyMarks[beat + 1];
}

bool MayBePause(int beat) {
  if (HasClass(beat, kPauseBeat)) return PauseKind[beat] != kMissedStimulusPause;
  const int rr = BeatRR[beat];
  return IsAbruptLateBeat(beat) && (HasClass(beat + 1, kPauseBeat) || rr > 1.1 * BeatRR[beat + 1] || rr > Dur1800);
}

class PauseMarking {
 public:
  void Run() {
    if (PreviousRhythmBeat >= rhythm_start_) {
      PreviousRhythm = kUndeterminedRhythm;
      PreviousRhythmBeat = 0;
    }
    for (int beat = std::max<int>(PassStartBeat, 2); beat < BeatCount; ++beat) {
      NoteRhythmStart(beat);
      TakeOverNextPause(beat);
      if (MayBePause(beat)) Grade(beat);
      if (HasClass(beat, kPauseBeat)) ReleaseBeatOfSlowRhythm(beat);
    }
  }

 private:
  void NoteRhythmStart(int beat) {
    if (RhythmMarks[beat] < 0 || RhythmMarks[beat] == rhythm_) return;
    PreviousRhythm = rhythm_;
    PreviousRhythmBeat = rhythm_start_;
    rhythm_ = RhythmMarks[beat];
    rhythm_start_ = beat;
  }

  /// The last beat of an ectopic rhythm is no extrasystole.
  bool FollowsExtrasystole(int beat) const {
    constexpr CodeSet kWithoutEctopicAtrialBeats{kUndeterminedRhythm, kSinusRhythm, kMigrationRhythm,
                                                 kSinusTachycardia,   kAvRhythm,    kPacedRhythm};
    const bool inside_rhythm = beat > rhythm_start_;
    if (HasClass(beat - 1, kVentricularGroup)) return inside_rhythm || PreviousRhythm != kVentricularRhythm;
    return HasClass(beat - 1, kSupraventricularGroup) &&
           (inside_rhythm || kWithoutEctopicAtrialBeats.Has(PreviousRhythm));
  }

  void Grade(int beat) {
    if (BeatRR[beat] > Dur3000) {
      if (HiddenAtrialWaveCode[beat] != 0) {
        MakePause(beat, kPauseWithAtrialWave);
      } else if (!HasClass(beat, kPauseBeat)) {
        MakePause(beat, 0);
      }
    } else if (FollowsExtrasystole(beat)) {
      MakePause(beat, kPauseAfterEctopicBeat);
    } else if (beat == rhythm_start_ && !CodeSet{kSinusRhythm, kSinusTachycardia}.Has(PreviousRhythm)) {
      MakePause(beat, kPauseAtRhythmStart);
      opening_pause_ = beat;
    }
  }

  /// After a fast rhythm the ordinary intervals of the new one look like pauses, until ReferenceRR has followed.
  void ReleaseBeatOfSlowRhythm(int beat) {
    if (BeatRR[beat] >= 1.1 * BeatRR[beat - 1] || BeatRR[beat] >= Dur1500) return;
    if (beat != opening_pause_ + 1 && beat != released_beat_ + 1) return;
    Relabel(beat, beat == opening_pause_ + 1 ? kLateBeat : kNormalBeat);
    released_beat_ = beat;
  }

  int rhythm_ = PassStartRhythm;
  int rhythm_start_ = StoredMarkBeat;
  /// The latest pause with which a rhythm began, and the latest beat that was released behind one.
  int opening_pause_ = 0;
  int released_beat_ = 0;
};

}  // namespace

void MarkPauses() { PauseMarking().Run(); }

}  // namespace ecg
