/*
 * Each test builds a recording from template beats, runs RhythmDurationsSummary over the shared
 * tables, and checks which beats carry a rhythm mark afterwards, along with counts, durations and
 * relabelled classes. The fixture puts twenty ordinary beats in front, so the first beat a test
 * adds is number 21 and the expected marks can be counted from there. Episodes may be carried from
 * one part of a recording to the next through the open-episode starts and the pass start values.
 * The last test skips the tables' pass and asks NameRunRhythm directly for the name of a run.
 */
#include "record_passes/durations/rhythm_durations.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

#include "monitoring/classification/reference_rr.h"
#include "monitoring/current_beat.h"
#include "record_passes/durations/run_rhythm.h"
#include "record_passes/stored_marks.h"
#include "support/hand_filled_beats.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

using Marks = std::map<int, int>;

// A wide beat at 100 units, which is 0.4 seconds or 150 beats a minute. All such beats share form
// 3, which matters where a run is relabelled by form.
constexpr HandBeat kWide{.rr = 100,
                         .beat_class = kVentricularBeat,
                         .mark = kParoxysmMark,
                         .form = 3,
                         .qrs = 35,
                         .p_type = 0,
                         .p_amplitude = 0};
constexpr HandBeat kNarrow{
    .rr = 100, .beat_class = kSupraventricularBeat, .mark = kParoxysmMark, .p_type = kNoPWave, .p_amplitude = 0};
// An ordinary beat by class and mark; only the missing P wave and the atrial waves point to
// fibrillation, so these beats form no run by themselves.
constexpr HandBeat kFibrillating{.rr = 170, .p_type = 0, .p_amplitude = 0, .atrial_waves = 100};

/// An irregular run between waves of fibrillation.
int AddFibrillatingRun(int pairs) {
  // Taken before the beats are added, because BeatCount grows with each of them.
  const int first = BeatCount + 1;
  HandBeat beat = kNarrow;
  beat.atrial_waves = 100;
  for (int i = 0; i < 2 * pairs; ++i) {
    // The intervals alternate between 90 and 130, a mean of 110: fast enough for a run, but far
    // from regular.
    beat.rr = i % 2 == 0 ? 90 : 130;
    AddBeats(1, beat);
  }
  return first;
}

Marks Summarize() {
  RhythmDurationsSummary();
  Marks marks;
  for (int beat = 1; beat <= BeatCount; ++beat) {
    // Entries without a rhythm mark are negative, so the map holds just the beats where a rhythm
    // begins.
    if (RhythmMarks[beat] >= 0) marks[beat] = RhythmMarks[beat];
  }
  return marks;
}

class RhythmDurationsTest : public testing::Test {
 protected:
  RhythmDurationsTest() { Start(); }
  // Tests that loop over variants call this again to get back to twenty clean beats; otherwise the
  // beats of the previous round would shift all numbers.
  void Start() {
    StartEmptyBeatTables();
    WorkDirectory = directory_.Path();
    AddBeats(20);
  }

  WorkingDirectory directory_;
};

TEST_F(RhythmDurationsTest, FindsNothingWithoutRuns) {
  RhythmMarks[10] = kSinusRhythm;
  EXPECT_EQ(Summarize(), (Marks{{10, kSinusRhythm}}));
  for (const int beats : {0, 1}) {
    // Drops the twenty leading beats too, so the pass meets an empty table and then a single beat.
    StartEmptyBeatTables();
    AddBeats(beats, kWide);
    EXPECT_EQ(Summarize(), Marks{});
  }
}

TEST_F(RhythmDurationsTest, MarksAndTimesTachycardias) {
  // At 0.4 seconds a beat this makes 225 beats, 21 to 245, and sinus rhythm returns at 246.
  AddSeconds(90, kNarrow);
  AddBeats(20);
  AddBeats(10, kWide);
  // These two have no paroxysm mark but still belong to the episode, which therefore ends at 278
  // and not at 276.
  AddBeats(2, {.rr = 100, .beat_class = kVentricularBeat});
  AddBeats(20);
  EXPECT_EQ(
      Summarize(),
      (Marks{{21, kSupraventricularTachycardia}, {246, kSinusRhythm}, {266, kVentricularRhythm}, {278, kSinusRhythm}}));
  EXPECT_EQ(PacingStateMarks[21], 3);
  EXPECT_EQ(PacingStateMarks[266], 3);
  EXPECT_EQ(RhythmDurationLine(kSupraventricularTachycardia),
            "Продолжительность наджел. тахикардии 2 мин,  1 эпизодов");
  EXPECT_EQ(RhythmDurationLine(kVentricularRhythm), "Продолжительность желудочкового ритма 1 мин,  1 эпизодов");
}

TEST_F(RhythmDurationsTest, MostlyAberrantBeatsMakeAnAberrantTachycardia) {
  // Of the eight beats in the run, four aberrant ones are just half and do not suffice; five do.
  for (const int aberrant : {4, 5}) {
    Start();
    AddBeats(8, kWide);
    AddBeats(20);
    for (int i = 0; i < aberrant; ++i) BeatClasses[21 + i] = kAberrantBeat;
    // A form other than that of the rest keeps beat 28 ventricular, while beat 27 follows the
    // majority.
    BeatForm[28] = 7;
    EXPECT_EQ(Summarize()[21], aberrant == 5 ? kAberrantTachycardia : kVentricularRhythm);
    EXPECT_EQ(BeatClasses[27], aberrant == 5 ? kAberrantBeat : kVentricularBeat);
    EXPECT_EQ(BeatClasses[28], kVentricularBeat);
  }
}

TEST_F(RhythmDurationsTest, NarrowBeatsAtTheOldPaceAreRelabelledAsFarAsTheyAreOnFile) {
  AddBeats(3, {.rr = 190, .beat_class = kVentricularBeat, .mark = kRunMark});
  AddBeats(20);
  for (int beat = 21; beat <= 23; ++beat) BeatScoreMainForm[beat] = 50;
  // Without a file of complexes the pass has no timing to go by, so the classes stay.
  EXPECT_EQ(Summarize(), Marks{});
  EXPECT_EQ(BeatClasses[21], kVentricularBeat);

  ComplexRecord early{};
  early.TimingGrade = kEarlyGrade;
  // The file holds 22 records: zeroed ones for beats 1 to 21 and an early one for beat 22. Beats
  // 21 and 22 are relabelled differently by that grade, and beat 23, which has no record, keeps
  // its class.
  directory_.Write("Param.tmp", std::string(21 * sizeof early, '\0') +
                                    std::string(reinterpret_cast<const char*>(&early), sizeof early));
  EXPECT_EQ(Summarize(), Marks{});
  EXPECT_EQ(BeatClasses[21], kConductionBeat);
  EXPECT_EQ(BeatClasses[22], kSupraventricularVariantBeat);
  EXPECT_EQ(BeatClasses[23], kVentricularBeat);
}

TEST_F(RhythmDurationsTest, PacingGoesOnBehindAnEpisodeIfMostBeatsArePaced) {
  for (const int paced : {2, 3}) {
    Start();
    PassStartRhythm = kPacedRhythm;
    AddBeats(5, kWide);
    // The five beats behind the run decide: three paced ones bring the paced rhythm back at beat
    // 26, two leave it undetermined.
    AddBeats(paced, {.beat_class = kPacedBeat});
    AddBeats(5 - paced);
    EXPECT_EQ(Summarize()[26], paced == 3 ? kPacedRhythm : kUndeterminedRhythm);
  }
}

TEST_F(RhythmDurationsTest, AFibrillationMayBeginOrEndRightBehindAVentricularRun) {
  for (const bool begins : {true, false}) {
    Start();
    PassStartRhythm = begins ? kSinusRhythm : kFibrillationRhythm;
    AddBeats(5, kWide);
    const int next_rhythm = begins ? kFibrillationRhythm : kUndeterminedRhythm;
    // The mark sits on the first beat behind the run, where the pass would otherwise put the
    // rhythm that resumes; it has to survive unchanged.
    RhythmMarks[AddBeats(20, {.p_type = 0})] = next_rhythm;
    EXPECT_EQ(Summarize(), (Marks{{21, kVentricularRhythm}, {26, next_rhythm}}));
  }
}

TEST_F(RhythmDurationsTest, AFibrillationReachesAsFarAsItsWaves) {
  AddBeats(10, kFibrillating);
  AddFibrillatingRun(5);
  AddBeats(10, kFibrillating);
  AddBeats(20);
  // The mark lies among the waves, which run from beat 21 to 50, and is removed since the
  // fibrillation covers it. The run in beats 31 to 40 is extended in both directions.
  RhythmMarks[45] = kMigrationRhythm;
  EXPECT_EQ(Summarize(), (Marks{{21, kFibrillationRhythm}, {51, kSinusRhythm}}));
}

TEST_F(RhythmDurationsTest, AFibrillationMergesWithTheNextOneAndHidesItsRuns) {
  AddFibrillatingRun(5);
  AddBeats(10, kFibrillating);
  // The fibrillation found from beat 21 on runs into this one, so the later mark disappears and
  // one episode is counted. It has no end of its own, which is why no mark appears at 51, and the
  // narrow run at 41 gets none either.
  RhythmMarks[35] = kFibrillationRhythm;
  AddBeats(10, kNarrow);
  AddBeats(20);
  EXPECT_EQ(Summarize(), (Marks{{21, kFibrillationRhythm}}));
  EXPECT_EQ(RhythmEpisodeCounts[kFibrillationRhythm], 1);
}

TEST_F(RhythmDurationsTest, AFibrillationFoundByASingleBeatKeepsItsMark) {
  // A single early beat is enough to start the search; the waves behind it carry the episode to
  // beat 31.
  AddBeats(1, kNarrow);
  AddBeats(10, kFibrillating);
  AddBeats(20);
  EXPECT_EQ(Summarize(), (Marks{{21, kFibrillationRhythm}, {32, kSinusRhythm}}));
}

TEST_F(RhythmDurationsTest, AnEpisodeAtTheEndOfAPartIsFinishedByTheNext) {
  TextLogOn = 1;
  AddBeats(10, kWide);
  EXPECT_EQ(Summarize(), (Marks{{21, kVentricularRhythm}}));
  EXPECT_EQ(OpenVEpisodeStart, 21);
  // The run reaches the last beat, so its end is unknown: it stays open and is not counted yet.
  EXPECT_EQ(RhythmEpisodeCounts[kVentricularRhythm], 0);

  // The next part starts at beat 30, so this must be set before more beats raise BeatCount.
  PassStartBeat = StoredBeatCount = BeatCount;
  AddBeats(10, kWide);
  AddBeats(20);
  EXPECT_EQ(Summarize(), (Marks{{21, kVentricularRhythm}, {41, kSinusRhythm}}));
  EXPECT_EQ(OpenVEpisodeStart, 0);
  // Twenty beats of 0.4 seconds last about 8 seconds, so the duration covers both parts and not
  // just the ten beats of the second.
  EXPECT_EQ(RhythmDurations[kVentricularRhythm], 9);
  EXPECT_EQ(StoredMarkBeat, 21);
}

TEST_F(RhythmDurationsTest, ACarriedOverRunThatIsNoEpisodeDoesNotStopTheSearch) {
  TextLogOn = 1;
  AddBeats(20, {.rr = 160, .beat_class = kSupraventricularBeat, .mark = kRunMark});
  // Pretends that the previous part left this run open. It yields no mark, and the search must
  // still reach the wide run at 61.
  OpenSvEpisodeStart = 21;
  SvRun.LastBeat = 25;
  AddBeats(20);
  AddBeats(10, kWide);
  AddBeats(20);
  EXPECT_EQ(Summarize(), (Marks{{61, kVentricularRhythm}, {71, kSinusRhythm}}));
}

TEST_F(RhythmDurationsTest, AGapLimitLetsARunGrowOverFittingBeats) {
  SvRunGapLimit = 2;
  HandBeat unmarked = kNarrow;
  unmarked.mark = kNoMark;
  AddBeats(10, kNarrow);
  // A beat of normal class interrupts the run. With the limit at 2 it is bridged, and the unmarked
  // early beats behind it are taken in up to 37.
  AddBeats(1, {.rr = 100});
  AddBeats(6, unmarked);
  AddBeats(20);
  EXPECT_EQ(Summarize(), (Marks{{21, kSupraventricularTachycardia}, {38, kSinusRhythm}}));
}

TEST_F(RhythmDurationsTest, CountsADayOfShortRunsInAPacedRhythm) {
  PassStartRhythm = kPacedRhythm;
  HandBeat wide = kWide;
  wide.rr = 80;
  int runs = 0;
  // Each round adds seven beats, so the loop stops before the tables would overflow.
  for (; BeatCount + 7 <= MaxBeats; ++runs) {
    AddBeats(2, wide);
    AddBeats(5, {.rr = 80, .beat_class = kPacedBeat});
  }
  RhythmDurationsSummary();
  EXPECT_EQ(RhythmEpisodeCounts[kVentricularRhythm], runs);
  // This is the first of the last five paced beats, where pacing resumes behind the last run.
  EXPECT_EQ(RhythmMarks[BeatCount - 4], kPacedRhythm);
}

TEST_F(RhythmDurationsTest, NamesARunByItsEvidence) {
  // Several rows differ in one value to show its limit: 14 clear inverted P waves among 20 beats,
  // or 70 percent, make an atrial rhythm, while 13 leave it doubtful. No name comes back when the
  // result would equal the rhythm the run came from.
  const struct {
    const char* name;
    durations::RunEvidence evidence;
    int mean_rr;
    std::optional<int> rhythm;
    int base_rhythm = kSinusRhythm;
  } cases[]{
      {"waves in the pauses", {.beats = 20, .pause_waves = 1}, 160, kFibrillationRhythm},
      {"few waves, very irregular",
       {.beats = 20, .fibrillation_waves = 3, .lone_p = 3, .irregularity = 26},
       160,
       kFibrillationRhythm},
      {"chaotic", {.beats = 3, .lone_p = 1, .irregularity = 25}, 160, kFibrillationRhythm},
      {"but P in the pauses", {.beats = 3, .lone_p = 1, .pause_p = 2, .irregularity = 25}, 160, kUndeterminedRhythm},
      {"fast and regular", {.beats = 20, .irregularity = 2}, 100, kSupraventricularTachycardia},
      {"gradual with sinus P", {.beats = 20, .clear_sinus_p = 9, .onset_ratio = 1.05F}, 130, kSinusArrhythmia},
      {"abrupt with sinus P",
       {.beats = 20, .clear_sinus_p = 9, .onset_ratio = 1.5F, .offset_ratio = 1.5F},
       130,
       kSupraventricularTachycardia},
      {"inverted P", {.beats = 20, .clear_inverted_p = 14}, 160, kAtrialRhythm},
      {"mostly odd P", {.beats = 20, .clear_inverted_p = 13}, 160, kDoubtfulAtrialRhythm},
      {"some odd P", {.beats = 20, .no_p = 8}, 160, kSinusArrhythmia},
      {"the same out of an atrial rhythm", {.beats = 20, .no_p = 8}, 160, kDoubtfulAtrialRhythm, kAtrialRhythm},
      {"nothing", {.beats = 20}, 160, kUndeterminedRhythm},
      {"nothing new", {.beats = 20}, 160, std::nullopt, kUndeterminedRhythm},
  };
  SvRun.FirstBeat = 10;
  SvRun.LastBeat = 15;
  for (const auto& c : cases) {
    SvRun.BaseRhythm = c.base_rhythm;
    EXPECT_EQ(durations::NameRunRhythm(c.evidence, c.mean_rr, PortionLength2 / c.mean_rr), c.rhythm) << c.name;
  }

  // Some odd P waves are enough when P has turned over.
  for (int beat = 1; beat <= 15; ++beat) {
    // P is positive up to beat 9 and negative from beat 10, the first beat of the run. BaseRhythm
    // is still undetermined from the last row, so the doubtful atrial rhythm does not come from an
    // atrial base.
    BeatLeadPValid[beat].Fill(1);
    BeatLeadPPositive[beat].Fill(beat < 10 ? 10 : 0);
    BeatLeadPNegative[beat].Fill(beat < 10 ? 0 : 5);
  }
  EXPECT_EQ(durations::NameRunRhythm({.beats = 20, .no_p = 8}, 160, 94), kDoubtfulAtrialRhythm);
}

}  // namespace
}  // namespace ecg
