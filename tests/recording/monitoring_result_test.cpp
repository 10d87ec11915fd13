/*
 * Checks what a reset of the result record clears and what it keeps, depending on its argument.
 */
#include "recording/monitoring_result.h"

#include <gtest/gtest.h>

namespace ecg {
namespace {

TEST(MonitoringResult, ForgetsTheBeatsButNotTheEcgAtRest) {
  ResetRecordedData();
  MonitoringResult.StartComplex[12][225] = 7;
  MonitoringResult.StartHeartRate = 70;
  MonitoringResult.StartHeartRateChanged = 80;
  MonitoringResult.FormsInUse = 4;
  MonitoringResult.StMax[7] = 12;
  MonitoringResult.FiveMinuteMinRr[288] = 200;

  // With true, the heart rate of the ECG at rest stays while the figures gathered from beats start
  // anew.
  ResetResultRecord(true);
  EXPECT_EQ(MonitoringResult.StartHeartRate, 70);
  EXPECT_EQ(MonitoringResult.FormsInUse, 0);
  // The maximum starts far below and the minimum far above, so that the first real value replaces
  // both.
  EXPECT_EQ(MonitoringResult.StMax[7], -500);
  EXPECT_EQ(MonitoringResult.StMin[7], 500);
  EXPECT_EQ(MonitoringResult.FiveMinuteMinRr[288], 10'000);
  EXPECT_EQ(MonitoringResult.FormatStamp, 20'190'218);

  ResetResultRecord();
  EXPECT_EQ(MonitoringResult.StartHeartRate, 0);
  EXPECT_EQ(MonitoringResult.StartHeartRateChanged, 0);
  // The complex survives even the full reset.
  EXPECT_EQ(MonitoringResult.StartComplex[12][225], 7);
}

}  // namespace
}  // namespace ecg
