/*
 * Checks the values that SetupAnalysisConstants derives from the sampling rate, the number of
 * leads and the amplitude class. Inputs and results are globals, so each test calls
 * ResetRecordedData, sets its inputs and then computes. A second call within a test computes anew
 * from the changed input.
 */
#include "recording/recorder_constants.h"

#include <gtest/gtest.h>

#include "recording/lead_limits.h"
#include "recording/lead_list.h"
#include "recording/patient_info.h"

namespace ecg {
namespace {

TEST(SetupAnalysisConstants, FollowsTheSamplingRate) {
  ResetRecordedData();
  SetupAnalysisConstants();
  EXPECT_EQ(PortionLength, 6000);
  EXPECT_EQ(Dur435, 87);
  EXPECT_EQ(Dur1275, 255);
  EXPECT_EQ(RateFactorLow * RateFactorHigh, 1.0F);

  Recorder250Hz = 1;
  SetupAnalysisConstants();
  EXPECT_EQ(PortionLength, 7500);
  // At 1.25 times the rate, 87 becomes 108.75 and ends as 109, but 255 becomes 318.75 and ends as
  // 318, so the two don't share one rounding rule.
  EXPECT_EQ(Dur435, 109);
  EXPECT_EQ(Dur1275, 318);
  EXPECT_EQ(RateFactor, 1.25F);
}

TEST(SetupAnalysisConstants, FollowsTheNumberOfLeads) {
  const struct {
    int described;
    int leads;
    int quorum;
    float weak_leads;
    int scaled_400;
    int match_margin;
  } cases[] = {
      {0, 3, 1, 2.0F, 100, 300}, {13, 3, 1, 2.0F, 100, 300},     {1, 1, 0, 1.0F, 35, 100},
      {4, 4, 1, 2.5F, 133, 315}, {8, 8, 3, 16.0F / 3, 267, 375}, {12, 12, 3, 8.0F, 400, 435},
  };
  for (const auto& c : cases) {
    ResetRecordedData();
    // Counts of 0 and 13 fall back to 3 leads, and the call writes that count back. From three
    // leads on, the margin grows by 15 a lead: 300 + 5 * 15 = 375 for 8.
    PacientInfo.LeadsCount = c.described;
    SetupAnalysisConstants();
    EXPECT_EQ(PacientInfo.LeadsCount, c.leads);
    EXPECT_EQ(RecordedLeadCount, c.leads);
    EXPECT_EQ(LeadQuorum, c.quorum) << c.described;
    EXPECT_EQ(WeakLeadScoreLimit, c.weak_leads) << c.described;
    EXPECT_EQ(ScaledLimit400, c.scaled_400) << c.described;
    EXPECT_EQ(MatchScoreMargin, c.match_margin) << c.described;
  }
}

TEST(SetupAnalysisConstants, FollowsTheAmplitudeClass) {
  ResetRecordedData();
  PacientInfo.VHFlag = 5;
  SetupAnalysisConstants();
  EXPECT_EQ(AmplitudeLimit2, 0.4F);
  EXPECT_EQ(AmplitudeLimit4, 0.8F);

  PacientInfo.VHFlag = 3;
  SetupAnalysisConstants();
  EXPECT_EQ(AmplitudeLimit2, 0.7F);
  EXPECT_EQ(AmplitudeLimit4, 1.0F);
}

}  // namespace
}  // namespace ecg
