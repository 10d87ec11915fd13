#include "record_analysis/measurement/record/record_values.h"

#include <algorithm>
#include <cmath>

#include "base/rounding.h"
#include "record_analysis/cycles/record_heart_rates.h"
#include "record_analysis/measurement/leads/interference.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/measurement/record/electrical_axis.h"
#include "record_analysis/measurement/record/qrs_alternation.h"
#include "record_analysis/measurement/record/qrs_duration.h"
#include "record_analysis/measurement/record/qrs_heights.h"
#include "record_analysis/measurement/record/qrs_patterns.h"
#include "record_analysis/measurement/record_measurements.h"
#include "record_analysis/measurement/result_codes.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "recording/patient_info.h"
#include "recording/record_signal.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

/// Where the record has a second value of a kind, it stands in the row of lead I, which has none of its own.
constexpr int kSecondRecordRow = 1;

// ---- The patient

/// In millimetres of mercury.
float NormalMeanPressure(int age) {
  if (age < 19) return 82.4F;
  if (age <= 60) return static_cast<float>((age - 18) * 0.36 + 83.0);
  return age <= 70 ? 97.77F : 96.13F;
}

void ClassifyBloodPressure() {
  constexpr int kNormal = 1;
  constexpr int kHigh = 2;
  const int systolic = EcgPatientData.SystolicPressure;
  const int diastolic = EcgPatientData.DiastolicPressure;
  if (systolic <= 0 || diastolic <= 0) return;
  const auto mean = static_cast<float>(diastolic + (systolic - diastolic) / 3.0);
  EcgResult.RecordCodes[EcgRecordCode::kBloodPressure] = mean > 1.2 * NormalMeanPressure(PatientAge) ? kHigh : kNormal;
}

void DescribePatient() {
  constexpr int kMale = 1;
  constexpr int kFemale = 2;
  ResultValue(EcgParameter::kAge) = PatientAge;
  ResultValue(EcgParameter::kAgeInDays) = 0;  // no description gives it
  auto& codes = EcgResult.RecordCodes;
  codes[EcgRecordCode::kSex] = PacientInfo.Gender ? kMale : kFemale;
  codes[EcgRecordCode::kConstitution] = EcgPatientData.Constitution;
  codes[EcgRecordCode::kDiagnosis1] = EcgPatientData.DiagnosisCode1;
  codes[EcgRecordCode::kDiagnosis2] = EcgPatientData.DiagnosisCode2;
  codes[EcgRecordCode::kMedication] = EcgPatientData.MedicationCode;
  ClassifyBloodPressure();
}

// ---- Intervals and rates

/// A T wave that seems to end within the next P wave has merged with it. When the QT that is left is too short to be
/// true, it isn't known.
void LimitQtToNextP() {
  const float pq = ResultValue(EcgParameter::kPq);
  const double rr = RecordMeanRR * kSecondsPerSample;
  if (RecordMeanRR <= 0 || pq <= 0 || RecordQt <= rr - pq) return;
  RecordQt = rr - pq;
  if (static_cast<float>(RecordQt / std::sqrt(rr)) < 0.36) RecordQt = 0;
  ResultValue(EcgParameter::kQt) = RecordQt;
}

/// By Bazett's formula.
void ComputeQtc() {
  const float qt = ResultValue(EcgParameter::kQt);
  if (qt > 0 && InitialMeanRR > 0) ResultValue(EcgParameter::kQtc) = qt / std::sqrt(InitialMeanRR * kSecondsPerSample);
}

/// In these rhythms a PQ that changes is no finding of its own.
void WithdrawExplainedPqChange() {
  constexpr int kRhythms[] = {RhythmFinding::kMigration,      RhythmFinding::kCompleteAvBlock,
                              RhythmFinding::kFibrillation,   RhythmFinding::kMobitz1,
                              RhythmFinding::kRegularFlutter, RhythmFinding::kIrregularFlutter};
  const int rhythm = EcgResult.RecordCodes[EcgRecordCode::kRhythm];
  if (std::ranges::count(kRhythms, rhythm) > 0) EcgResult.RecordCodes[EcgRecordCode::kPqChange] = 1;
}

/// The record's row has the rates as they were first found, the second one those without the ectopic beats.
void StoreHeartRates() {
  auto& corrected = EcgResult.Parameters[kSecondRecordRow];
  corrected[EcgParameter::kHeartRate] = RecordHeartRate;
  corrected[EcgParameter::kLowestRate] = LowestHeartRate;
  corrected[EcgParameter::kHighestRate] = HighestHeartRate;
  for (const int row_number : {kRecordRow, kSecondRecordRow}) {
    auto& row = EcgResult.Parameters[row_number];
    const float rate = row[EcgParameter::kHeartRate];
    if (rate >= row[EcgParameter::kLowestRate] && rate <= row[EcgParameter::kHighestRate]) continue;
    row[EcgParameter::kLowestRate] = 0;
    row[EcgParameter::kHighestRate] = 0;
  }
  if (LongestRR > 0) corrected[EcgParameter::kLowestRate] = RatePerMinute(LongestRR);
}

float SokolowLyonIndex() {
  using measurement::QrsOf;
  return std::max(QrsOf(kLeadV5).r, QrsOf(kLeadV6).r) + QrsOf(kLeadV1).s;
}

double InHundredths(float seconds) { return RoundHalfEven(seconds * 100.0F) * 0.01; }

}  // namespace

void ComputeRecordValues() {
  DescribePatient();
  for (const int lead : LeadsOfRecord()) {
    auto& row = EcgResult.Parameters[lead];
    row[EcgParameter::kTBalance] = row[EcgParameter::kPositiveT] - row[EcgParameter::kNegativeT];
  }
  MeasureInterference();

  ComputeQrsDuration();
  FindQrsAlternation();
  ComputeElectricalAxis();
  ClassifyQrsPatterns();
  ResultValue(EcgParameter::kSokolowLyon) = SokolowLyonIndex();

  LimitQtToNextP();
  ComputeQtc();
  WithdrawExplainedPqChange();
  StoreHeartRates();
}

void RoundResultDurations() {
  for (const int parameter : {EcgParameter::kPDuration, EcgParameter::kPq, EcgParameter::kQrs, EcgParameter::kQt,
                              EcgParameter::kShortestPq, EcgParameter::kLongestPq, EcgParameter::kQtc}) {
    ResultValue(parameter) = InHundredths(ResultValue(parameter));
  }
  EcgResult.Parameters[kSecondRecordRow][EcgParameter::kQtc] = InHundredths(ExpectedQtSeconds);
}

void ClassifyHeartRate() {
  // By age in years; adults have the limits of the last one.
  constexpr Table<int, 1, 15> kLeastNormalRate{100, 100, 95, 85, 85, 80, 75, 70, 70, 68, 68, 65, 62, 62, 60};
  constexpr Table<int, 1, 15> kLeastFastRate{145, 135, 125, 120, 110, 105, 100, 100, 100, 100, 100, 100, 100, 100, 100};

  if (PatientAge < 1) PatientAge = 1;
  const int age = std::min<int>(PatientAge, kLeastNormalRate.kLast);
  const float rate = ResultValue(EcgParameter::kHeartRate);
  int rate_class = RateClass::kNormal;
  if (rate < kLeastNormalRate[age]) rate_class = RateClass::kSlow;
  if (rate >= kLeastFastRate[age]) rate_class = RateClass::kFast;
  EcgResult.RecordCodes[EcgRecordCode::kRate] = rate_class;
}

}  // namespace ecg
