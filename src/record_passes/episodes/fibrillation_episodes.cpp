#include "record_passes/episodes/fibrillation_episodes.h"

#include <algorithm>
#include <cstdint>
#include <optional>

#include "base/rounding.h"
#include "monitoring/beat_pass.h"
#include "monitoring/data_blocks.h"
#include "monitoring/fibrillation/block_irregularity.h"
#include "record_passes/episodes/fibrillation_bounds.h"
#include "record_passes/stored_marks.h"
#include "recording/beat_tables.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"

namespace ecg {
namespace episodes {
namespace {

// ---- Grades

void GradeBlocks() {
  if (PassStartBlock == 1) {
    BlockGradeCounts.Fill(0);
    BlockIrregularityGrades.Fill(0);
    PreviousBeatClass = kArtefactBeat;
    WpwConductionFlag = 0;
    TrendRunEnd = 0;
    LastAfEnd = 0;
  }
  for (int block = PassStartBlock; block <= PassEndBlock; ++block) AnalyzeBlockIrregularity(block);
}

int FibrillationBlocksPerDay() {
  return RoundedMean(std::int64_t{BlockGradeCounts[kFibrillationBlock]} * kMaxDataBlocks, PassEndBlock);
}

/// More than 50 minutes in a day.
bool FibrillationIsFrequent() {
  const int blocks = BlockGradeCounts[kFibrillationBlock];
  return blocks > 100 || (blocks > 1 && blocks * (double{kMaxDataBlocks} / PassEndBlock) > 100.0);
}

/// Once a patient is known to fibrillate, the grading trusts extrasystoles less and finds more of it.
void GradeBlocksWithHindsight() {
  if (PassStartBlock == 1) RecordAfBlockEstimate = IsMonitoring() || PassesTakeParts() ? 1 : 0;
  GradeBlocks();
  if (RecordAfBlockEstimate == 0 && FibrillationIsFrequent()) {
    RecordAfBlockEstimate = FibrillationBlocksPerDay();
    GradeBlocks();
  }
  if (PassesTakeParts()) RecordAfBlockEstimate = std::max(FibrillationBlocksPerDay(), 1);
}

// ---- Runs of blocks

bool EpisodeIsCarriedOver() { return PassesTakeParts() && OpenAfEpisodeStart > 0; }

bool OpensEpisode(int block) {
  const int grade = BlockIrregularityGrades[block];
  const bool fibrillates_for_hours = BlockGradeCounts[kFibrillationBlock] > 500;
  return grade == kFibrillationBlock || (grade == kIrregularBlock && fibrillates_for_hours) || EpisodeIsCarriedOver();
}

/// A walk along the blocks of an episode. A regular block ends it, and so does a second undecided one in a row.
struct BlockWalk {
  /// The irregular block that it met last.
  int irregular_block;
  int undecided_blocks = 0;
  bool met_regular_block = false;

  bool Ended() const { return met_regular_block || undecided_blocks >= 2; }
  void Visit(int block) {
    const int grade = BlockIrregularityGrades[block];
    if (grade == kRegularBlock) met_regular_block = true;
    if (grade == kUndecidedBlock) ++undecided_blocks;
    if (grade >= kIrregularBlock) *this = {.irregular_block = block};
  }
};

int FirstBlockOfRun(int block) {
  BlockWalk walk{.irregular_block = block};
  while (block >= PassStartBlock && !walk.Ended()) walk.Visit(block--);
  return block == 0 && !walk.Ended() ? 1 : walk.irregular_block;
}

int LastBlockOfRun(int block) {
  BlockWalk walk{.irregular_block = block};
  int next = block + 1;
  while (next <= PassEndBlock && !walk.Ended()) walk.Visit(next++);
  // The last few blocks are too little to tell that it is over.
  return next >= PassEndBlock && !walk.met_regular_block ? int{PassEndBlock} : walk.irregular_block;
}

// ---- Marks

bool LiesInPacedRhythm(int beat) {
  while (beat >= 1 && RhythmMarks[beat] < 0) --beat;
  return beat >= 1 && RhythmMarks[beat] == kPacedRhythm;
}

void MarkStart(int beat) {
  RhythmMarks[beat] = kFibrillationRhythm;
  if (!PassesTakeParts()) return;
  OpenAfEpisodeStart = beat;
  ++ContinuationAfEpisodes;
  StoreChangedRhythmMark(beat);
}

/// The run of ectopic beats with which the previous part ended was the beginning of this fibrillation.
void TakeOverOpenRun() {
  MarkStart(OpenSvEpisodeStart);
  OpenSvEpisodeStart = 0;
}

bool EndsWithinThePass(const AfEnd& end) {
  const bool before_last_block = end.block < PassEndBlock;
  if (!PassesTakeParts()) return before_last_block;
  return end.beat < DataBlockTable[PassEndBlock].last - 2 && (PacemakerFlag == 0 || before_last_block);
}

void MarkEnd(int beat, int following_rhythm) {
  RhythmMarks[beat] = following_rhythm;
  LastAfEnd = beat;
  OpenAfEpisodeStart = 0;
  StoreChangedRhythmMark(beat);
}

/// Wherever the pacemaker falls silent within the episode, the patient's own rhythm is fibrillation.
void MarkOwnRhythmBetweenPacing(int first_beat, int last_beat, bool stays_open) {
  for (int beat = first_beat; beat <= last_beat; ++beat) {
    if (RhythmMarks[beat] < 0 || RhythmMarks[beat] == kPacedRhythm) continue;
    RhythmMarks[beat] = kFibrillationRhythm;
    if (stays_open) OpenAfEpisodeStart = beat;
    StoreChangedRhythmMark(beat);
  }
}

/// Marks the episode around a block, and returns the last block that is settled with it. That includes the block right
/// behind the run: if it were irregular, it would belong to the run, so no other episode begins there.
int MarkEpisode(int block) {
  if (OpenSvEpisodeStart > 0) TakeOverOpenRun();
  const int first_block = OpenAfEpisodeStart == 0 ? FirstBlockOfRun(block) : block;
  const int last_block = LastBlockOfRun(block);

  AfStart start{.beat = OpenAfEpisodeStart, .block = first_block};
  bool begins_paced = false;
  if (!EpisodeIsCarriedOver()) {
    const std::optional<AfStart> found = FindAfStart(first_block, last_block);
    if (!found) return last_block + 1;
    start = *found;
    begins_paced = PacemakerFlag != 0 && LiesInPacedRhythm(start.beat);
    if (!begins_paced) {
      start.beat = std::max<int>(start.beat, LastAfEnd);
      MarkStart(start.beat);
    }
  }

  const AfEnd end = FindAfEnd(start, last_block);
  const bool ends = !begins_paced && EndsWithinThePass(end);
  // When the two searches pass each other there is no episode, and the end takes the place of the start.
  if (ends) MarkEnd(std::max(end.beat, start.beat), end.rhythm);
  if (PacemakerFlag != 0)
    MarkOwnRhythmBetweenPacing(start.beat, ends ? end.beat - 1 : end.beat, PassesTakeParts() && !ends);
  return std::max(end.run_end + 1, end.block);
}

/// An open run of ectopic beats has to be brought to its end first, unless it leads into fibrillation.
bool AnotherEpisodeIsOpen() {
  return OpenVEpisodeStart > 0 || (OpenSvEpisodeStart > 0 && BlockIrregularityGrades[PassStartBlock] < kIrregularBlock);
}

}  // namespace
}  // namespace episodes

void ScanDataBlocks() {
  if (PassEndBlock < 1) return;
  episodes::GradeBlocksWithHindsight();
  if (PassesTakeParts() && episodes::AnotherEpisodeIsOpen()) return;

  for (int block = PassStartBlock; block <= PassEndBlock; ++block) {
    if (episodes::OpensEpisode(block)) block = episodes::MarkEpisode(block);
  }
  if (!PassesTakeParts() && RhythmMarks[1] == kFibrillationRhythm) PassStartRhythm = kFibrillationRhythm;
}

}  // namespace ecg
