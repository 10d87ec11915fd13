/*
 * Reconsiders the rhythms next to fibrillation and turns those that look like it into
 * fibrillation, by rewriting the marks where they begin. For a whole recording, repeated marks go
 * first, and the episodes counted on the way decide whether RunReview walks at all; for a
 * recording taken in parts it walks each time. Sinus runs are cut out last, from the corrected
 * marks. The open run and the PreviousRhythm values live outside RunReview, which lets one part go
 * on where the last one stopped.
 */
#include "record_passes/episodes/mark_compression.h"

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "record_passes/episodes/rhythm_terms.h"
#include "record_passes/episodes/sinus_runs.h"
#include "record_passes/stored_marks.h"
#include "recording/lead_limits.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg {
namespace episodes {
namespace {

constexpr CodeSet kOrderlyRhythms = kRhythmsOfAPType | CodeSet{kMigrationRhythm, kSinusTachycardia};
/// What fibrillation can be mistaken for.
constexpr CodeSet kDoubtableRhythms = kOrderlyRhythms | CodeSet{kUndeterminedRhythm, kSupraventricularTachycardia};

/// Numbers of episodes.
struct RhythmStarts {
  int fibrillation = 0;
  int orderly = 0;
  int undetermined = 0;

  bool MostlyFibrillation() const { return fibrillation > orderly; }

  /// Fibrillation begins so often that the rhythms between its episodes are in doubt.
  bool FibrillationIsBrokenUp() const {
    // Only orderly rhythms scale the limits; undetermined ones merely show that there is something
    // to doubt. The more episodes of fibrillation, the smaller the share that suffices: against
    // 100 orderly ones 31 are enough, against 1,000 it takes 151. With a pacemaker the limits are
    // lower. Without any fibrillation the answer is no.
    if (orderly + undetermined == 0) return false;
    const auto exceeds = [&](int count, double share) {
      return fibrillation > count && fibrillation > share * orderly;
    };
    if (PacemakerFlag != 0 && (exceeds(0, 0.3) || exceeds(10, 0.2))) return true;
    return exceeds(0, 0.5) || exceeds(10, 0.3) || exceeds(100, 0.15) || exceeds(200, 0.07);
  }
};

RhythmStarts RemoveRepeatedMarks() {
  constexpr int kHighestMark = 18;
  RhythmStarts starts;
  int running = kUndeterminedRhythm;
  for (int beat = PassStartBeat; beat < BeatCount; ++beat) {
    const int mark = RhythmMarks[beat];
    // Such a mark is neither counted nor taken as the running rhythm, so equal marks on both sides
    // of it still count as a repetition.
    if (mark < 0 || mark > kHighestMark) continue;
    // A further mark of paced rhythm tells that other chambers are paced.
    if (mark == running && beat > PassStartBeat && mark != kPacedRhythm) {
      RhythmMarks[beat] = kNoRhythmMark;
      continue;
    }
    running = mark;
    if (mark == kFibrillationRhythm) ++starts.fibrillation;
    if (kOrderlyRhythms.Has(mark)) ++starts.orderly;
    if (mark == kUndeterminedRhythm) ++starts.undetermined;
  }
  return starts;
}

/// Walks from mark to mark, and judges each run of beats when it ends.
class RunReview {
 public:
  explicit RunReview(RhythmStarts starts) : starts_(starts) {}

  void ReviewWholeRecording() {
    run_ = {};
    PreviousRhythm = 0;
    PreviousRhythmBeat = 0;
    PreviousRhythmMeanRR = 0;
    Walk();
    // No mark follows the last run, so EndRun never judged it. It is judged here, and only if it
    // is short and follows fibrillation.
    const bool judged = PreviousRhythm == kFibrillationRhythm && HasBeats() && run_.RunBeatCount < 1'000;
    if (judged && LastRunIsFibrillation(run_, rhythm_.code, PreviousRhythmMeanRR)) {
      RhythmMarks[rhythm_.start] = kFibrillationRhythm;
    }
  }

  /// Goes on with the run that the previous part left open, and leaves its own last one to the next.
  void ReviewPart() {
    // A previous rhythm that doesn't begin before the open run can't be the one in front of it, so
    // it is forgotten.
    if (PreviousRhythmBeat >= StoredMarkBeat) {
      PreviousRhythm = 0;
      PreviousRhythmBeat = 0;
    }
    // The totals carried over were gathered under the old mark. Once that has changed, they are
    // rebuilt from the beats between it and this pass.
    if (StoredMarkChanged != 0) {
      run_ = {};
      for (int beat = StoredMarkBeat; beat < PassStartBeat; ++beat) Accumulate(beat);
    }
    Walk();
    // The next part has to go on with this fibrillation, and an open supraventricular episode
    // would compete with it.
    if (rhythm_.code == kFibrillationRhythm) {
      OpenAfEpisodeStart = rhythm_.start;
      OpenSvEpisodeStart = 0;
    }
  }

 private:
  void Walk() {
    for (int beat = PassStartBeat; beat < BeatCount; ++beat) {
      // The old run ends before this beat is added, so the beat with the mark goes to the new run.
      if (RhythmMarks[beat] >= 0) EndRun(beat);
      if (rhythm_.code == kFibrillationRhythm) {
        ++run_.RunBeatCount;
        run_.RunRRSum += int{BeatRR[beat]};
      } else if (kDoubtableRhythms.Has(rhythm_.code)) {
        Accumulate(beat);
      }
    }
  }

  void Accumulate(int beat) { AccumulateRhythmRun(beat, rhythm_, starts_.MostlyFibrillation(), run_); }
  // A start of 0 means that no mark has been met; without this check, MarkAsFibrillation would
  // write to beat 0.
  bool HasBeats() const { return run_.RunBeatCount > 0 && rhythm_.start > 0; }

  // The doubtful run is judged first. If it becomes fibrillation, the test below already sees the
  // new code, and a tachycardia that follows is absorbed too.
  void EndRun(int beat) {
    const int mark = RhythmMarks[beat];
    if (kDoubtableRhythms.Has(rhythm_.code)) {
      if (LongIntervalEndsAt(beat)) Accumulate(beat);
      if (HasBeats() && TurnsOutFibrillation(mark)) MarkAsFibrillation();
    }

    if (rhythm_.code == kFibrillationRhythm && mark == kSupraventricularTachycardia) {
      RhythmMarks[beat] = kNoRhythmMark;  // only a fast stretch of it
    } else {
      const bool measured = rhythm_.code <= kAvRhythm && HasBeats();
      PreviousRhythm = rhythm_.code;
      PreviousRhythmBeat = rhythm_.start;
      PreviousRhythmMeanRR = measured ? RoundedMean(run_.RunRRSum, run_.RunBeatCount) : int{run_.RunRRSum};
      rhythm_ = {.code = mark, .start = beat};
    }
    // This also happens when a tachycardia mark was dropped: the fibrillation goes on, but its
    // totals start again from this beat.
    run_ = {};
  }

  /// The interval before the first beat of a rhythm still shows what the atria did in the previous one.
  static bool LongIntervalEndsAt(int beat) {
    if (beat == 1) return false;
    const int lengthening = BeatRR[beat] - BeatRR[beat - 1];
    const int waves = BeatAtrialWaveSum[beat];
    return lengthening > Dur110 || (lengthening > 0 && waves >= BlockLimit18 && BeatPAmplitudeSum[beat] < 2 * waves);
  }

  // A run has to touch fibrillation on either side. Only with more than 1,000 episodes of it,
  // outnumbering the orderly ones, is touching paced rhythm enough.
  bool TurnsOutFibrillation(int next_rhythm) const {
    const auto adjoins = [&](int rhythm) { return PreviousRhythm == rhythm || next_rhythm == rhythm; };
    const bool pacing_hides_it = starts_.MostlyFibrillation() && starts_.fibrillation > 1'000;
    if (!adjoins(kFibrillationRhythm) && !(pacing_hides_it && adjoins(kPacedRhythm))) return false;
    return RunIsFibrillation(run_, rhythm_.code, PreviousRhythmMeanRR) ||
           (pacing_hides_it && PreviousRhythm == kPacedRhythm && RunAfterPacingIsFibrillation(run_));
  }

  void MarkAsFibrillation() {
    rhythm_.code = kFibrillationRhythm;
    RhythmMarks[rhythm_.start] = kFibrillationRhythm;
    StoreChangedRhythmMark(rhythm_.start);
    if (PreviousRhythm == kSupraventricularTachycardia) TakeInPrecedingTachycardia();
  }

  void TakeInPrecedingTachycardia() const {
    // The tachycardia's mark may lie many beats back, so the search passes over unmarked beats and
    // gives up at any other rhythm.
    int beat = rhythm_.start - 1;
    while (beat > 0 && RhythmMarks[beat] == kNoRhythmMark) --beat;
    if (beat == 0 || RhythmMarks[beat] != kSupraventricularTachycardia) return;
    RhythmMarks[beat] = kFibrillationRhythm;
    // The tachycardia it named no longer exists, and the next judgement mustn't rest on it.
    PreviousRhythm = 0;
    // The next pass starts from the last mark among the stored beats.
    if (rhythm_.start <= StoredBeatCount) {
      StoreBeatRhythmMark(beat);
    } else {
      StoreChangedRhythmMark(beat);
    }
  }

  const RhythmStarts starts_;
  // Both values are read when the object is built, so PassStartRhythm and StoredMarkBeat have to
  // be set by then.
  RunningRhythm rhythm_{.code = PassStartRhythm, .start = StoredMarkBeat};
  // A reference: clearing run_ clears the shared record, and what Walk leaves in it is there for
  // the next part.
  RhythmRun& run_ = OpenRhythmRun;
};

}  // namespace
}  // namespace episodes

void CompressRhythmMarks() {
  if (PassesTakeParts()) {
    // Without episode counts MostlyFibrillation is false, so the exception for paced rhythm never
    // applies to parts.
    episodes::RunReview(episodes::RhythmStarts{}).ReviewPart();
    episodes::CutOutSinusRuns();
    return;
  }
  const episodes::RhythmStarts starts = episodes::RemoveRepeatedMarks();
  if (starts.FibrillationIsBrokenUp()) episodes::RunReview(starts).ReviewWholeRecording();
  if (starts.fibrillation > 0) episodes::CutOutSinusRuns();
}

}  // namespace ecg
