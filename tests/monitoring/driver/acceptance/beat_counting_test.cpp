/*
 * Checks how the newest complex in the window is entered in the beat tables as the next beat.
 * Counting moves the analysis on by one: the beat that was newest before the call becomes the
 * current one, and its number and onset decide which stage follows. The steady window holds 20
 * beats, so the new one gets number 21 unless a test sets another count.
 */
#include "monitoring/data_blocks.h"
#include "monitoring/driver/steady_window.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/beat_tables.h"

namespace ecg::driver {
namespace {

// Starts with a fresh Pass, so the outcome depends on the global tables alone.
Stage Count() {
  Pass pass;
  return CountLatestComplex(pass);
}

TEST(BeatCounting, EntersComplexOneAndForgetsTheBeatBefore) {
  StartSteadyWindow();
  // The tables hold absolute positions: the complex at 1600 in the window becomes 7500 + 1600 =
  // 9100.
  WindowOffset = 7500;
  // Flags left by the beat before; they are raised here so that their clearing can be seen.
  ComplexInserted = PauseExamined = AtrialChangeFlag = 1;
  EXPECT_EQ(Count(), Stage::kScreenSignal);
  EXPECT_EQ(CurrentBeat, 20);
  EXPECT_EQ(BeatOnset[21], 9100);
  EXPECT_EQ(BeatQrsEnd[21], 9122);
  EXPECT_EQ(BeatRR[21], 200);
  EXPECT_EQ(ComplexInserted + PauseExamined + AtrialChangeFlag, 0);
}

TEST(BeatCounting, BeatBelongsToTheBlockOfItsOnset) {
  // Onset 0 still counts for the block before, whose last beat moves to 21, while onset 1 opens
  // block 2. In mode 0 the last beat of block 2 is entered in both cases, in mode 2 only when the
  // beat lies in it.
  const struct {
    int mode, onset, last_of_1, first_of_2, last_of_2;
  } cases[] = {{2, 0, 21, 0, 0}, {2, 1, 20, 21, 21}, {0, 0, 21, 0, 21}, {0, 1, 20, 21, 21}};
  for (const auto& c : cases) {
    StartSteadyWindow();
    OnlineMode = c.mode;
    WindowNumber = 2;
    DataBlockTable[1].last = 20;
    LatestComplex().Onset = c.onset;
    Count();
    SCOPED_TRACE(testing::Message() << "mode " << c.mode << ", onset " << c.onset);
    EXPECT_EQ(DataBlockTable[1].last, c.last_of_1);
    EXPECT_EQ(DataBlockTable[2].first, c.first_of_2);
    EXPECT_EQ(DataBlockTable[2].last, c.last_of_2);
  }
}

TEST(BeatCounting, EndsWhenTheTablesAreFull) {
  // The comma makes the count run before BeatCount is read. A full table leaves the number
  // unchanged.
  ExpectCases<int>([] { StartSteadyWindow(); }, [] { return Count(), int{BeatCount}; },
                   {
                       {"the last beat", [] { SetBeatCount(MaxBeats - 2); }, MaxBeats - 1},
                       {"one more", [] { SetBeatCount(MaxBeats - 1); }, MaxBeats - 1},
                       {"the last block", [] { WindowNumber = kMaxDataBlocks; }, 21},
                       {"one more", [] { WindowNumber = kMaxDataBlocks + 1; }, 20},
                   });
}

TEST(BeatCounting, FirstBeats) {
  const struct {
    int beat, onset, paced_state, conduction;
    Stage next;
    int beat_class, rhythm, conduction_code;
  } cases[] = {
      {1, 200, 0, 0, Stage::kStoreBeatRecords, kNormalBeat, kNoRhythmMark, -1},
      {1, 199, 0, 0, Stage::kStoreBeatRecords, kArtefactBeat, kNoRhythmMark, -1},
      {1, 199, 0, 2, Stage::kStoreBeatRecords, kNormalBeat, kNoRhythmMark, 2},
      {1, 199, 3, 2, Stage::kStoreBeatRecords, kNormalBeat, kPacedRhythm, -1},
      {2, 199, 0, 0, Stage::kStoreBeatRecords, kArtefactBeat, kNoRhythmMark, -1},
      {2, 200, 3, 2, Stage::kScreenSignal, kNormalBeat, kNoRhythmMark, -1},
  };
  for (const auto& c : cases) {
    StartSteadyWindow();
    // This number belongs to the beat that is current after the call, not to the one being added.
    SetBeatCount(c.beat);
    BeatOnset[c.beat] = c.onset;
    PacemakerFlag = 1;
    StartPacedState = c.paced_state;
    StartConductionCode = ConductionCode = c.conduction;
    SCOPED_TRACE(&c - cases);
    EXPECT_EQ(Count(), c.next);
    EXPECT_EQ(BeatClasses[c.beat], c.beat_class);
    EXPECT_EQ(RhythmMarks[c.beat], c.rhythm);
    EXPECT_EQ(BeatConductionCodes[c.beat], c.conduction_code);
  }
}

}  // namespace
}  // namespace ecg::driver
