#include "record_passes/episodes/fibrillation_bounds.h"

#include <algorithm>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "monitoring/data_blocks.h"
#include "monitoring/fibrillation/counted_beats.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_passes/episodes/fibrillation_signs.h"
#include "record_passes/stored_marks.h"
#include "recording/processing_options.h"

namespace ecg::episodes {
namespace {

/// The beats whose atrial waves are looked at: on the way back from the end of an episode, and elsewhere.
constexpr CodeSet kEndClasses{kNormalBeat,           kLateBeat,        kPauseBeat, kPacedBeat, kMissedStimulusBeat,
                              kUnconfirmedPacedBeat, kPseudofusionBeat};
constexpr CodeSet kStartClasses = kEndClasses | kSupraventricularGroup;

int FirstBeatOf(int block) { return DataBlockTable[block].first; }
int LastBeatOf(int block) { return DataBlockTable[block].last; }
int GradeOf(int block) { return BlockIrregularityGrades[block]; }

/// Points of beats of one kind that follow each other closely: a third beat in a row that doesn't fit cancels them.
struct Streak {
  int points = 0;
  int misses = 0;

  void Add(int more) {
    points += more;
    misses = 0;
  }
  void Miss() {
    if (points > 0 && ++misses > 2) *this = {};
  }
};

/// Points that prove fibrillation.
constexpr int kSureFibrillation = 2;

// ---- The start

/// A rhythm that the monitoring saw begin so close to fibrillation is its beginning.
bool BeginsUnpacedRhythm(int beat) { return RhythmMarks[beat] >= 0 && RhythmMarks[beat] != kPacedRhythm; }

struct StartFindings {
  /// Where fibrillation seems to begin; 0 = nowhere.
  int beat = 0;
  /// It has a rhythm mark, which ends the search.
  bool marked = false;
  /// The regular pair that was met last; 0 = none.
  int regular_beat = 0;
};

StartFindings ScanForStart(int block, bool (*is_regular_pair)(int beat)) {
  StartFindings found;
  if (FirstBeatOf(block) == 0) return found;
  Streak fibrillation;
  for (int beat = FirstBeatOf(block); beat <= LastBeatOf(block) && fibrillation.points < kSureFibrillation; ++beat) {
    if (BeginsUnpacedRhythm(beat)) return {.beat = beat, .marked = true};
    if (!HasClass(beat, kStartClasses)) {
      fibrillation.Miss();
    } else if (AllorhythmicSvBeat(beat)) {
      continue;
    } else if (SvRunBeat(beat) || FibrillationBeat(beat)) {
      if (fibrillation.points == 0) found.beat = beat;
      fibrillation.Add(SvRunBeat(beat) ? kSureFibrillation : 1);
    } else if (is_regular_pair(beat)) {
      fibrillation = {};
      found.regular_beat = beat;
    } else {
      fibrillation.Miss();
    }
  }
  return found;
}

/// Follows the fibrillation back from the end of a block, up to a regular pair.
StartFindings ScanBackForStart(int block) {
  StartFindings found{.beat = LastBeatOf(block) + 1};
  if (FirstBeatOf(block) == 0) return found;
  int beat = LastBeatOf(block);
  while (beat >= FirstBeatOf(block) && found.regular_beat == 0) {
    if (BeginsUnpacedRhythm(beat)) return {.beat = beat, .marked = true};
    if (!HasClass(beat, kStartClasses) || AllorhythmicSvBeat(beat)) {
      --beat;
    } else if (SvRunBeat(beat)) {
      while (SvBeat(beat)) found.beat = beat--;
    } else {
      const bool sets_it_off = HasClass(beat, kSupraventricularGroup) && found.beat == beat + 1;
      if (RegularPair(beat)) {
        found.regular_beat = beat + 1;
      } else if (FibrillationBeat(beat) || sets_it_off) {
        found.beat = beat;
      }
      --beat;
    }
  }
  return found;
}

/// Nothing orderly was met in this block, so the fibrillation may have begun in the one before it.
bool MayBeginEarlier(int block, const StartFindings& found) {
  return !found.marked && found.regular_beat == 0 && block > PassStartBlock && LastBeatOf(block - 1) > 0;
}

// ---- The end

class AfEndSearch {
 public:
  AfEndSearch(AfStart start, int last_block) : start_(start), block_(last_block), run_end_(last_block) {}

  AfEnd Run() {
    for (Phase phase = Phase::kExamineEndBlock; phase != Phase::kFound;) {
      phase = phase == Phase::kExamineEndBlock ? ExamineEndBlock() : ExamineNextBlock();
    }
    // A block that was graded regular can't be mostly fibrillation.
    if (GradeOf(block_) == kRegularBlock && 2 * beat_ > FirstBeatOf(block_) + LastBeatOf(block_)) {
      beat_ = FirstBeatOf(block_);
    }
    return {.beat = beat_, .block = block_, .rhythm = FollowingRhythm(), .run_end = run_end_};
  }

 private:
  enum class Phase { kExamineEndBlock, kExamineNextBlock, kFound };

  struct EndFindings {
    Streak fibrillation;
    /// Points of the best row of regular beats.
    int best_regular_score = 0;
    bool pacing_begins = false;
  };

  Phase ExamineEndBlock() {
    beat_ = LastBeatOf(block_);
    p_type_counts_ = {};
    if (LastsToTheEndOfThePass()) return Phase::kFound;

    const EndFindings found = ScanBack();
    if (found.pacing_begins) return Phase::kFound;
    if (found.fibrillation.points == 0 && MayEndEarlier()) {
      --block_;
      moved_back_ = true;
      return Phase::kExamineEndBlock;
    }
    const bool settled = block_ >= PassEndBlock || found.best_regular_score >= 2 || moved_back_;
    return settled ? Phase::kFound : Phase::kExamineNextBlock;
  }

  bool LastsToTheEndOfThePass() const {
    if (block_ != PassEndBlock) return false;
    if (!PassesTakeParts() || GradeOf(block_) >= kIrregularBlock) return true;
    return GradeOf(block_) == kUndecidedBlock && block_ > 1 && GradeOf(block_ - 1) >= kIrregularBlock;
  }

  bool MayEndEarlier() const {
    if (!PassesTakeParts()) return block_ > start_.block;
    const bool began_in_stored_beats = OpenAfEpisodeStart > 0 && PassStartRhythm == kFibrillationRhythm;
    return began_in_stored_beats && block_ > 1 && LastBeatOf(block_ - 1) > StoredMarkBeat;
  }

  /// Goes back from the end of the block over regular beats, until it meets fibrillation.
  EndFindings ScanBack() {
    EndFindings found;
    if (FirstBeatOf(block_) == 0) return found;
    Streak& fibrillation = found.fibrillation;
    int regular_score = 0;
    const auto take_as_regular = [&](int beat, int points) {
      beat_ = beat;
      CountPType(beat);
      regular_score += points;
      found.best_regular_score = std::max(found.best_regular_score, regular_score);
    };

    const int earliest = std::max(FirstBeatOf(block_), start_.beat + 2);
    for (int beat = LastBeatOf(block_); beat >= earliest && fibrillation.points < kSureFibrillation; --beat) {
      if (RhythmMarks[beat] == kPacedRhythm) {
        beat_ = beat;
        return {.fibrillation = {}, .pacing_begins = true};
      }
      if (SvRunBeat(beat)) {
        fibrillation.Add(kSureFibrillation);
      } else if (!HasClass(beat, kEndClasses)) {
        fibrillation.Miss();
      } else if (FibrillationBeat(beat)) {
        fibrillation.Add(1);
        regular_score = 0;
      } else if (OrderlyPair(beat) && SteadyRR(beat, 0.88, 1.12)) {
        fibrillation = {};
        take_as_regular(beat, 2);
      } else {
        if ((ClearPBeat(beat) || SilentBeat(beat)) && FitsIn(beat, 0.99, 1.12)) take_as_regular(beat, 1);
        fibrillation.Miss();
      }
    }
    return found;
  }

  /// A single orderly beat counts when its interval is steady, or when it stands next to the end found so far.
  bool FitsIn(int beat, double low, double high) const {
    return SteadyRR(beat, low, high) || VentricularNext(beat) || beat_ <= beat + 2;
  }

  /// The fibrillation lasts to the end of its block.
  Phase ExamineNextBlock() {
    ++block_;
    if (GradeOf(block_) >= kIrregularBlock) {
      run_end_ = block_ = EndOfResumedRun(block_);
      return Phase::kExamineEndBlock;
    }
    const bool found = ScanForward();
    return found || GradeOf(block_) == kRegularBlock || block_ >= PassEndBlock ? Phase::kFound
                                                                               : Phase::kExamineNextBlock;
  }

  static int EndOfResumedRun(int first_block) {
    const auto is_irregular = [](int block) { return GradeOf(block) >= kIrregularBlock; };
    int last_block = first_block;
    for (int block = first_block + 1; block <= PassEndBlock; ++block) {
      if (GradeOf(block) == kRegularBlock) return last_block;
      if (GradeOf(block) != kUndecidedBlock) {
        last_block = block;
      } else if (is_irregular(block - 1) || is_irregular(block - 2)) {
        return last_block;
      }
    }
    return PassEndBlock;
  }

  /// Looks for the first regular beats of the block, or the beginning of pacing. Tells whether it has found them.
  bool ScanForward() {
    constexpr int kSureRhythm = 3;
    beat_ = BeatCount;
    Streak regular;
    const auto take_as_regular = [&](int beat) {
      if (regular.points == 0) beat_ = beat;
      CountPType(beat);
    };
    const auto miss = [&] {
      if (regular.points == 0) return;
      regular.Miss();
      if (regular.points == 0) p_type_counts_ = {};
    };

    const int last = LastBeatOf(block_);
    int beat = FirstBeatOf(block_);
    while (beat > 0 && beat <= last && regular.points < kSureRhythm) {
      if (RhythmMarks[beat] == kPacedRhythm) {
        beat_ = beat;
        return true;
      }
      if (!HasClass(beat, kStartClasses)) {
        if (!HasClass(beat, kVentricularGroup)) miss();
      } else if (SvRunBeat(beat)) {
        while (beat <= last && SvBeat(beat)) ++beat;
        regular = {};
        continue;
      } else if (OrderlyPair(beat) && BeatRR[beat] > 0.9 * fibrillation::IntervalOf(beat + 1)) {
        take_as_regular(beat);
        regular.points += 2;
      } else if (IsOrderlyByItself(beat) && FitsIn(beat, 0.9, 1.1)) {
        take_as_regular(beat);
        regular.Add(1);
      } else if (FibrillationBeat(beat)) {
        regular = {};
        p_type_counts_ = {};
      } else {
        miss();
      }
      ++beat;
    }
    return regular.points >= kSureRhythm;
  }

  static bool IsOrderlyByItself(int beat) {
    const bool has_familiar_p = ClearPBeat(beat) && BeatPRecurrence[beat] != kUnlikeRecentP;
    return (has_familiar_p || SilentBeat(beat)) && !HasClass(beat, kSupraventricularBeat);
  }

  void CountPType(int beat) {
    if (PWaveTypes[beat] <= kNoPWave) ++p_type_counts_[PWaveTypes[beat]];
  }

  /// A P type stands for the rhythm of the same number. Sinus rhythm needs fewer beats than the others.
  int FollowingRhythm() const {
    int rhythm = kSinusRhythm;
    int most = 0;
    for (int type = 0; type <= kNoPWave; ++type) {
      if (type == kFibrillationRhythm || p_type_counts_[type] <= most) continue;
      most = p_type_counts_[type];
      rhythm = type;
    }
    if (rhythm != kUndeterminedRhythm && most >= (rhythm == kSinusRhythm ? 2 : 4)) return rhythm;
    const int sinus_beats = p_type_counts_[kSinusP];
    return sinus_beats > 2 && sinus_beats > p_type_counts_[kAtrialRhythm] ? kSinusRhythm : kUndeterminedRhythm;
  }

  const AfStart start_;
  /// Where the episode ends, as far as is known.
  int block_;
  int beat_ = 0;
  int run_end_;
  bool moved_back_ = false;
  /// The regular beats behind the end, by their P type.
  Table<int, 0, kNoPWave> p_type_counts_{};
};

}  // namespace

std::optional<AfStart> FindAfStart(int first_block, int last_block) {
  int block = first_block;
  if (block == 1 || FirstBeatOf(block) == 0) return AfStart{.beat = 1, .block = block};

  StartFindings found = ScanForStart(block, RegularPair);
  if (MayBeginEarlier(block, found)) {
    found = ScanBackForStart(--block);
    if (MayBeginEarlier(block, found)) found = ScanBackForStart(--block);
    return AfStart{.beat = found.beat, .block = block};
  }

  // Only a sure grade counts against beats that end in a regular rhythm, or show no fibrillation at all.
  while ((found.regular_beat > found.beat || found.beat == 0) && GradeOf(block) != kFibrillationBlock) {
    if (++block > last_block) return std::nullopt;
    found = ScanForStart(block, LooselyRegularPair);
  }
  return AfStart{.beat = found.beat > 0 ? found.beat : FirstBeatOf(block), .block = block};
}

AfEnd FindAfEnd(AfStart start, int last_block) { return AfEndSearch(start, last_block).Run(); }

}  // namespace ecg::episodes
