/*
 * Checks how the reference interval follows the rhythm without being misled by extrasystoles,
 * artefacts or pauses. StartRhythm fills five steady intervals of 250 and then five chosen ones,
 * with the third of these ending at the current beat. The tests set beat classes and call
 * AdaptReferenceRR or one of its companions, then read ReferenceRR, MeanRR and the rates derived
 * from them.
 */
#include <gtest/gtest.h>

#include "monitoring/classification/pauses.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/monitoring_result.h"
#include "support/hand_filled_window.h"

namespace ecg {
namespace {

/// Beat 8 is under analysis; these are the intervals of beats 6 to 10. The reference of 250 was set at beat 7.
void StartRhythm(const std::vector<int>& latest) {
  StartEmptyWindow(1);
  std::vector<int> intervals(5, 250);
  intervals.insert(intervals.end(), latest.begin(), latest.end());
  SetIntervals(intervals);
  ReferenceRR = MeanRR = 250;
  ReferenceRRPosition = BeatOnset[7];
}

// The reference approaches a new rhythm step by step, while the mean may jump. At a steady 200 it
// moves from 250 to 235, three tenths of the difference. For 400 it moves by 30 only, to 280.
// Intervals of 1500 bring both values to 500, two seconds.
TEST(ReferenceAdaptation, FollowsTheRhythmAsFarAsItsIntervalsAgree) {
  const struct {
    const char* name;
    std::vector<int> intervals;
    int previous_class, current_class, reference, mean;
  } cases[] = {
      {"steady", {200, 200, 200, 200, 200}, 0, 0, 235, 200},
      {"three slow beats", {250, 400, 400, 400, 250}, 0, 0, 280, 400},
      {"three faster beats", {250, 200, 200, 200, 250}, 0, 0, 235, 200},
      {"a new rate begins", {250, 250, 300, 300, 300}, 0, 0, 265, 300},
      {"slowing down", {250, 270, 300, 300, 330}, 0, 0, 257, 268},
      {"a single long interval", {250, 250, 365, 250, 250}, 0, 0, 265, 250},
      {"near the reference", {300, 300, 262, 200, 200}, 0, 0, 252, 254},
      {"8 per cent are not alike", {250, 230, 250, 230, 250}, 0, 0, 250, 250},
      {"behind an extrasystole", {250, 150, 350, 250, 250}, kVentricularBeat, 0, 250, 250},
      {"behind an artefact", {250, 150, 350, 250, 250}, kArtefactBeat, 0, 250, 250},
      {"a pause", {500, 500, 500, 500, 500}, 0, kPauseBeat, 250, 250},
      {"at most two seconds", {1500, 1500, 1500, 1500, 1500}, 0, 0, 500, 500},
  };
  for (const auto& c : cases) {
    StartRhythm(c.intervals);
    BeatClasses[PreviousBeat] = c.previous_class;
    BeatClasses[CurrentBeat] = c.current_class;
    AdaptReferenceRR();
    EXPECT_EQ(ReferenceRR, c.reference) << c.name;
    EXPECT_EQ(MeanRR, c.mean) << c.name;
  }
}

// The intervals alternate and never agree, so the reference would stay at 250 for good. Five
// seconds after it was last set it moves to 260 nevertheless, and 15000 / 260 gives the rate of
// 58.
TEST(ReferenceAdaptation, GetsOutOfAnEndlessBigeminy) {
  StartRhythm({400, 200, 400, 200, 400});
  BeatClasses[PreviousBeat] = kSupraventricularBeat;
  ReferenceRRPosition = BeatOnset[CurrentBeat] - Dur5000;
  AdaptReferenceRR();
  EXPECT_EQ(ReferenceRR, 260);
  EXPECT_EQ(ReferenceRRPosition, BeatOnset[CurrentBeat]);
  EXPECT_EQ(RecordHeartRate, 58);
}

TEST(ReferenceAdaptation, TakesTheMeanWhereRunFollowsRun) {
  StartEmptyWindow(1);
  SetIntervals({250, 250, 100, 110, 300, 100, 120, 310, 100, 100});
  for (const int beat : {3, 4, 6, 7}) {
    BeatClasses[beat] = kVentricularBeat;
    EctopyMarks[beat] = kPairMark;
  }
  ReferenceRR = 250;
  AdaptReferenceRR();
  // The four intervals are those of beats 4, 5, 7 and 8, giving 210. The first interval of each
  // pair, 100, is left out.
  EXPECT_EQ(ReferenceRR, (110 + 300 + 120 + 310) / 4);
}

// 205 is the mean of 215 and two intervals of 200. The lowest rate comes from the longest interval
// alone: 15000 / 215 is 70.
TEST(ReferenceAdaptation, CountsThePacedRate) {
  StartRhythm({200, 200, 215, 200, 200});
  PacemakerFlag = 1;
  AtrialState = kVentricularPacing;
  for (int beat = 5; beat <= CurrentBeat; ++beat) {
    BeatClasses[beat] = kPacedBeat;
    BeatSubtype[beat] = kVentricularPacing;
  }
  AdaptReferenceRR();
  EXPECT_EQ(PacedRR, 205);
  EXPECT_EQ(MonitoringResult.PacedRateMin[kVentricularPacing], 70);
  EXPECT_EQ(MonitoringResult.PacedRateMaxPosition[kVentricularPacing], BeatOnset[CurrentBeat]);
  EXPECT_EQ(PacingStatistics.PacedRateCount[kVentricularPacing], 1);
}

// One interval of 215 among those of 200 is still regular, and the mean becomes 205. With 230 the
// old mean of 250 stays.
TEST(ReferenceAdaptation, RenewsTheMeanOnlyFromRegularIntervals) {
  for (const int odd_interval : {215, 230}) {
    StartRhythm({200, odd_interval, 200, 200, 200});
    UpdateRecentMeanRR();
    EXPECT_EQ(MeanRR, odd_interval == 215 ? 205 : 250);
  }
}

// The current interval is 430. The beats 1 and 3 with the intervals behind them span 150 + 280 and
// 160 + 270, both 430, but beat 5 gives only 150 + 200 and isn't counted.
TEST(ReferenceAdaptation, CountsExtrasystolesThatSpanTheInterval) {
  StartEmptyWindow(1);
  SetIntervals({150, 280, 160, 270, 150, 200, 250, 430, 250, 250});
  for (const int beat : {1, 3, 5}) BeatClasses[beat] = kSupraventricularBeat;
  EXPECT_EQ(CountMatchingSvCycles(), 2);
}

}  // namespace
}  // namespace ecg
