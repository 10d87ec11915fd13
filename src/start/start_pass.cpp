#include "start/start_pass.h"

#include "base/message_sinks.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/record_analysis.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/lead_list.h"
#include "recording/monitoring_result.h"
#include "recording/processing_options.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

constexpr int kNewRecording = 0;
constexpr int kContinuedRecording = 1;

/// Analyses the ECG at rest in one pass over all its leads.
void AnalyzeRestEcg() {
  CurrentPType = 1;
  PendingCopyType = 1;
  RecordCycleCount = 0;
  PassCount = 1;
  RecordLeadCount = LeadCount;
  SetupRecordAnalysis();
  MeasureTpWaves(1);
  AnalyzeRecord();
}

}  // namespace

void Nac_hol(int run, int /*b*/, int /*c*/) {
  if (run > kContinuedRecording) {
    ShowMessageStub("Не верен параметр вызова Nac_hol. F0>1");
    AbortFlag = 1;
    return;
  }
  if (run == kNewRecording) ResetResultRecord();

  AnalyzeRestEcg();
  if (AbortFlag != 0) return;
  if (RecordHeartRate <= 0) AbortFlag = 1;
}

}  // namespace ecg
