/*
 * Checks how ST values of single beats become a slowly followed level for each lead, a trend table
 * and phrases in Russian for the report. Each call of TrackStLevels is one step: it averages the
 * recent beats, moves the level towards the mean, enters it in the trend and may add a phrase once
 * a change has lasted two steps. Levels, step count and phrases are global and carry over from
 * call to call, so the tests depend on how many steps they have made.
 */
#include "monitoring/measurement/st_tracking.h"

#include <gtest/gtest.h>

#include "monitoring/beat_numbers.h"
#include "record_analysis/cycle_tables.h"
#include "recording/answer_state.h"
#include "recording/beat_tables.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

// Ten beats lie 250 samples apart, so the 1250 samples of five seconds reach back from beat 10 to
// beat 5. LeadList maps each place to the lead of the same number until a test changes it.
class StTracking : public testing::Test {
 protected:
  StTracking() {
    ResetRecordedData();
    Dur5000 = 1250;
    StLevelMode = 1;
    LeadCount = 12;
    for (int i = 1; i <= 12; ++i) LeadList[i] = i;
    for (int beat = 1; beat <= 10; ++beat) BeatOnset[beat] = 250 * beat;
    CurrentBeat = 10;
  }

  static void SetStValue(int lead, int value) {
    // Filling ten beats alike makes the mean equal to the value, whatever span is averaged.
    for (int beat = 1; beat <= 10; ++beat) BeatStDeviation[beat][lead] = value;
  }
};

TEST_F(StTracking, FollowsTheBeatsInSmallSteps) {
  RecordHeartRate = 72;
  SetStValue(1, 15);
  SetStValue(kLeadAvr, 15);
  // The level climbs from 0 by two a step: 2 after the first, 14 after the seventh. The eighth
  // adds just one, so that it doesn't overshoot 15.
  for (int step = 1; step <= 8; ++step) TrackStLevels();
  EXPECT_EQ(StTrend[1][1], 2);
  EXPECT_EQ(StTrend[1][7], 14);
  EXPECT_EQ(StTrend[1][8], 15);
  EXPECT_EQ(StTrend[kHeartRateRow][8], 72);
  EXPECT_EQ(StTrend[kLeadAvr][8], 0) << "aVR isn't followed with 12 leads";

  SetStValue(1, 13);  // two below: one step only
  TrackStLevels();
  EXPECT_EQ(StLevel[1], 14);
}

TEST_F(StTracking, TakesTheMeanOfFiveSeconds) {
  SetStValue(1, 40);
  // Beats 5 to 10 hold 1, the earlier ones 40, and the two marks that follow aren't values. A
  // level of 1 shows that neither the old beats nor the marks entered the mean; a higher mean
  // would have moved it to 2.
  for (int beat = 5; beat <= 10; ++beat) BeatStDeviation[beat][1] = 1;
  BeatStDeviation[6][1] = kNoStValue;
  BeatStDeviation[7][1] = kStLeadChosen;
  TrackStLevels();
  EXPECT_EQ(StLevel[1], 1);

  SetStValue(1, kNoStValue);
  TrackStLevels();
  EXPECT_EQ(StLevel[1], 1);
  EXPECT_EQ(StTrend[1][2], 0) << "a step without ST values has no entry";
}

TEST_F(StTracking, StaysAtTheLastStepAfter24Hours) {
  // One more step would run past the end of the trend table.
  StStepCount = kMaxTrendSteps;
  TrackStLevels();
  EXPECT_EQ(StStepCount, kMaxTrendSteps);
}

struct Case {
  const char* what;
  int lead;
  float start;  // mm
  int value;    // tenths of a millimetre, at both steps
  int mode;
  const char* phrase;
  // Rows that leave this out use 2; with 1, other limits apply.
  int online_mode = 2;
};

TEST_F(StTracking, TellsAChangeThatLastsTwoSteps) {
  // The figure in a phrase is the change since the start, not the level: -1.5 from -0.3 gives 1.2.
  // Level and change are judged separately: V5 at 0.6 from 0 stays silent, while 0.8 from 0.2,
  // also a change of 0.6, is told.
  const Case cases[] = {
      {"V5 rises beyond its limit", 11, 0.0F, 8, 1, " - в V5 отв. элевация сегмента ST увеличилась на   0.8 мм"},
      {"the limit itself is normal", 11, 0.0F, 6, 1, ""},
      {"in single precision 0.8 - 0.2 is 0.6", 11, 0.2F, 8, 1,
       " - в V5 отв. элевация сегмента ST увеличилась на   0.6 мм"},
      {"V1 may lie higher", 7, 0.0F, 20, 1, ""},
      {"aVL sinks", 5, -0.3F, -15, 1, " - в AVL отв. депрессия сегмента ST увеличилась на   1.2 мм"},
      {"a level that was there at the start", 5, -1.5F, -15, 1, ""},
      {"large changes only", 11, 0.0F, 9, 2, ""},
      {"a large change", 11, 0.0F, 10, 2, " - в V5 отв. элевация сегмента ST увеличилась на   1.0 мм"},
      {"no phrases", 11, 0.0F, 30, 0, ""},
      {"a high level in V1", 7, 0.5F, 15, 1, " - в V1 отв. элевация сегмента ST увеличилась на   1.0 мм", 1},
      {"it has to lie above 1.4", 7, 0.5F, 14, 1, "", 1},
      {"a low level in V5", 11, -0.5F, -14, 1, " - в V5 отв. депрессия сегмента ST увеличилась на   0.9 мм", 1},
      {"a higher level for large changes only", 7, 0.5F, 19, 2, "", 1},
      {"small changes don't count", 11, 0.0F, 9, 1, "", 1},
  };
  for (const Case& c : cases) {
    ConclusionLineCount = 0;
    ConclusionLines[1].clear();
    StLevelMode = c.mode;
    OnlineMode = c.online_mode;
    SetStValue(c.lead, c.value);
    StartSt[c.lead] = PrevSt[c.lead] = c.start;
    // Sets the level to its goal at once. Climbing at two tenths a step, it would not get there
    // within the two steps of a case.
    StLevel[c.lead] = c.value;
    TrackStLevels();
    EXPECT_EQ(ConclusionLineCount, 0) << c.what;
    TrackStLevels();
    EXPECT_EQ(ConclusionLines[1], c.phrase) << c.what;
    // Silences this lead, so that its lasting change can't add a phrase to the next case.
    SetStValue(c.lead, kNoStValue);
  }
}

TEST_F(StTracking, RepeatsAPhraseUntilAllLinesAreUsed) {
  SetStValue(kLeadV5, 20);
  StLevel[kLeadV5] = 20;
  // From the second step on a phrase can be added, nine in ten steps, but the count stops at the
  // six lines there are.
  for (int step = 1; step <= 10; ++step) TrackStLevels();
  EXPECT_EQ(ConclusionLineCount, 6);
  EXPECT_EQ(ConclusionLines[1], ConclusionLines[6]);
}

TEST_F(StTracking, NamesBipolarChestLeads) {
  LeadCount = 3;
  DveLeadFlag = 1;
  SetStValue(2, 20);
  StLevel[2] = 20;
  TrackStLevels();
  TrackStLevels();
  EXPECT_EQ(ConclusionLines[1], " - в A отв. элевация сегмента ST увеличилась на   2.0 мм");

  // The values stay at place 2 while the name follows the lead entered there, so the same level is
  // now told for J.
  LeadList[2] = 3;  // A was taken out
  TrackStLevels();
  EXPECT_EQ(ConclusionLines[2], " - в J отв. элевация сегмента ST увеличилась на   2.0 мм");
}

}  // namespace
}  // namespace ecg
