/*
 * Runs synthetic records through the setup, the analysis and the interpretation and checks the
 * measurements that reach the result. The first test varies the heart rate and the set of leads,
 * the second enters unclear leads by hand and calls the interpretation alone.
 */
#include "record_analysis/record_interpretation.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/measurement/record_measurements.h"
#include "record_analysis/measurement/result_codes.h"
#include "record_analysis/record_analysis.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "recording/conclusion_text.h"
#include "recording/ecg_result.h"
#include "recording/processing_options.h"
#include "recording/text_tables.h"
#include "recording/working_files.h"
#include "support/pulses.h"

namespace ecg {
namespace {

float Value(int parameter, int row = kRecordRow) { return EcgResult.Parameters[row][parameter]; }

TEST(InterpretRecord, MeasuresASinusRhythm) {
  // The intervals are in seconds and give rates of 50, 75 and about 107, one for each rate class.
  const struct {
    double interval;
    std::vector<int> leads;
    int rate_class;
  } cases[] = {
      {1.2, kAllLeads, RateClass::kSlow},    {0.8, kAllLeads, RateClass::kNormal}, {0.56, kAllLeads, RateClass::kFast},
      {0.8, {2, 7, 11}, RateClass::kNormal}, {0.8, {2}, RateClass::kNormal},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    ResetRecordedData();
    UseAsRecord({.beats = RegularBeats(10.0, c.interval), .leads = c.leads, .noise = 5});
    WorkMode = kMonitoringMode;
    PatientAge = 50;
    SetupRecordAnalysis();
    AnalyzeRecord();

    ASSERT_EQ(AbortFlag, 0);
    EXPECT_EQ(EcgResult.RecordCodes[EcgRecordCode::kRhythm], RhythmFinding::kNone);
    EXPECT_EQ(EcgResult.RecordCodes[EcgRecordCode::kRate], c.rate_class);
    EXPECT_NEAR(Value(EcgParameter::kHeartRate), 60 / c.interval, 1);
    EXPECT_NEAR(Value(EcgParameter::kPq), 0.16, 0.03);
    EXPECT_NEAR(Value(EcgParameter::kQrs), 0.09, 0.025);
    EXPECT_NEAR(Value(EcgParameter::kQtc), 0.41, 0.05);
    // ExpectedQt is in samples and the measured QT in seconds, hence the factor of 250 samples a
    // second: 0.4 s are 100 samples.
    EXPECT_NEAR(ExpectedQt, Value(EcgParameter::kQt) * 250, 2);
    EXPECT_EQ(EcgResult.LeadCodes[kLeadII][EcgLeadCode::kT], WaveShape::kPositive);
    // An axis is expected with the full set of leads and must be missing with one or three.
    EXPECT_EQ(EcgResult.RecordCodes[EcgRecordCode::kAxis] != 0, c.leads == kAllLeads);
    // Must hold for the records without V6 as well.
    EXPECT_EQ(Value(EcgParameter::kDepressionNorm, kLeadV6), -1.0F);
  }
}

TEST(InterpretRecord, StopsAtTheThirdUnclearLeadOutsideMonitoring) {
  StartFlatRecord(12);
  WorkMode = 1;
  NormCheckSwitch = 1;
  AnalysisMessages[4] = "no QRS";
  // Every row is marked, so the limit is reached whichever leads are looked at first.
  for (auto& codes : EcgResult.LeadCodes) codes[EcgLeadCode::kComplex] = ComplexForm::kUnclear;
  InterpretRecord();
  EXPECT_EQ(AbortFlag, 1);
  // The conclusion holds the message and nothing of an interpretation begun before the stop.
  EXPECT_EQ(ConclLists[ONEECG], (std::vector<std::string>{"no QRS", ""}));
}

}  // namespace
}  // namespace ecg
