/*
 * Checks what has to be ready before a record is analysed: its lengths, the limits that depend on
 * the number of leads, the patient data, the pacing windows and empty tables. Several tests call
 * the setup repeatedly without a reset in between, so what an earlier call left behind is part of
 * what they check.
 */
#include "record_analysis/record_setup.h"

#include <gtest/gtest.h>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/pacing_windows.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

TEST(SetupRecordAnalysis, SetsTheLengths) {
  struct Case {
    int length, record, work, extended;
    float units;
  };
  // The record is cut at 15'000 samples, the working length is at least 2'500, and the extended
  // length adds 200. The units are record samples divided by 2'500, so 1'000 gives 0.4 although
  // the working length is larger.
  for (const Case& c : {Case{1'000, 1'000, 2'500, 2'700, 0.4F}, Case{2'500, 2'500, 2'500, 2'700, 1.0F},
                        Case{20'000, 15'000, 15'000, 15'200, 6.0F}}) {
    ResetRecordedData();
    RecordLength = c.length;

    SetupRecordAnalysis();

    EXPECT_EQ(RecordLength, c.record);
    EXPECT_EQ(WorkLength, c.work);
    EXPECT_EQ(ExtendedLength, c.extended);
    EXPECT_EQ(RecordTenSecondUnits, c.units);
  }
}

TEST(SetupRecordAnalysis, SetsLimitsForTheNumberOfLeads) {
  ResetRecordedData();
  // LeadCount differs from RecordLeadCount here to show which of them the limits follow.
  LeadCount = 8;
  RecordLeadCount = 12;
  SetupRecordAnalysis();
  EXPECT_EQ(LeadLimit1, 2);
  EXPECT_EQ(LeadLimit6, 4);
  EXPECT_EQ(LeadLimit7, 7);
  EXPECT_EQ(AtrialWaveLimit1, 13) << "a pass of eight leads keeps to its own limits";
  EXPECT_EQ(AtrialWaveLimit3, 23);

  LeadCount = 1;
  SetupRecordAnalysis();
  EXPECT_EQ(LeadLimit4, 1);
  EXPECT_EQ(LeadCountLimit, 0.7F);
  EXPECT_EQ(AtrialWaveLimit2, 25);

  // Both numbers are out of range now, and the values expected below are those left by the call
  // with one lead. A reset here would defeat the check.
  LeadCount = 0;
  RecordLeadCount = 13;
  SetupRecordAnalysis();
  EXPECT_EQ(LeadCountLimit, 0.7F) << "without a valid number the limits stay";
  EXPECT_EQ(AtrialWaveLimit2, 25);
}

TEST(SetupRecordAnalysis, ChecksThePatientData) {
  ResetRecordedData();
  EcgPatientData.Constitution = 3;
  EcgPatientData.DiagnosisCode1 = 5;
  SetupRecordAnalysis();
  EXPECT_EQ(EcgPatientData.Constitution, 0);
  EXPECT_EQ(StTConditionFlag, 0);

  // The diagnosis code 5 from above is still set, so the flag comes from the 12 alone.
  ExtraDiagnosisCode2 = 12;
  SetupRecordAnalysis();
  EXPECT_EQ(StTConditionFlag, 1);
}

TEST(SetupRecordAnalysis, SetsPacingWindowsForPacemakersOnly) {
  ResetRecordedData();
  // Three different values, so that a window taken from the wrong duration would show.
  Dur70 = 17;
  Dur350 = 87;
  Dur450 = 112;
  SetupRecordAnalysis();
  EXPECT_EQ(PacingIntervalMin, 0);

  PacemakerFlag = 1;
  SetupRecordAnalysis();
  EXPECT_EQ(PacingIntervalMin, 17);
  EXPECT_EQ(PacingIntervalMax, 112);
  EXPECT_EQ(PacingLimit4, 87);
}

TEST(SetupRecordAnalysis, ForgetsTheCyclesOfAnEarlierRecord) {
  ResetRecordedData();
  Cikl[1] = 12;
  // These entries stand for leftovers and lie in tables by cycle as well as by lead.
  OnsetSpikeAmplitude[3][4] = 50;
  LeadLevelMax[3] = 40;
  RefSWidth[3] = 9;

  SetupRecordAnalysis();

  EXPECT_EQ(Cikl[1], 0);
  EXPECT_EQ(OnsetSpikeAmplitude[3][4], 0);
  EXPECT_EQ(LeadLevelMax[3], 0);
  EXPECT_EQ(RefSWidth[3], 0);
}

}  // namespace
}  // namespace ecg
