/*
 * Checks the walk over the beats of a part, which fills the trend steps, tidies beats, and finds
 * extremes, T wave changes and RR periods. Tests lay out beats with known intervals, run Walk and
 * compare trend tables, MonitoringResult or the returned findings; a few call one stage of the
 * walk directly. Flags and half-smoothed ST levels pass from one part to the next through globals.
 * At 250 samples a second, beats one second apart put five into a step.
 */
#include "record_passes/trends/beat_walk.h"

#include "monitoring/step_trends.h"
#include "record_analysis/cycle_tables.h"
#include "record_passes/conclusion_fixture.h"
#include "record_passes/pass_position.h"
#include "record_passes/trends/rr_periods.h"
#include "record_passes/trends/st_trend.h"
#include "recording/signal_window.h"

namespace ecg::conclusion_test {
namespace {

using WalkOverBeats = ConclusionFixture;

// Resets the state of the walk only for a part that starts at block 1; doing so later would lose
// what the earlier part handed on. PassStep must be set before WalkBeats, which goes on from
// there.
PassFindings Walk() {
  if (PassStartBlock == 1) StartWalkOfRecording();
  PassStep = FirstStepOfBlock(PassStartBlock);
  return WalkBeats();
}

Numbers StLevels(int first, int last) {
  Numbers levels;
  for (int step = first; step <= last; ++step) levels.push_back(TrendTable[step].StLevel[1]);
  return levels;
}

TEST_F(WalkOverBeats, FillsTheStepsAndSkipsThoseWithoutBeats) {
  AddBeats(10, kEverySecond);
  // The pause of 12 s runs from 10 s to 22 s, so steps 3 and 4 get no beat at all and must stay
  // empty.
  AddBeats(1, {.rr = 3000, .beat_class = kPauseBeat});
  AddBeats(3, {.rr = 250, .pq = 50});
  AddBeats(10, {.rr = 125});
  for (int beat = 6; beat <= 12; ++beat) BeatQt[beat] = 100;
  BeatPConfirmed[13] = 1;
  BeatConductionCodes[6] = kRightBundleBranchBlock;
  BeatConductionCodes[15] = kLeftBundleBranchBlock;
  RecordHeartRate = 77;
  Walk();

  const auto step = [](int s) {
    return Numbers{TrendTable[s].HeartRate, TrendTable[s].Pq, TrendTable[s].Qt, ConductionTrend[s]};
  };
  EXPECT_EQ(step(2), (Numbers{60, 16, 40, 1}));
  EXPECT_EQ(step(3), (Numbers{kNoTrend, kNoTrend, kNoTrend, 0}));
  // The step holds the four beats at 22, 23, 24 and 25 s. Their intervals add up to 3750 samples,
  // which gives 4 * 15000 / 3750 = 16 beats a minute. Only two have a QT, too few for a value.
  EXPECT_EQ(step(5), (Numbers{16, 19, kNoTrend, 1}));
  EXPECT_EQ(step(6), (Numbers{120, 16, kNoTrend, 2}));
  const MonitoringResultRecord& result = MonitoringResult;
  EXPECT_EQ((Numbers{result.LongestRr, result.LongestPauseRrPosition, result.LongestPq}), (Numbers{3000, 5500, 50}));
  EXPECT_EQ((Numbers{result.StepPqMin, result.StepPqMinPosition, result.StepPqMax, result.StepQtMax}),
            (Numbers{16, 1250, 19, 40}));
  EXPECT_EQ((Numbers{RecordHeartRate, StStepCount, WindowOffset}), (Numbers{77, 0, 0})) << "those of the monitoring";
}

TEST_F(WalkOverBeats, ABlockHasSixStepsWhateverTheRecorder) {
  // At 1000 samples a step, the 7500 samples would run on into a seventh and eighth step, which
  // belong to the next block.
  Dur5000 = 1000;
  AddBeats(30, kEverySecond);
  Walk();
  EXPECT_EQ((Numbers{TrendTable[6].HeartRate, TrendTable[7].HeartRate}), (Numbers{60, kNoTrend}));
}

TEST_F(WalkOverBeats, ASlowRhythmBorrowsItsThirdBeat) {
  for (const int next_class : {kNormalBeat, kVentricularBeat}) {
    StartAnew();
    // With beats 2.4 s apart only beats 5 and 6 fall into step 3. Beat 7 lies just behind it and
    // is borrowed if it is normal, giving 15000 / 600 = 25.
    AddBeats(10, {.rr = 600});
    BeatClasses[7] = next_class;
    Walk();
    EXPECT_EQ(TrendTable[3].HeartRate, next_class == kNormalBeat ? 25 : kNoTrend);
  }
}

TEST_F(WalkOverBeats, TidiesBeats) {
  AddBeats(10);
  BeatRR[4] = 0;
  BeatForm[4] = kChangedForm;
  const int early = AddBeats(1, {.beat_class = kVentricularBeat, .form = 3});
  const int pause = AddBeats(2, {.beat_class = kPauseBeat, .form = 3});
  PauseKind[pause] = kVeryLongPause;
  Walk();
  // An interval of 0 becomes 1, so that it can be divided by, and its beat counts as an artefact.
  EXPECT_EQ((Numbers{BeatRR[4], BeatClasses[4], PauseKind[4]}), (Numbers{1, kArtefactBeat, kChangedFormKind}));
  // The early beat gets its form number 3 as its kind, while the pause keeps the kind it already
  // had.
  EXPECT_EQ((Numbers{PauseKind[early], PauseKind[pause]}), (Numbers{3, kVeryLongPause}));
}

TEST_F(WalkOverBeats, FollowsHowTheVentriclesAreExcited) {
  const struct {
    int pacemaker, before, mark, pacing_state, after;
  } cases[] = {
      {0, 0, kAberrantTachycardia, 0, 1},
      {0, 17, kSinusRhythm, 0, 0},
      {0, 1, kSinusArrhythmia, 0, 1},
      {0, 0, kPacedRhythm, kVentricularPacing, 0},
      {1, 0, kPacedRhythm, kVentricularPacing, 1},
      {1, 1, kPacedRhythm, kAtrialPacing, 0},
  };
  for (const auto& c : cases) {
    StartAnew();
    AddBeats(30, kEverySecond);
    // Makes the walk start at block 2, so the flag set below is not reset first and can act as the
    // state handed on.
    BeginNextPart();
    const int first = AddBeats(30, kEverySecond);
    SetSt(first, BeatCount, 5);
    RhythmMarks[first] = c.mark;
    PacingStateMarks[first] = c.pacing_state;
    PacemakerFlag = c.pacemaker;
    VentricularRhythmFlag = c.before;
    Walk();
    EXPECT_EQ(VentricularRhythmFlag, c.after) << c.mark;
    // While the ventricles are excited abnormally, ST says nothing about the heart muscle, so the
    // step must stay empty. Step 9 lies within the second part.
    EXPECT_EQ(TrendTable[9].StLevel[1], c.after == 0 ? 5 : kNoTrend) << c.mark;
  }
}

TEST_F(WalkOverBeats, WeighsStLevelsByTheirSteadiness) {
  // A mismatch of 17 still counts a little at a deviation of 40 but not at 20, and a spread of 12
  // rules a level out at 20 but not at 21. A negative count of comparisons gives no weight either.
  const struct {
    int deviation, mismatch, spread, compared, weight;
  } cases[] = {
      {20, 11, 3, 2, 30}, {40, 17, 0, 0, 7},  {40, 18, 0, 0, 0}, {20, 17, 0, 0, 0},           {20, 12, 0, 0, 12},
      {20, 0, 12, 0, 0},  {21, 0, 12, 0, 12}, {20, 0, 0, -1, 0}, {kStLeadChosen, 0, 0, 0, 0},
  };
  AddBeats(1);
  for (const auto& c : cases) {
    BeatStDeviation[1][2] = c.deviation;
    BeatStCurveDeviation[1][2] = c.mismatch;
    BeatStSpread[1][2] = c.spread;
    BeatStCompareCount[1][2] = c.compared;
    // New sums for each case, or the weights would add up over the loop.
    StepSums step;
    PassFindings findings;
    AddBeatToStep(1, 1, step, findings);
    EXPECT_EQ(step.leads[2].WeightSum, c.weight) << c.deviation << " " << c.mismatch << " " << c.spread;
  }
}

TEST_F(WalkOverBeats, SmoothsStAcrossGapsAndPasses) {
  AddBeats(30, kEverySecond);
  SetSt(6, 10, 0);
  SetSt(11, 15, 30);
  SetSt(16, 16, 99);  // one beat makes no level
  SetSt(21, 25, -30);
  BeatStDeviation[12][1] = 40;
  BeatStDeviation[21][1] = -40;
  for (int beat = 11; beat <= 15; ++beat) BeatStSlope[beat][1] = -12;
  Walk();
  // Neighbours are averaged across the empty step 4: the level 0 of step 2 is drawn up to 15 by
  // the 30 that follows, and the outliers in beats 12 and 21 hardly show.
  EXPECT_EQ(StLevels(1, 6), (Numbers{kNoTrend, 15, 6, kNoTrend, -10, kNoTrend}));
  EXPECT_EQ((Numbers{StSlopeClassTrend[2][1], StSlopeClassTrend[3][1], RepolMeanTrend[3][1]}),
            (Numbers{1, 3, kNoStValue}));
  EXPECT_EQ((Numbers{MonitoringResult.StMax[1], MonitoringResult.StMin[1]}), (Numbers{15, 6}));

  BeatStDeviation[22][1] = kNoStValue;
  BeginNextPart();
  SetSt(AddBeats(30, kEverySecond), 35, -30);
  Walk();
  // The next part still changes step 5 of the earlier one, from -10 to -15, because its right-hand
  // neighbour, step 7, is only known now. The minimum follows suit.
  EXPECT_EQ(StLevels(5, 7), (Numbers{-15, kNoTrend, -30}));
  EXPECT_EQ((Numbers{MonitoringResult.StMin[1], MonitoringResult.StMinPosition[1]}), (Numbers{-15, BeatOnset[21]}));
}

TEST_F(WalkOverBeats, AStepThatEndsAgainIsNotSmoothed) {
  AddBeats(3);
  BeatCursor = 3;
  // The last step of the table can end more than once, since PassStep can go no further.
  PassStep = kMaxTrendSteps;
  StepSums step;
  for (const int level : {4, 9}) {
    step.leads[1].WeightedBeats = step.leads[1].WeightSum = 2;
    step.leads[1].WeightedStSum = 2 * level;
    EndStStep(1, step, 60);
  }
  // The second level replaces the first instead of being mixed with it, and the maximum is still
  // at -500, so neither has entered the extremes.
  EXPECT_EQ((Numbers{TrendTable[kMaxTrendSteps].StLevel[1], MonitoringResult.StMax[1]}), (Numbers{9, -500}));
}

TEST_F(WalkOverBeats, FindsATWaveThatHasDeepened) {
  const struct {
    const char* what;
    int earlier_depth, conduction_mark, line_block, fall;
  } cases[] = {
      {"a new depth", 10, 0, 0, -30},
      {"as deep a minute before", 35, 0, 0, -5},
      {"after a change of conduction", 10, 200, 0, 0},
      {"long after one", 10, 100, 0, -30},
      {"just reported", 10, 0, 3, 0},
  };
  for (const auto& c : cases) {
    StartAnew();
    TextLogOn = 1;
    AddBeats(330, kEverySecond);
    // The last step, beats 326 to 330, has a depth of 40 after 25 beats at 10, a fall of 10 - 40 =
    // -30. With 35 before beat 301 the fall is only -5, as the deepest earlier level counts.
    for (int beat = 1; beat <= 330; ++beat)
      BeatNegativeTExcess[beat][2] = beat > 325 ? 40 : beat > 300 ? 10 : c.earlier_depth;
    // A change at beat 200 is 130 s old at the end and suppresses the finding; one at beat 100 is
    // 230 s old and does not.
    if (c.conduction_mark > 0) BeatConductionCodes[c.conduction_mark] = kNormalConduction;
    TAlarmBlocks[2] = c.line_block;
    EXPECT_EQ(Walk().t_drops[2].fall, c.fall) << c.what;
    EXPECT_EQ((Numbers{TrendTable[66].TValue[2], MonitoringResult.TValueMin[2]}), (Numbers{-40, -40}));
  }
}

TEST_F(WalkOverBeats, ScoresRegularity) {
  // The interval of beat 3 stays at 200. A neighbour 39 away still agrees and one 40 away, a
  // fifth, does not. After an artefact the measure is stricter: 239 behind costs a point and 219
  // does not.
  const struct {
    int before, behind, first_class, next_mark, score;
  } cases[] = {
      {239, 239, kNormalBeat, kNoRhythmMark, 2},   {240, 160, kNormalBeat, kNoRhythmMark, 0},
      {200, 239, kArtefactBeat, kNoRhythmMark, 1}, {200, 219, kArtefactBeat, kNoRhythmMark, 2},
      {100, 100, kNormalBeat, kAtrialRhythm, 1},
  };
  AddBeats(4);
  for (const auto& c : cases) {
    BeatClasses[1] = c.first_class;
    BeatRR[2] = c.before;
    BeatRR[4] = c.behind;
    RhythmMarks[4] = c.next_mark;
    EXPECT_EQ(RegularityScore(3), c.score) << c.before << " " << c.behind;
  }
}

TEST_F(WalkOverBeats, APeriodNeedsMoreThanTwentyIntervals) {
  for (const int intervals : {20, 21}) {
    StartAnew();
    AddBeats(2 + intervals);
    // The early beat and the longer interval after it add up to two normal ones, 120 + 280 = 400.
    // Both are left out, so the minimum stays at 200.
    AddBeats(1, {.rr = 120, .beat_class = kSupraventricularBeat});
    AddBeats(1, {.rr = 280});
    // Ten blocks are five minutes, which closes the first period and moves the index to 2.
    PassEndBlock = 10;
    Walk();
    const MonitoringResultRecord& result = MonitoringResult;
    const int rr = intervals > 20 ? 200 : 0;
    EXPECT_EQ((Numbers{result.FiveMinuteMinRr[1], result.FiveMinuteMeanRr[1], result.FiveMinuteMaxRegularity[1]}),
              (Numbers{rr, rr, 2}));
    // The index and the mean of the whole recording are the same either way; only the period
    // itself stays empty with too few intervals.
    EXPECT_EQ((Numbers{FiveMinuteIndex, result.RecordMeanRR}), (Numbers{2, 200}));
  }
}

}  // namespace
}  // namespace ecg::conclusion_test
