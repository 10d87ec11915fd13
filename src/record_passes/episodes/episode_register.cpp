#include "record_passes/episodes/episode_register.h"

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "record_passes/episodes/rhythm_terms.h"
#include "record_passes/stored_beats.h"
#include "record_passes/stored_marks.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::episodes {
namespace {

// ---- The first beat of an episode. No search passes a rhythm mark.

constexpr CodeSet kPassableClasses = kRhythmClasses | CodeSet{kArtefactBeat, kSupraventricularBeat};

bool IsUnmarked(int beat) { return beat >= 1 && RhythmMarks[beat] == kNoRhythmMark; }

bool IsMigrationBeat(int beat) {
  return HasClass(beat, kRhythmClasses | kArtefactBeat) && BeatPRecurrence[beat] == kUnlikeRecentP;
}

int MigrationStart(int detection_beat) {
  int start = detection_beat;
  for (int beat = detection_beat; beat >= detection_beat - 10 && IsUnmarked(beat); --beat) {
    if (IsMigrationBeat(beat)) start = beat;
  }
  for (int beat = start - 1; beat >= start - 4 && IsUnmarked(beat); --beat) {
    if (IsMigrationBeat(beat)) start = beat;
  }
  return start;
}

int StartAfterMigration(int detection_beat) {
  int start = detection_beat;
  while (IsUnmarked(start - 1) && BeatPRecurrence[start - 1] != kUnlikeRecentP &&
         HasClass(start - 1, {kNormalBeat, kArtefactBeat, kLateBeat})) {
    --start;
  }
  return start;
}

int StartByPType(int code, int detection_beat, int back_scan_limit) {
  const auto matches = [code](int beat) {
    const int type = PWaveTypes[beat];
    return HasClass(beat, kPassableClasses) && (type == code || (kAtrialRhythms.Has(type) && kAtrialRhythms.Has(code)));
  };
  int start = detection_beat;
  for (int beat = detection_beat - 1; beat >= detection_beat - back_scan_limit && IsUnmarked(beat); --beat) {
    if (matches(beat)) start = beat;
  }
  while (IsUnmarked(start - 1) && matches(start - 1)) --start;
  return start;
}

/// An undetermined rhythm begins where the P type of the running one was last seen.
int UndeterminedStart(int running_rhythm, int detection_beat, int back_scan_limit) {
  int start = detection_beat;
  while (start >= detection_beat - back_scan_limit && IsUnmarked(start - 1) && HasClass(start - 1, kPassableClasses) &&
         PWaveTypes[start - 1] != running_rhythm) {
    --start;
  }
  return start;
}

// ---- The P wave of a doubtful atrial rhythm

/// The P waves of some beats in one lead.
class PPhases {
 public:
  void Add(int beat, int lead) {
    if (HasClass(beat, {kArtefactBeat, kVentricularBeat}) || BeatLeadPValid[beat][lead] == 0) return;
    ++count_;
    positive_sum_ += BeatLeadPPositive[beat][lead];
    negative_sum_ += BeatLeadPNegative[beat][lead];
  }
  bool AreKnown() const { return count_ > 1; }
  int Positive() const { return RoundedMean(positive_sum_, count_); }
  int Negative() const { return RoundedMean(negative_sum_, count_); }

 private:
  int count_ = 0;
  int positive_sum_ = 0;
  int negative_sum_ = 0;
};

/// A focus low in the atria makes the P wave flatter or turns it over: it has to lose half of its height.
bool PWaveHasSunk(int start, int detection_beat) {
  const int last = std::min<int>(std::max(detection_beat, start + 2), BeatCount);
  int loss = 0;
  int height = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    PPhases before;
    PPhases after;
    for (int beat = std::max(start - 4, 1); beat < start; ++beat) {
      if (!kAtrialRhythms.Has(PWaveTypes[beat])) before.Add(beat, lead);
    }
    for (int beat = start; beat <= last; ++beat) after.Add(beat, lead);
    if (!before.AreKnown() || !after.AreKnown()) continue;
    loss += (before.Positive() - after.Positive()) + (after.Negative() - before.Negative());
    height += before.Positive();
  }
  return 2 * loss >= height && loss >= 3 * LeadCount;
}

// ---- The rate

void GradeRate(int code, int start) {
  const int excess = AvRate - NormalRateLimit;
  Byte& grade = PacingStateMarks[start];
  if (kAtrialRhythms.Has(code) || code == kFibrillationRhythm) {
    grade = excess > 40 ? 3 : excess > 0 ? 2 : excess > -20 ? 1 : 0;
  } else if (code == kSupraventricularTachycardia) {
    grade = excess > 40 ? 3 : 2;
  } else if (code == kAvRhythm) {
    grade = excess > 0 ? 2 : excess > -40 ? 1 : 0;
  }
}

}  // namespace

void EpisodeRegister::BeginScan() {
  Follow(PassStartRhythm, StoredMarkBeat);
  ForgetHistory();
  last_episode_start_ = 0;
}

void EpisodeRegister::Follow(int rhythm, int mark_beat) {
  rhythm_ = rhythm;
  last_mark_beat_ = mark_beat;
}

void EpisodeRegister::Remember(int beat) {
  std::shift_right(history_.begin(), history_.end(), 1);
  history_[1] = {.p_type = 0, .rr = BeatRR[beat]};
  if (HasClass(beat, kRhythmClassesOfAnyConduction) || PWaveTypes[beat] == rhythm_) {
    history_[1].p_type = PWaveTypes[beat];
    history_[1].p_recurrence = BeatPRecurrence[beat];
  }
}

void EpisodeRegister::RecordRhythmEpisode(int code, int detection_beat, int back_scan_limit) {
  if (code == kDoubtfulAtrialRhythm && doubtful_atrial_blocked_) return;
  if (code == kAvRhythm) code = JudgeAvRate(detection_beat);
  if (code == kNoRhythmMark) return;

  const int start = FindStart(code, detection_beat, back_scan_limit);
  if (code == kDoubtfulAtrialRhythm && rhythm_ != kAtrialRhythm && !AcceptDoubtfulAtrialRhythm(start, detection_beat)) {
    return;
  }
  EraseIfTooShort(start);
  WriteEpisode(code, start);
}

/// Measures AvRate and returns what the recent beats without a P wave are; kNoRhythmMark = no new rhythm. At a high
/// rate the P wave may just be lost in the T wave.
int EpisodeRegister::JudgeAvRate(int detection_beat) const {
  int count = 0;
  int rr_sum = 0;
  for (const HistoryEntry& entry : history_) {
    if (entry.p_type != kNoPWave) continue;
    ++count;
    rr_sum += entry.rr;
  }
  const int mean_rr = RoundedMean(rr_sum, count);
  if (count < 2 || mean_rr <= 0) return kNoRhythmMark;

  AvRate = RoundedMean(PortionLength2, mean_rr);
  if (AvRate > 90 && mean_rr < 0.8 * BeatReferenceRR[detection_beat]) return kSupraventricularTachycardia;
  if (AvRate <= 100) return kAvRhythm;
  constexpr CodeSet kEndedByIt{kSinusRhythm, kAtrialRhythm, kSinusTachycardia, kVentricularRhythm};
  return kEndedByIt.Has(rhythm_) ? kUndeterminedRhythm : kNoRhythmMark;
}

int EpisodeRegister::FindStart(int code, int detection_beat, int back_scan_limit) const {
  if (code == kMigrationRhythm) return MigrationStart(detection_beat);
  if (rhythm_ == kMigrationRhythm) return StartAfterMigration(detection_beat);
  if (code == kUndeterminedRhythm) return UndeterminedStart(rhythm_, detection_beat, back_scan_limit);
  return StartByPType(code, detection_beat, back_scan_limit);
}

bool EpisodeRegister::AcceptDoubtfulAtrialRhythm(int start, int detection_beat) {
  // What hasn't shown within ten beats is a variant of the sinus P wave.
  doubtful_atrial_blocked_ = detection_beat - start > 10;
  return !doubtful_atrial_blocked_ && PWaveHasSunk(start, detection_beat);
}

/// Two beats make no rhythm: the latest episode goes if it ends so soon.
void EpisodeRegister::EraseIfTooShort(int end) {
  if (last_episode_start_ > 0 && end - last_episode_start_ < 3) RhythmMarks[last_episode_start_] = kNoRhythmMark;
}

void EpisodeRegister::WriteEpisode(int code, int start) {
  if (start < last_mark_beat_) RhythmMarks[last_mark_beat_] = kNoRhythmMark;
  RhythmMarks[start] = code;
  GradeRate(code, start);
  StoreChangedRhythmMark(start);

  Follow(code, start);
  doubtful_atrial_blocked_ = false;
  if (code > kSinusRhythm) last_episode_start_ = start;
  // The beats that brought this decision have no say in the next one.
  std::shift_right(history_.begin(), history_.end(), 1);
  std::fill_n(history_.begin(), 4, HistoryEntry{});
}

}  // namespace ecg::episodes
