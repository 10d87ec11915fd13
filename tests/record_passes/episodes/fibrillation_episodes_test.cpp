/*
 * The tests write a recording as a string of letters, let ScanDataBlocks grade its blocks and set
 * rhythm marks, and compare these marks with the beats where the letters change. A block is forty
 * beats, so letter n starts at beat 10(n - 1) + 1. Some tests call the searches for start and end
 * directly with grades set by hand, others imitate a second part of a recording through the pass
 * start and open-episode variables. The last two cover the stored marks and the whole chain of
 * episode passes.
 */
#include "record_passes/episodes/fibrillation_episodes.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "listed_marks.h"
#include "monitoring/fibrillation/block_irregularity.h"
#include "record_passes/episodes/fibrillation_bounds.h"
#include "record_passes/episodes/mark_compression.h"
#include "record_passes/episodes/rhythm_episodes.h"
#include "record_passes/stored_marks.h"
#include "record_passes/trends/heart_rate_variability.h"
#include "support/working_directory.h"

namespace ecg::episodes {
namespace {

/// Adds 7.5 seconds of ten beats for each letter, so that four letters are a block: s = sinus rhythm, a = atrial
/// rhythm, f = fibrillation, u = steady beats with an unclear P wave. Blanks are for the reader.
void AddRhythms(std::string_view letters) {
  for (const char letter : letters) {
    if (letter == ' ') continue;
    if (letter == 'f') {
      // Irregular, but the sum is 1875 units or 7.5 seconds, the same as ten steady beats
      // alternating between 187 and 188. That keeps every fourth letter on a block boundary.
      for (const int rr : {150, 230, 170, 260, 195, 140, 245, 120, 210, 155}) {
        AddBeats(1, {.rr = rr, .p_type = 0, .p_amplitude = 0, .atrial_waves = 40});
      }
      continue;
    }
    for (int i = 0; i < 10; ++i) {
      AddBeats(1, {.rr = 187 + i % 2, .p_type = letter == 'a' ? 2 : 1, .p_amplitude = letter == 'u' ? 25 : 100});
    }
  }
}

void StartWithRhythms(std::string_view letters) {
  StartEmptyBeatTables();
  AddRhythms(letters);
}

TEST(FibrillationEpisodes, AreMarkedToTheBeat) {
  const struct {
    std::string_view rhythms;
    ListedMarks marks;
  } cases[]{{"ssss ssss ssss", {}},
            {"ssss ffff ffff ssss ssss", {{41, 4}, {121, 1}}},
            {"ssss sssf ffff ffff fsss ssss ssss", {{71, 4}, {171, 1}}},
            {"ssss ffff ffff aaaa aaaa", {{41, 4}, {121, 0}}},
            {"ssss ffff ffff fffa aaaa aaaa", {{41, 4}, {151, 2}}},
            {"ffff ffff ssss ssss", {{1, 4}, {81, 1}}},
            {"ssss ffff ffff", {{41, 4}}},
            {"ssss ffff ssss ssss ffff ssss ssss", {{41, 4}, {81, 1}, {161, 4}, {201, 1}}}};
  for (const auto& c : cases) {
    StartWithRhythms(c.rhythms);
    // The second scan starts from the marks of the first and must arrive at the same ones, without
    // shifting or doubling them.
    for (int scan = 1; scan <= 2; ++scan) {
      ScanDataBlocks();
      EXPECT_EQ(MarksIn(RhythmMarks), c.marks) << c.rhythms << ", scan " << scan;
    }
    EXPECT_EQ(PassStartRhythm, c.rhythms[0] == 'f' ? kFibrillationRhythm : kSinusRhythm);
  }
}

TEST(FibrillationEpisodes, BeatsOverruleTheGrades) {
  StartWithRhythms("ssss ssss ffff ffff ssss ssss");
  // Blocks 1 to 5 all look irregular, though just blocks 3 and 4, beats 81 to 160, contain
  // fibrillation. The searches therefore have to find the bounds from the beats.
  for (int block = 1; block <= 6; ++block) BlockIrregularityGrades[block] = block < 6 ? kIrregularBlock : kRegularBlock;
  EXPECT_FALSE(FindAfStart(2, 2));
  EXPECT_EQ(FindAfStart(2, 4)->beat, 81);
  // The search begins in block 4 and still goes back to the true start in block 3.
  EXPECT_EQ(FindAfStart(4, 4)->beat, 81);

  const AfStart start{.beat = 81, .block = 3};
  EXPECT_EQ(FindAfEnd(start, 5).beat, 160);
  // The run of blocks given as ending at 3 is extended over the irregular blocks 4 and 5 and stops
  // before the regular block 6.
  EXPECT_EQ(FindAfEnd(start, 3).run_end, 5);
  RhythmMarks[170] = kPacedRhythm;
  EXPECT_EQ(FindAfEnd(start, 5).beat, 170);

  // A run of early beats, or a rhythm that the monitoring has marked, is the beginning.
  for (int beat = 77; beat <= 80; ++beat) {
    BeatClasses[beat] = kSupraventricularBeat;
    EctopyMarks[beat] = kRunMark;
  }
  EXPECT_EQ(FindAfStart(3, 4)->beat, 77);
  RhythmMarks[85] = kAvRhythm;
  EXPECT_EQ(FindAfStart(4, 4)->beat, 85);
}

TEST(FibrillationEpisodes, EndNeverLiesBeforeTheStart) {
  // The block is graded as fibrillation, but none of its beats is typical enough for the searches.
  StartWithRhythms("ssss ssss ffff ssss ssss");
  for (int beat = 81; beat <= 120; ++beat) {
    PWaveTypes[beat] = kNoPWave;
  }
  ScanDataBlocks();
  // Without this grade the searches would not be put to the test, and the expected mark would
  // prove nothing.
  ASSERT_EQ(BlockIrregularityGrades[3], kFibrillationBlock);
  EXPECT_EQ(MarksIn(RhythmMarks), (ListedMarks{{81, kUndeterminedRhythm}}));
}

TEST(FibrillationEpisodes, MuchFibrillationIsGradedAgain) {
  // One block of fibrillation in four leaves the estimate at 0, two in four raise it. Either way
  // all four blocks end up as regular or fibrillation, none in between.
  for (const auto& [rhythms, estimate] : {std::pair{"ssss ffff ssss ssss", 0}, {"ssss ffff ffff ssss", 1440}}) {
    StartWithRhythms(rhythms);
    OnlineMode = 0;
    ScanDataBlocks();
    EXPECT_EQ(RecordAfBlockEstimate, estimate);
    EXPECT_EQ(BlockGradeCounts[kRegularBlock] + BlockGradeCounts[kFibrillationBlock], 4);
  }
}

TEST(FibrillationEpisodes, PacedRhythmKeepsItsMarks) {
  // Paced stretches stay as they are and fibrillation fills the rest. In the first case it starts
  // at 41, pauses for pacing from 60, resumes at 70 in place of the sinus mark and ends at 121. In
  // the second, pacing covers beat 41 and everything from 90 on, so just the mark at 70 changes.
  const struct {
    ListedMarks before, after;
  } cases[]{{{{60, 10}, {70, 1}}, {{41, 4}, {60, 10}, {70, 4}, {121, 1}}},
            {{{1, 10}, {70, 1}, {90, 10}}, {{1, 10}, {70, 4}, {90, 10}}}};
  for (const auto& c : cases) {
    StartWithRhythms("ssss ffff ffff ssss ssss");
    PacemakerFlag = 1;
    SetMarks(c.before, RhythmMarks);
    ScanDataBlocks();
    EXPECT_EQ(MarksIn(RhythmMarks), c.after);
    EXPECT_EQ(OpenAfEpisodeStart, 0);
  }
}

TEST(FibrillationEpisodes, NextPartEndsAnOpenEpisode) {
  StartWithRhythms("ssss ffff ffff");
  TextLogOn = 1;
  ScanDataBlocks();
  EXPECT_EQ(OpenAfEpisodeStart, 41);

  // The first part had three blocks, so the second begins with block 4. Its fibrillation fills
  // beats 121 to 160 and closes the episode open since 41, with no new mark at the seam.
  PassStartBlock = 4;
  AddRhythms("ffff ssss ssss");
  ScanDataBlocks();
  EXPECT_EQ(MarksIn(RhythmMarks), (ListedMarks{{41, 4}, {161, 1}}));
  EXPECT_EQ(OpenAfEpisodeStart, 0);
  EXPECT_EQ(ContinuationAfEpisodes, 1);
}

TEST(FibrillationEpisodes, OpenRunIsTakenOverUnlessItIsVentricular) {
  for (const bool ventricular : {false, true}) {
    StartWithRhythms("ssss ffff ffff");
    TextLogOn = 1;
    // Block 1 counts as already processed. An open supraventricular run from beat 35 moves the
    // start of the fibrillation from 41 to 35, while an open ventricular one keeps it from being
    // marked at all.
    PassStartBlock = 2;
    (ventricular ? OpenVEpisodeStart : OpenSvEpisodeStart) = StoredBeatCount = 35;
    ScanDataBlocks();
    EXPECT_EQ(MarksIn(RhythmMarks), (ventricular ? ListedMarks{} : ListedMarks{{35, 4}}));
    EXPECT_EQ(OpenSvEpisodeStart, 0);
    EXPECT_EQ(StoredMarkChanged, ventricular ? 0 : 1);
  }
}

TEST(StoredMarks, ChangeOneByteOfTheFile) {
  const WorkingDirectory directory;
  StartWithRhythms("s");
  WorkDirectory = directory.Path();
  StoredBeatCount = 3;
  SetMarks({{2, 4}, {3, 8}, {4, 2}}, RhythmMarks);
  // With no file there is nothing to change, and none may be created.
  StoreChangedRhythmMark(2);
  EXPECT_FALSE(directory.Has("Fanh2.tmp"));

  // Two whole records of 45 bytes and a third that lacks its last byte. Of the beats 2, 3 and 4
  // only beat 2 has its byte changed, at 45 + 32.
  std::string records(2 * 45 + 44, 'x');
  directory.Write("Fanh2.tmp", records);
  for (const int beat : {2, 3, 4}) StoreChangedRhythmMark(beat);
  records[45 + 32] = 4;
  EXPECT_EQ(directory.Read("Fanh2.tmp"), records);
  // The state in memory still follows beat 3, the last stored one, although its record was left
  // alone.
  EXPECT_EQ(PassStartRhythm, 8);
  EXPECT_EQ(StoredMarkBeat, 3);
  EXPECT_EQ(PassStartBeat, 4);
  EXPECT_EQ(StoredMarkChanged, 1);
}

TEST(EpisodePasses, SurviveAnyBeatsUpToFullTables) {
  for (const int beats : {0, 1, MaxBeats}) {
    StartEmptyBeatTables();
    unsigned state = 1;
    // A generator with a fixed seed, so a failure can be repeated with the same beats. Unsigned
    // arithmetic wraps around by definition, and the shift uses the upper bits.
    const auto below = [&](unsigned bound) {
      return static_cast<int>(((state = state * 1103515245 + 12345) >> 16) % bound);
    };
    for (int beat = 1; beat <= beats; ++beat) {
      // Stretches of about 500 beats alternate between wild intervals of 10 to 155 with atrial
      // waves and a steady 83, so the passes meet many changes of rhythm.
      const bool wild = beat / 500 % 2 == 0;
      AddBeats(1, {.rr = wild ? 10 + below(146) : 83,
                   .beat_class = below(8) == 0 ? below(19) : kNormalBeat,
                   .mark = below(7),
                   .p_type = below(4) == 0 ? kNoPWave : below(4),
                   .p_amplitude = wild ? 0 : below(100),
                   .atrial_waves = wild ? 60 : 0});
      BeatPRecurrence[beat] = below(3);
      if (below(100) == 0) RhythmMarks[beat] = below(13);
    }
    // Each pass works on the marks left by the one before, and compression runs after both passes
    // that set marks. Just the absence of exceptions is checked, as random beats have no expected
    // result.
    EXPECT_NO_THROW({
      ScanDataBlocks();
      CompressRhythmMarks();
      AnalyzeRhythmEpisodes();
      CompressRhythmMarks();
      ComputeHeartRateVariability();
    });
  }
}

}  // namespace
}  // namespace ecg::episodes
