/*
 * Runs the record passes as a whole on made-up beats, with files that are absent, random, cut
 * short or impossible to write. Start empties the shared tables and points WorkDirectory at the
 * fixture's own directory; a test then adds beats, sets block numbers and flags, calls
 * RunRecordPasses and looks at the tables and files left behind. TextLogOn switches to work in
 * parts, which can continue behind beats already stored.
 */
#include "record_passes/record_passes.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <random>
#include <utility>

#include "base/errors.h"
#include "beats/stored_complexes.h"
#include "record_passes/episodes/fibrillation_episodes.h"
#include "record_passes/stored_marks.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

using namespace described_beats;

class RecordPasses : public testing::Test {
 protected:
  // The directory member is built before this body runs, although it is declared last, so Start
  // can use its path.
  RecordPasses() { Start(); }

  void Start() {
    StartEmptyBeatTables();
    WorkDirectory = directory_.Path();
    PutForm(kMainForm, kNormal);
  }

  /// Stretches of any class, pace and atrial activity; 259,200 such beats fill nearly a day.
  static void AddAnyBeats(int count, unsigned seed = 1) {
    std::mt19937 generator(seed);
    const auto below = [&generator](int bound) { return static_cast<int>(generator() % bound); };
    while (count > 0) {
      // About one stretch in eight may reach 200 beats, the others 4; capping at count makes the
      // total exact.
      const int length = std::min(1 + below(below(8) == 0 ? 200 : 4), count);
      const int scatter = below(2) == 0 ? 1 : 40;
      HandBeat like{.beat_class = below(2) == 0 ? below(19) : kNormalBeat,
                    .mark = below(7),
                    .form = below(2) == 0 ? below(15) - 1 : kMainForm,
                    .p_type = below(4) == 0 ? kNoPWave : below(4),
                    .p_amplitude = below(100),
                    .atrial_waves = below(60)};
      const int st_level = below(60) - 30;
      for (int i = 0; i < length; ++i) {
        // A scatter of 1 gives a steady 72, a scatter of 40 gives 72 to 111.
        like.rr = 72 + below(scatter);
        const int beat = AddBeats(1, like);
        BeatStDeviation[beat][1] = BeatStAverage[beat][1] = st_level;
      }
      if (below(20) == 0) RhythmMarks[BeatCount] = below(13);
      if (below(50) == 0) BeatConductionCodes[BeatCount] = below(5);
      count -= length;
    }
  }

  const WorkingDirectory directory_;
};

TEST_F(RecordPasses, DoNothingWithoutABlock) {
  AddBeats(10, {.beat_class = kVentricularBeat});
  PassEndBlock = 0;
  RunRecordPasses();
  EXPECT_EQ(EctopyMarks[5], kNoMark);
}

TEST_F(RecordPasses, EndCleanlyOnHardlyAnyBeats) {
  for (const int beats : {0, 1, 2, 12}) {
    for (const int mode : {0, 1, 2, 3}) {
      Start();
      AddBeats(beats);
      // With an end block of 0 the run would do nothing, so even the empty table gets one block.
      PassEndBlock = 1;
      HolHeader.BlockCount = 1;
      // Modes 0 to 3 go through the four pairs of flags: 2, for instance, is TextLogOn without
      // PacemakerFlag.
      PacemakerFlag = mode % 2;
      TextLogOn = mode / 2;
      ASSERT_NO_THROW(RunRecordPasses()) << beats << " beats, mode " << mode;
      if (beats > 0) {
        EXPECT_EQ(BeatClasses[beats] == kArtefactBeat, PacemakerFlag == 1 && TextLogOn == 0);
      }
    }
  }
}

TEST_F(RecordPasses, WalkFullTablesToTheirEnd) {
  for (const int in_parts : {0, 1}) {
    Start();
    AddAnyBeats(MaxBeats);
    // The last beats come behind a gap, in the last block that there is.
    DataBlockTable[kMaxDataBlocks] = std::exchange(DataBlockTable[PassEndBlock], {});
    PassEndBlock = kMaxDataBlocks;
    HolHeader.BlockCount = kMaxDataBlocks;
    TextLogOn = in_parts;
    ASSERT_NO_THROW(RunRecordPasses()) << in_parts;
    EXPECT_EQ(directory_.Read("tre.tmp").size(), kMaxDataBlocks * 324U);
  }
}

TEST_F(RecordPasses, GetOverFilesWithoutMeaning) {
  AddAnyBeats(1000);
  directory_.Write("Param.tmp", RandomBytes(1000 * sizeof(ComplexRecord)));
  for (const char* name : {"Fanh2.tmp", "tre.tmp", "tre_s_st.tmp", "h_zakl.tmp", "ep_st.tmp", "usr.tmp"}) {
    // The size of 1001 is no multiple of the 324 bytes that tre.tmp holds per block, so that file
    // ends within a block.
    directory_.Write(name, RandomBytes(1001));
  }
  TextLogOn = 1;
  ConclusionFileFlag = 1;
  StoredBeatCount = 500;
  PassStartBlock = 6;
  PassStartBeat = DataBlockTable[6].first;
  EXPECT_NO_THROW(RunRecordPasses());
  // Although work resumes at block 6, the file has to cover the blocks before it too.
  EXPECT_EQ(directory_.Read("tre.tmp").size(), PassEndBlock * 324U);
}

TEST_F(RecordPasses, RaiseAnErrorWhereTheyCannotWrite) {
  AddBeats(60);
  // A directory under this name keeps the passes from opening the file for writing.
  std::filesystem::create_directory(directory_.Path() + "tre_s_st.tmp");
  EXPECT_THROW(RunRecordPasses(), Error);

  WorkDirectory = directory_.Path() + "gone/";
  EXPECT_THROW(RunRecordPasses(), Error);
}

TEST_F(RecordPasses, CompareComplexesOnlyWhereTheyAreStored) {
  AddBeats(60);
  BeatClasses[30] = kArtefactBeat;
  RunRecordPasses();
  EXPECT_EQ(BeatClasses[30], kArtefactBeat);

  directory_.Write("Param.tmp", "cut off");
  // A missing file only means no comparison, as above; one that is cut off is an error.
  EXPECT_THROW(RunRecordPasses(), Error);

  StoreComplexes(directory_);
  RunRecordPasses();
  EXPECT_EQ(BeatClasses[30], kNormalBeat);
}

TEST_F(RecordPasses, APartLeavesTheMonitoringWhereItWas) {
  TextLogOn = 1;
  PacemakerFlag = 1;
  AddBeats(60);
  for (int beat = 30; beat <= 40; beat += 2) BeatClasses[beat] = kSupraventricularBeat;
  ReferenceRR = 123;
  RhythmMarks[10] = kPacedRhythm;
  PacingStateMarks[10] = kAtrialPacing;
  StoreComplexes(directory_);
  // Leaves the last block without its end; after the run it has to be 60, the last beat added.
  DataBlockTable[PassEndBlock].last = 0;
  ParamRecord.TimingGrade = 4;
  AtrialState = kDualPacing;
  // Unlike the state set above, this flag and the next count are cleared by the run.
  StoredMarkChanged = 1;
  ContinuationAfEpisodes = 1;
  RunRecordPasses();

  EXPECT_EQ(DataBlockTable[PassEndBlock].last, 60);
  EXPECT_EQ(ParamRecord.TimingGrade, 4);
  EXPECT_EQ(ReferenceRR, 123);
  EXPECT_EQ(AtrialState, kDualPacing);
  // The next part starts from the state in AtrialState, not from the kAtrialPacing marked at beat
  // 10.
  EXPECT_EQ(PassStartPacedState, kDualPacing);
  EXPECT_EQ(StoredMarkChanged, 0);
  EXPECT_EQ(ContinuationAfEpisodes, 0);
}

}  // namespace
}  // namespace ecg
