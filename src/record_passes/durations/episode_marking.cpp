#include "record_passes/durations/episode_marking.h"

#include "monitoring/beat_pass.h"
#include "record_passes/durations/fibrillation_bounds.h"
#include "record_passes/durations/rhythm_durations.h"
#include "record_passes/pass_position.h"
#include "record_passes/stored_marks.h"
#include "recording/lead_limits.h"
#include "recording/processing_options.h"
#include "recording/start_references.h"

namespace ecg::durations {
namespace {

/// Three normal beats with a clear sinus P.
bool BeginsSinusRhythm(int first) {
  for (int beat = first; beat < first + 3; ++beat) {
    if (!AtrialBeat(beat).HasSinusP(3, BlockLimit30) || !HasClass(beat, kNormalBeat)) return false;
  }
  return true;
}

/// Where a stored beat is concerned, the next pass starts from this rhythm, even if the beat carries no mark of it.
void NoteRhythmAt(int beat, int rhythm) {
  if (beat > StoredBeatCount) return;
  StoreChangedRhythmMark(beat);
  PassStartRhythm = rhythm;
}

class EpisodeMarking {
 public:
  EpisodeMarking(const RunEpisode& episode, const EctopicRun& run, MarkEditor& marks)
      : episode_(episode),
        marks_(marks),
        is_ventricular_(kWideRhythms.Has(episode.rhythm)),
        is_widened_(episode.rhythm == kFibrillationRhythm && SvRunGapLimit != 1),
        open_start_(is_ventricular_ ? OpenVEpisodeStart : OpenSvEpisodeStart),
        base_rhythm_(run.BaseRhythm),
        first_(run.FirstBeat),
        end_(run.LastBeat),
        following_(run.BaseRhythm) {}

  std::optional<int> Mark() {
    if (!is_widened_ || WidenStart() == Bound::kOwn) MarkStart();
    ClearInnerMarks();
    if (FindEnd() == Bound::kOwn) {
      if (PassesTakeParts() && end_ >= BeatCount - 1) {
        if (open_start_ == 0) open_start_ = first_;
        return std::nullopt;
      }
      following_ = FollowingRhythm();
      marks_.Set(end_, following_);
    }
    Close();
    return following_;
  }

  int First() const { return first_; }
  int Last() const { return end_ - 1; }

 private:
  /// Whether the episode needs a mark of its own there, or has met one that serves.
  enum class Bound { kOwn, kMarked };

  /// The fibrillation reaches back to a change of the rhythm, so it began there; or still earlier, when the rhythm
  /// before was a fibrillation, too, or had no name.
  void TakeOverMark(int beat) {
    const int earlier = marks_.MarkedBeatBefore(beat);
    const bool merges = RhythmMarks[earlier] == kUndeterminedRhythm || RhythmMarks[earlier] == kFibrillationRhythm;
    if (merges) RhythmMarks[beat] = kNoRhythmMark;
    marks_.Set(merges ? earlier : beat, kFibrillationRhythm);
  }

  Bound WidenStart() {
    for (int beat = first_; beat > 1; --beat) {
      if (RhythmMarks[beat] >= 0) {
        TakeOverMark(beat);
        return Bound::kMarked;
      }
      const BoundVerdict verdict = JudgeBoundBeat(beat, Towards::kStart, episode_.mean_rr);
      if (verdict == BoundVerdict::kStops) break;
      if (verdict == BoundVerdict::kJoins) first_ = beat;
    }
    return Bound::kOwn;
  }

  void MarkStart() {
    marks_.Set(first_, episode_.rhythm);
    open_start_ = first_;
    PacingStateMarks[first_] = EpisodeRateGrade(episode_.rhythm, episode_.heart_rate);
    NoteRhythmAt(first_, episode_.rhythm);
  }

  /// The last of them that names a slow rhythm of the atria tells what follows.
  void ClearInnerMarks() {
    for (int beat = first_ + 1; beat < end_; ++beat) {
      if (RhythmMarks[beat] < 0) continue;
      if (RhythmMarks[beat] <= kDoubtfulAtrialRhythm) following_ = RhythmMarks[beat];
      RhythmMarks[beat] = kNoRhythmMark;
    }
  }

  Bound WidenEnd() {
    for (int beat = end_; beat < BeatCount; ++beat) {
      // In a run of one beat the search begins at the episode's own mark.
      const int mark = beat > first_ ? int{RhythmMarks[beat]} : kNoRhythmMark;
      // These are what a fibrillation is mistaken for.
      const bool is_swallowed = mark == kUndeterminedRhythm || mark == kMigrationRhythm;
      if (is_swallowed || mark == kFibrillationRhythm) RhythmMarks[beat] = kNoRhythmMark;
      if (mark == kFibrillationRhythm && OpenAfEpisodeStart == beat) OpenAfEpisodeStart = OpenSvEpisodeStart;
      if (mark >= 0 && !is_swallowed) {
        following_ = mark;
        return Bound::kMarked;
      }
      const BoundVerdict verdict = JudgeBoundBeat(beat, Towards::kEnd, episode_.mean_rr);
      if (verdict == BoundVerdict::kStops) break;
      if (verdict == BoundVerdict::kJoins) end_ = beat + 1;
    }
    return Bound::kOwn;
  }

  Bound FindEnd() {
    if (episode_.rhythm == kFibrillationRhythm) return is_widened_ ? WidenEnd() : Bound::kOwn;
    if (episode_.closing_mark != 0) {
      following_ = episode_.closing_mark;
      return Bound::kMarked;
    }
    while (is_ventricular_ && end_ < BeatCount - 1 && HasClass(end_ + 1, kVentricularBeat) && !IsMarkedBeat(end_ + 1))
      ++end_;
    ++end_;
    return Bound::kOwn;
  }

  int FollowingRhythm() {
    // A fibrillation or a pacing that begins or ends right behind a ventricular run has no other mark.
    if (is_ventricular_ && RhythmMarks[end_] >= 0) return RhythmMarks[end_];
    if (BeginsSinusRhythm(end_)) return kSinusRhythm;
    if (following_ == kPacedRhythm) return marks_.IsMostlyPacedFrom(end_) ? kPacedRhythm : kUndeterminedRhythm;
    // A ventricular episode leaves the atria as they were; one of their own doesn't.
    if (is_ventricular_) return base_rhythm_;
    return following_ > kSinusRhythm ? kUndeterminedRhythm : following_;
  }

  void Close() {
    OpenVEpisodeStart = 0;
    OpenSvEpisodeStart = 0;
    NoteRhythmAt(end_, following_);
    if (following_ == kPacedRhythm) PacingStateMarks[end_] = AtrialState;
    RhythmDurations[episode_.rhythm] += SecondOfBeat(end_) - SecondOfBeat(first_);
    ++RhythmEpisodeCounts[episode_.rhythm];
  }

  const RunEpisode& episode_;
  MarkEditor& marks_;
  const bool is_ventricular_;
  const bool is_widened_;
  Integer& open_start_;
  const int base_rhythm_;
  int first_;
  /// The run's last beat at first, in the end the beat behind the episode.
  int end_;
  int following_;
};

}  // namespace

int EpisodeRateGrade(int rhythm, int heart_rate) {
  const bool is_very_fast = heart_rate > NormalRateLimit + 40;
  const bool is_fast = heart_rate > NormalRateLimit;
  switch (rhythm) {
    case kAtrialRhythm:
    case kDoubtfulAtrialRhythm:
    case kFibrillationRhythm:
      return is_fast ? 2 : heart_rate > NormalRateLimit - 20 ? 1 : 0;
    case kSupraventricularTachycardia:
      return is_very_fast ? 3 : 2;
    case kVentricularRhythm:
    case kAberrantTachycardia:
      return is_very_fast ? 3 : is_fast ? 2 : heart_rate > 40 ? 1 : 0;
    default:
      return 0;
  }
}

std::optional<int> MarkRhythmEpisode(const RunEpisode& episode, EctopicRun& run, MarkEditor& marks) {
  EpisodeMarking marking(episode, run, marks);
  const std::optional<int> following = marking.Mark();
  run.FirstBeat = marking.First();
  run.LastBeat = marking.Last();
  return following;
}

}  // namespace ecg::durations
