/*
 * Fills five-minute stretches with intervals that alternate around a mean, so that the expected
 * variability can be worked out by hand from the deviation. Intervals are counted in samples of 4
 * ms, the results in milliseconds. Further tests set two stretches of different mean side by side,
 * or mix in another rhythm and early beats.
 */
#include "record_passes/trends/heart_rate_variability.h"

#include <gtest/gtest.h>

#include "recording/monitoring_result.h"
#include "support/hand_filled_beats.h"

namespace ecg {
namespace {

/// Five minutes whose intervals lie above and below their mean in turn.
void AddFiveMinutes(int mean_rr, int deviation) {
  for (int i = 0; i < 10 * PortionLength / mean_rr; ++i)
    AddBeats(1, {.rr = mean_rr + (i % 2 == 0 ? deviation : -deviation)});
  // The slot is taken from the block count, so the beats must be added first; a second stretch
  // then gets a slot of its own.
  MonitoringResult.FiveMinuteMeanRr[HolHeader.BlockCount / 10] = mean_rr;
}

TEST(HeartRateVariability, FiguresAndGradeFollowTheSwing) {
  const struct {
    int deviation, start_hour, pnn50, grade, night_share;
  } cases[]{{0, 15, 0, 3, 0}, {2, 15, 0, 2, 0}, {6, 2, 0, 1, 100}, {7, 24, 100, 1, 0}};
  for (const auto& c : cases) {
    StartEmptyBeatTables();
    HolHeader.StartHour = c.start_hour;
    AddFiveMinutes(250, c.deviation);
    MonitoringResult.RecordMeanRR = 250;
    // The second call must give the same figures again, not add to those of the first.
    for (int call = 1; call <= 2; ++call) ComputeHeartRateVariability();
    const BeatResults& result = MonitoringResult;
    EXPECT_EQ(result.Sdnn, 4 * c.deviation);
    EXPECT_EQ(result.SdnnIndex, 4 * c.deviation);
    EXPECT_EQ(result.Rmssd, 8 * c.deviation);
    // Neighbouring intervals differ by twice the deviation: 6 samples give 48 ms, which is not
    // above 50, but 7 give 56 ms, so the share jumps from 0 to 100.
    EXPECT_EQ(result.Pnn50, c.pnn50);
    EXPECT_EQ(result.HrvWindowCount, 9);
    EXPECT_EQ(result.HrvCoveragePercent, 96);
    EXPECT_EQ(result.HrvClassVariation[3][7], 32 * 8 * c.deviation);
    EXPECT_EQ(result.HrvClassShare[1][7], c.night_share);
    EXPECT_EQ(result.HrvGrade, c.grade);
  }
}

TEST(HeartRateVariability, SdannIsTheSpreadOfTheFiveMinuteMeans) {
  StartEmptyBeatTables();
  AddFiveMinutes(250, 0);
  AddFiveMinutes(150, 0);
  MonitoringResult.RecordMeanRR = 200;
  ComputeHeartRateVariability();
  // The means 250 and 150 each lie 50 samples from 200, which is 200 ms.
  EXPECT_EQ(MonitoringResult.Sdann, 200);
  EXPECT_EQ(MonitoringResult.SdnnIndex, 0);
}

TEST(HeartRateVariability, OtherRhythmsAndExtrasystolesDontCount) {
  StartEmptyBeatTables();
  AddFiveMinutes(250, 0);
  // Both marks stand at the last beat of a block.
  RhythmMarks[30] = kFibrillationRhythm;
  RhythmMarks[240] = kSinusRhythm;
  // This short interval lies in the fibrillation between beats 30 and 240, so it must not show in
  // Rmssd.
  BeatRR[100] = 100;
  BeatClasses[250] = kVentricularBeat;
  BeatClasses[255] = kUncertainVentricularBeat;
  BeatRR[250] = BeatRR[255] = 150;
  ComputeHeartRateVariability();
  EXPECT_EQ(MonitoringResult.Rmssd, 0);
  EXPECT_EQ(MonitoringResult.HrvWindowCount, 1);
  EXPECT_EQ(MonitoringResult.HrvGrade, 0);
}

}  // namespace
}  // namespace ecg
