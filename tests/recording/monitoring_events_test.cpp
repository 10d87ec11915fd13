/*
 * Checks the alarm levels and rule defaults that are set up before monitoring, mostly by samples
 * from the ends of the tables.
 */
#include "recording/monitoring_events.h"

#include <gtest/gtest.h>

namespace ecg {
namespace {

TEST(MonitoringEvents, SetsStLevelsForTheLeads) {
  ResetRecordedData();
  LeadCount = 1;
  SetStAlarmThresholds();
  EXPECT_EQ(StAlarmLimits[kElevation][1], 0.8F);
  // Limits end with the last recorded lead and stay 0 behind it, whereas the steps reach lead 3
  // even when a single lead is recorded.
  EXPECT_EQ(StAlarmLimits[kElevation][2], 0.0F);
  EXPECT_EQ(StAlarmSteps[kElevation][3][2], 0.9F);
  EXPECT_EQ(StAlarmSteps[kElevation][4][1], 0.0F);

  LeadCount = 7;
  SetStAlarmThresholds();
  EXPECT_EQ(StAlarmLimits[kDepression][7], -0.8F);
  EXPECT_EQ(StAlarmLimits[kDepression][8], 0.0F);
  EXPECT_EQ(StAlarmSteps[kDepression][10][3], -2.0F);
  EXPECT_EQ(StAlarmSteps[kElevation][12][1], 0.5F);
}

TEST(MonitoringEvents, SetsDefaults) {
  ResetRecordedData();
  LeadCount = 3;
  // Text left by an earlier event must be gone after the setup.
  RuleDetail[1] = "of an earlier event";
  PrepareAlarmRules();
  SetAlarmDefaults();

  EXPECT_EQ(RuleLimitBound[1], 250);
  EXPECT_EQ(RuleLimitBound[9], 35);
  EXPECT_EQ(RuleLimitBound[16], 0);
  EXPECT_EQ(RuleMinutes[36], 0.25F);
  EXPECT_EQ(RuleDetail[1], "");
  EXPECT_EQ(RuleLastBlock[36], -120);
  EXPECT_EQ(F_rytm[7], 0);
  EXPECT_EQ(F_rytm[11], 1);
  EXPECT_EQ(G_max[6], 20);
  EXPECT_EQ(P_maxf[2], 0.35F);
  EXPECT_EQ(P_to[3], -3.0F);
  EXPECT_EQ(P_to[12], -3.0F);
}

}  // namespace
}  // namespace ecg
