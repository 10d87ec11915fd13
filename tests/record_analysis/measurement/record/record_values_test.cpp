/*
 * Sets the global record state by hand, runs one step of the record-level evaluation and reads the
 * answer back from EcgResult. The tests of ComputeRecordValues build a fresh flat record first,
 * because what one case leaves in the globals would otherwise reach the next. Times are in seconds
 * in the result table but in samples of 4 ms in the RR inputs.
 */
#include "record_analysis/measurement/record/record_values.h"

#include <gtest/gtest.h>

#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/measurement/record_measurements.h"
#include "record_analysis/measurement/result_codes.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "recording/ecg_result.h"
#include "recording/patient_info.h"
#include "recording/working_files.h"
#include "support/pulses.h"

namespace ecg {
namespace {

Single& Value(int parameter, int row = kRecordRow) { return EcgResult.Parameters[row][parameter]; }

TEST(ComputeRecordValues, DescribesThePatient) {
  for (const bool male : {true, false}) {
    StartFlatRecord(3);
    PatientAge = 40;
    PacientInfo.Gender = male;
    EcgPatientData.SystolicPressure = male ? 150 : 140;
    EcgPatientData.DiastolicPressure = 90;
    ComputeRecordValues();
    EXPECT_EQ(EcgResult.RecordCodes[EcgRecordCode::kSex], male ? 1 : 2);
    EXPECT_EQ(EcgResult.RecordCodes[EcgRecordCode::kBloodPressure], male ? 2 : 1);
    EXPECT_EQ(Value(EcgParameter::kAge), 40);
  }
}

TEST(ComputeRecordValues, EndsQtAtTheNextPWave) {
  const struct {
    int rr;
    float qt, qtc;
  } cases[] = {{250, 0.42F, 0.42F}, {150, 0.40F, 0.5164F}, {75, 0.0F, 0.0F}};
  for (const auto& c : cases) {
    StartFlatRecord(3);
    RecordMeanRR = InitialMeanRR = c.rr;
    RecordQt = Value(EcgParameter::kQt) = 0.42F;
    Value(EcgParameter::kPq) = 0.2F;
    ComputeRecordValues();
    EXPECT_NEAR(Value(EcgParameter::kQt), c.qt, 1e-4) << c.rr;
    EXPECT_NEAR(Value(EcgParameter::kQtc), c.qtc, 1e-4) << c.rr;
  }
}

// A lowest rate of 75 can't belong to a mean of 70. The expected 60 matches the longest RR of 250
// samples, which is one second, while the highest rate is left blank.
TEST(ComputeRecordValues, DropsExtremeRatesThatDoNotEncloseTheMean) {
  StartFlatRecord(3);
  RecordHeartRate = 70;
  LowestHeartRate = 75;
  HighestHeartRate = 90;
  LongestRR = 250;
  ComputeRecordValues();
  EXPECT_EQ(Value(EcgParameter::kHeartRate, 1), 70);
  EXPECT_EQ(Value(EcgParameter::kLowestRate, 1), 60);
  EXPECT_EQ(Value(EcgParameter::kHighestRate, 1), 0);
}

// Only 0.125 tells the rounding modes apart: rounding half up would give 0.13.
TEST(RoundResultDurations, RoundsTiesToEvenHundredths) {
  ResetRecordedData();
  Value(EcgParameter::kPq) = 0.125F;
  Value(EcgParameter::kQrs) = 0.135F;
  ExpectedQtSeconds = 0.37F;
  RoundResultDurations();
  EXPECT_EQ(Value(EcgParameter::kPq), 0.12F);
  EXPECT_EQ(Value(EcgParameter::kQrs), 0.14F);
  EXPECT_EQ(Value(EcgParameter::kQtc, 1), 0.37F);
}

TEST(ClassifyHeartRate, GoesByAge) {
  const struct {
    int age, rate, rate_class;
  } cases[] = {
      {0, 99, RateClass::kSlow},    {0, 144, RateClass::kNormal}, {0, 145, RateClass::kFast},
      {10, 67, RateClass::kSlow},   {10, 68, RateClass::kNormal}, {50, 59, RateClass::kSlow},
      {50, 60, RateClass::kNormal}, {50, 99, RateClass::kNormal}, {50, 100, RateClass::kFast},
  };
  for (const auto& c : cases) {
    PatientAge = c.age;
    Value(EcgParameter::kHeartRate) = c.rate;
    ClassifyHeartRate();
    EXPECT_EQ(EcgResult.RecordCodes[EcgRecordCode::kRate], c.rate_class) << c.age << " " << c.rate;
  }
}

}  // namespace
}  // namespace ecg
