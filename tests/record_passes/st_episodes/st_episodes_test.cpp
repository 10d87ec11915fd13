/*
 * Checks how shifts of the ST level become episodes, reports and alarms. Most tests lay a flat
 * recording with Start, raise or lower a lead over some steps with Shift, and let Collect derive
 * the minute means and run CollectStEpisodes. Results are read from the stored episodes or from
 * the global start, suspect, rise and peak tables, which carry over when a test runs one part
 * after another. A step lasts 5 s, a block has six steps, and levels are in tenths of a
 * millimetre.
 */
#include "record_passes/st_episodes/st_episodes.h"

#include <gtest/gtest.h>

#include <cstring>
#include <functional>
#include <string>
#include <vector>

#include "monitoring/forms/form_table.h"
#include "monitoring/step_trends.h"
#include "record_passes/pass_position.h"
#include "record_passes/st_episodes/episode_report.h"
#include "record_passes/st_episodes/st_alarms.h"
#include "recording/monitoring_result.h"
#include "support/hand_filled_beats.h"
#include "support/played_passes.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

class StEpisodes : public testing::Test {
 protected:
  /// So many blocks with ST on the baseline.
  void Start(int blocks) {
    StartEmptyBeatTables();
    // Tests call Start once for each case of a loop, and episodes stored by the case before would
    // be counted again.
    directory_.Remove("ep_st.tmp");
    WorkDirectory = directory_.Path();
    TextLogOn = ConclusionFileFlag = 1;
    AddSeconds(30 * blocks, {.rr = 250});
    for (int lead = 1; lead <= LeadCount; ++lead) Shift(lead, 1, 6 * blocks, 0);
  }

  // Overwrites what is there, so the order of calls matters: a later Shift can cut a peak or a gap
  // into an earlier one.
  static void Shift(int lead, int first, int last, int level) {
    for (int step = first; step <= last; ++step) {
      TrendTable[step].StLevel[lead] = level;
      StSlopeClassTrend[step][lead] = 1;
    }
  }

  // Must run after the last Shift, because the minute means are taken from the step levels. Each
  // mean covers the step and the eleven before it, and a missing level adds 0 but still counts
  // among the 12.
  static void Collect() {
    for (int lead = 1; lead <= LeadCount; ++lead) {
      for (int step = 12; step <= 6 * PassEndBlock; ++step) {
        int sum = 0;
        for (int i = step - 11; i <= step; ++i)
          sum += TrendTable[i].StLevel[lead] > kNoTrend ? int{TrendTable[i].StLevel[lead]} : 0;
        StMinuteTrend[step][lead] = sum / 12;
      }
    }
    CollectStEpisodes();
  }

  std::vector<Ep_st_> Reported() const { return StoredStEpisodes(directory_); }

  WorkingDirectory directory_;
};

TEST_F(StEpisodes, ReportsEachShiftWithItsBoundsAndItsPeak) {
  Start(30);
  directory_.Write("ep_st.tmp", "cut short");
  // The shift ends at step 70. At step 79 three steps of 22 are left in the mean, 66 / 12 = 5,
  // which counts as the base. Ten steps back is step 69, and 69 * 5 s = 0:5:45.
  Shift(kLeadV2, 40, 70, 22);
  Shift(kLeadV2, 55, 55, 25);
  Shift(kLeadII, 100, 114, -23);
  Collect();
  const std::vector<Ep_st_> episodes = Reported();
  ASSERT_EQ(episodes.size(), 2U);
  // Both end ten steps before the mean of the minute is back at the base.
  EXPECT_EQ(StEpisodeText(episodes[0]), "- Элевация в отв.V2 макс. смещ 2.5мм с 0:3:20 по 0:5:45 Длит= 0:2:25");
  EXPECT_EQ(episodes[0].PeakStep, 55);
  EXPECT_EQ(StEpisodeText(episodes[1]), "- Депрессия в отв.II макс. смещ -2.3мм с 0:8:20 по 0:9:25 Длит= 0:1:5");
}

TEST_F(StEpisodes, ReportsOnlyWhatIsAnEpisode) {
  // Covers all 120 steps of the 20 blocks, since the rate decides whether fibrillation still lets
  // ST be judged: 100 does, 101 does not.
  const auto fibrillate = [](int rate) {
    PassStartRhythm = kFibrillationRhythm;
    for (int step = 1; step <= 120; ++step) TrendTable[step].HeartRate = rate;
  };
  const struct {
    const char* name;
    int lead, steps, level;
    std::size_t episodes;
    std::function<void()> change = [] {};
  } cases[]{
      {"a millimetre", kLeadII, 30, 10, 1},
      {"only suspected", kLeadII, 30, 9, 0},
      {"under a minute", kLeadII, 12, 20, 0},
      {"normal in this lead", kLeadV2, 30, 15, 0},
      {"a missing level is no depression", kLeadII, 18, -20, 0,
       [] {
         // Leaves real depression only in steps 40 to 43 and 55 to 57. The mark for a missing
         // level is below all real ones, so taken as a number it would look like a deep depression
         // bridging the two.
         Shift(kLeadII, 44, 44, 0);
         Shift(kLeadII, 45, 54, kNoTrend);
       }},
      {"but doesn't interrupt one", kLeadII, 18, -20, 1, [] { Shift(kLeadII, 45, 54, kNoTrend); }},
      {"aVR", kLeadAvr, 30, 20, 0},
      {"there at rest", kLeadII, 30, 15, 0, [] { MonitoringResult.StartStLevels[kLeadII] = 1; }},
      {"within the waves of fibrillation", kLeadII, 30, 11, 0, [&] { fibrillate(100); }},
      {"beyond them", kLeadII, 30, 12, 1, [&] { fibrillate(100); }},
      {"fast fibrillation", kLeadII, 30, 20, 0, [&] { fibrillate(101); }},
      {"ventricular rhythm", kLeadII, 30, 20, 0, [] { RhythmMarks[2] = kVentricularRhythm; }},
      {"right bundle branch block", kLeadII, 30, 20, 1, [] { ConductionTrend.Fill(1); }},
      {"left bundle branch block", kLeadII, 30, 20, 0, [] { ConductionTrend.Fill(2); }},
      {"alarms instead", kLeadII, 30, 20, 0, [] { AlarmMode = 1; }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Start(20);
    Shift(c.lead, 40, 39 + c.steps, c.level);
    // Comes after Start and Shift, because it overrides what they have set, such as levels or the
    // mode.
    c.change();
    Collect();
    EXPECT_EQ(Reported().size(), c.episodes);
  }
}

TEST_F(StEpisodes, ASuspectedEpisodeOpensFromItsOwnStartInALaterPart) {
  Start(12);
  // A depression of 9 is only suspected and ends with step 60, the last of block 10. The 14 that
  // follows is enough to open an episode, but falls in the next part.
  Shift(kLeadII, 40, 60, -9);
  Shift(kLeadII, 61, 72, -14);
  PassEndBlock = 10;
  Collect();
  EXPECT_EQ(StEpisodeSuspect[kDepression][kLeadII], 40);
  PassStartBlock = 11;
  PassStartBeat = DataBlockTable[11].first;
  PassEndBlock = 12;
  Collect();
  EXPECT_EQ(StEpisodeSuspect[kDepression][kLeadII], 0);
  // The start is step 40, where the suspicion began, and not step 61, where the level became sure;
  // the suspicion is used up.
  EXPECT_EQ(StEpisodeStart[kDepression][kLeadII], 40);
}

TEST_F(StEpisodes, AShiftIsToldOnceItIsLargeAndSure) {
  Start(10);
  Shift(kLeadII, 1, 42, 1);
  Shift(kLeadII, 43, 48, 9);
  Shift(kLeadII, 49, 60, 30);
  Shift(kLeadV5, 45, 45, 20);
  std::vector<int> told;
  // Each block is a part of its own: block 8 holds steps 43 to 48, block 9 steps 49 to 54.
  for (int block = 8; block <= 10; ++block) {
    PassStartBlock = PassEndBlock = block;
    PassStartBeat = DataBlockTable[block].first;
    Collect();
    told.push_back(StEpisodeRise[kElevation][kLeadII]);
    EXPECT_EQ(StEpisodeRise[kElevation][kLeadV5], 0);
  }
  // The rise is measured from the old level of 1 and not from the 9 in between, so 30 gives 29.
  // The 8 of the first block is too small, and in the third the shift has already been told. The
  // lone step in V5 is never told.
  EXPECT_EQ(told, (std::vector<int>{0, 29, 0}));
}

TEST_F(StEpisodes, AShiftOutOfAGapIsNotTrusted) {
  // Block 7 starts at step 37, right after the gap. Four missing steps are bridged and the shift
  // counts in full; five leave no trustworthy base, so neither an episode nor a rise is noted.
  for (const int missing : {4, 5}) {
    Start(7);
    Shift(kLeadII, 37 - missing, 36, kNoTrend);
    Shift(kLeadII, 37, 42, 20);
    Collect();
    EXPECT_EQ(StEpisodeStart[kElevation][kLeadII], missing == 4 ? 37 : 0);
    EXPECT_EQ(StEpisodeRise[kElevation][kLeadII], missing == 4 ? 20 : 0);
  }
}

TEST_F(StEpisodes, FourFastStepsCancelAndThreeDoNot) {
  for (const int fast : {3, 4}) {
    Start(10);
    Shift(kLeadII, 40, 60, 20);
    RhythmMarks[DataBlockTable[10].first] = kSupraventricularTachycardia;
    // Marks the last steps of the pass as fast, counting back from step 60.
    for (int i = 0; i < fast; ++i) TrendTable[60 - i].HeartRate = 150;
    Collect();
    EXPECT_EQ(StEpisodeStart[kElevation][kLeadII], fast == 3 ? 40 : 0);
  }
}

TEST_F(StEpisodes, AFileThatCannotBeWrittenEndsThePass) {
  Start(20);
  Shift(kLeadII, 40, 70, 20);
  // Must follow Start, which sets the directory to one that exists.
  WorkDirectory = directory_.Path() + "missing/";
  EXPECT_THROW(Collect(), Error);
}

TEST_F(StEpisodes, AnElevationAlarmsAndNamesTheOtherLeads) {
  Start(9);
  // Steps 37 to 54 last 18 * 5 = 90 s, enough for rule 32. The event is dated to the start of
  // block 9, the last of the pass.
  Shift(kLeadV2, 37, 54, 25);
  Shift(kLeadV3, 37, 54, 18);
  Collect();
  EXPECT_EQ(RuleState[32], kRuleFired);
  EXPECT_EQ(RuleDetail[32], "   В отв.V2 макс. смещение 2.5мм.  В отв.V3 макс. смещение 1.8мм");
  EXPECT_EQ(RuleEventSample[32], 8 * PortionLength);
  EXPECT_EQ(StAlarmPeak[kElevation][kLeadV3], 18);
}

TEST_F(StEpisodes, TheGravestRuleThatHoldsFires) {
  const auto r_falls_to = [](int height) {
    // Step 40, where the episode starts, lies in block 7, so 100 is the height there against which
    // the present one is compared: 39 is a large enough fall for rule 34, 45 is not.
    FormBlockDescriptor13[7][kLeadII] = 100;
    FormTable[kMainForm].SetA[kLeadII][kTopElement] = height;
  };
  // Blocks last 30 s, so 12 blocks ago is 6 minutes. A peak of 21 after 16 does not repeat the
  // alarm, but after 15 it does, even sooner. An earlier alarm of the lesser rule 33 does not hold
  // back rule 32.
  const auto reported = [](int rule, int blocks_ago) { LastStAlarmRule = rule, LastStAlarmBlock = 50 - blocks_ago; };
  const struct {
    int peak;
    float minutes;
    int rule;
    std::function<void()> change = [] {};
  } cases[]{
      {21, 5, 31},
      {21, 1.5, 32},
      {20, 5, 33},
      {11, 2, 33},
      {10, 9, 0},
      {21, 1.5, 0, [&] { reported(32, 12), StAlarmPeak[kElevation][kLeadII] = 16; }},
      {21, 1.5, 32, [&] { reported(32, 6), StAlarmPeak[kElevation][kLeadII] = 15; }},
      {21, 1.5, 32, [&] { reported(33, 1); }},
      {-25, 10, 0, [&] { r_falls_to(45); }},
      {-25, 10, 34, [&] { r_falls_to(45), Shift(kLeadII, 300, 300, -12); }},
      {-25, 10, 34, [&] { r_falls_to(39); }},
      {-25, 10, 0, [&] { r_falls_to(39), ConductionState = kRightBundleBranchBlock; }},
      {-20, 10, 0, [&] { r_falls_to(39); }},
      {-25, 20, 35, [&] { r_falls_to(74); }},
      {-25, 20, 0, [&] { r_falls_to(75); }},
      {-25, 20, 0, [] { StEpisodeStart[kDepression][kLeadII] = kMaxTrendSteps; }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    Start(50);
    const int kind = c.peak > 0 ? kElevation : kDepression;
    // The episode is put straight into the tables and the rules are called directly, so peak and
    // duration can be chosen freely for each case.
    StEpisodeStart[kind][kLeadII] = 40;
    StEpisodePeak[kind][kLeadII] = c.peak;
    c.change();
    TestStAlarmRules(kind, kLeadII, 50, c.minutes);
    // Looks at all five rules, so a lesser rule that fires along with the expected one is caught
    // too.
    for (int rule = 31; rule <= 35; ++rule) EXPECT_EQ(RuleState[rule], rule == c.rule ? kRuleFired : 0) << rule;
  }
}

}  // namespace
}  // namespace ecg
