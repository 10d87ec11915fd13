#include "start/record_references.h"

#include <algorithm>

#include "monitoring/p_waves/p_reference.h"
#include "record_analysis/measurement/qt_interval.h"
#include "recording/monitoring_result.h"
#include "recording/patient_info.h"

namespace ecg::start_pass {
namespace {

/// Seconds; stands in where no P wave was measured.
constexpr float kUsualPq = 0.17F;

/// The P amplitude in mm that all leads together must exceed to show a direction.
float LeastPAmplitudeSum() {
  if (LeadCount > 4) return static_cast<float>(1.0 + (LeadCount - 3) * 0.12);
  return 0.25F + 0.25F * static_cast<float>(LeadCount);
}

/// In the lead where it lasts longest. Children, and records of low waves, may have no duration in common.
float LongestInLeads(int parameter) {
  float longest = 0.0F;
  for (const int lead : ListedLeads(1, LeadCount)) {
    longest = std::max<float>(longest, EcgResult.Parameters[lead][parameter]);
  }
  return longest;
}

int PolarityOfP() {
  float positive = 0.0F;
  float negative = 0.0F;
  for (const int lead : ListedLeads(1, LeadCount)) {
    positive += EcgResult.Parameters[lead][EcgParameter::kPositiveP];
    negative += EcgResult.Parameters[lead][EcgParameter::kNegativeP];
  }
  const auto prevails = [](float sum, float other) { return sum > LeastPAmplitudeSum() && sum > 1.25F * other; };
  if (prevails(positive, negative)) return kPositivePPolarity;
  return prevails(negative, positive) ? kNegativePPolarity : kNoPPolarity;
}

}  // namespace

void SetRecordReferences() {
  ReferenceRR = RoundHalfEven(static_cast<double>(PortionLength2) / RecordHeartRate);

  const float pq = ResultValue(EcgParameter::kPq);
  MonitoringResult.RestPQ = pq > 0 ? pq : kUsualPq;
  WaveOffsets[kPStart] = -std::min<int>(std::max<int>(ToSamples(MonitoringResult.RestPQ), Dur100), Dur300);
  WaveOffsets[kQrsStart] = 0;
  const float qrs = ResultValue(EcgParameter::kQrs);
  WaveOffsets[kQrsDuration] = ToSamples(qrs > 0 ? qrs : LongestInLeads(EcgParameter::kQrs));

  // The record was analysed at 250 Hz, whatever the recorder.
  if (Recorder250Hz == 0) ExpectedQt = RoundHalfEven(static_cast<float>(ExpectedQt) * 0.8F);
  const float qt = ResultValue(EcgParameter::kQt);
  // Monitoring believes only a QT near this one. If that were the expected QT, a long one would stay hidden.
  WaveOffsets[kTEnd] = qt > 0 ? ToSamples(qt) : std::max<int>(ExpectedQt, ToSamples(LongestInLeads(EcgParameter::kQt)));
  WaveOffsets[6] = 40;
}

void SetStartPWave() {
  for (int position = 1; position <= LeadCount; ++position) {
    const auto& parameters = EcgResult.Parameters[LeadList[position]];
    MonitoringResult.RestPPositive[position] = parameters[EcgParameter::kPositiveP];
    MonitoringResult.RestPNegative[position] = -parameters[EcgParameter::kNegativeP];
  }

  PPolarity = PolarityOfP();
  CurrentPType = PPolarity == kNegativePPolarity ? kLowAtrialP : kSinusP;
  PendingCopyType = CurrentPType;
  PendingCopyFlag = 0;
  CurrentPReference().RefPQ = ToSamples(MonitoringResult.RestPQ);
  CurrentPReference().RefPDuration = ToSamples(ResultValue(EcgParameter::kPDuration));
}

CycleMarks MarkUsualCycles() {
  CycleMarks marks{};
  for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
    if (HasUsualQrs(cycle)) marks[cycle] = kMainFormCycle;
  }
  return marks;
}

}  // namespace ecg::start_pass
