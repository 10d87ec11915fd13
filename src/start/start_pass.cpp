/*
 * Turns the ECG at rest into the references for the monitoring: it analyses the record, applies
 * the conclusion rules, and then derives intervals, main forms and an averaged beat. The steps
 * share much of their data through globals such as CurrentForm, WaveOffsets and StPointOffset, so
 * their order matters. An unfit record sets AbortFlag, and the callers return at their next check
 * of it. A continued recording takes the same path but skips the steps that would overwrite the
 * forms and start codes learnt before.
 */
#include "start/start_pass.h"

#include "base/message_sinks.h"
#include "conclusions/conclusion_pass.h"
#include "monitoring/beat_pass.h"
#include "monitoring/classification/expected_qt.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_analysis/record_analysis.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/lead_limits.h"
#include "recording/monitoring_result.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"
#include "start/conduction_variant.h"
#include "start/form_seeding.h"
#include "start/paced_start.h"
#include "start/patient_limits.h"
#include "start/record_references.h"
#include "start/repolarization_elements.h"
#include "start/rest_cycles.h"
#include "start/start_complex.h"
#include "start/start_results.h"

namespace ecg {
namespace {

using namespace start_pass;

constexpr int kNewRecording = 0;
constexpr int kContinuedRecording = 1;

void BeginNewRecording() {
  SetPatientLimits();
  ResetForms();
  ResetResultRecord();
  ConductionChangeEstablished = 0;
  BothMainForms = 0;
}

/// Analyses the ECG at rest in one pass over all its leads.
void AnalyzeRestEcg() {
  PassCount = 1;
  RecordCycleCount = 0;
  RecordLeadCount = LeadCount;
  SetupRecordAnalysis();
  // Provisional: for a new recording SetStartPWave replaces this type once the polarity of P is
  // known.
  CurrentPType = kSinusP;
  PendingCopyType = kSinusP;
  MeasureTpWaves(kRestPass);
  AnalyzeRecord();
}

int CountLeadsWithoutCycles() {
  int count = 0;
  for (const int lead : ListedLeads(1, LeadCount)) {
    bool has_cycle = false;
    for (int cycle = 1; cycle <= RecordCycleCount && !has_cycle; ++cycle) has_cycle = HasDownstroke(lead, cycle);
    if (!has_cycle) ++count;
  }
  return count;
}

// A heart rate of 0 has to be refused here because SetRecordReferences divides by it. One usable
// lead is enough: of three leads, two may lack cycles. Two cycles will do for a new recording, but
// not for a continued one.
bool CanServeAsReference(bool continued) {
  const bool too_few_cycles = continued && RecordCycleCount < 3;
  return LeadsWithoutCycles < LeadCount && RecordHeartRate > 0 && !too_few_cycles;
}

/// Decides which main form the monitoring starts with, which cycles show it, and what it looks like.
void LearnMainForms(const StartOptions& options, CycleMarks& marks) {
  CurrentForm = kMainForm;
  bool mixed_paced_rhythm = false;
  if (PacemakerFlag == 0) {
    const int variant = FindConductionVariant(marks);
    StartWithConduction(variant);
    if (!options.continued) {
      ConductionCode = variant;
      StartConductionCode = variant;
    }
  } else if (!options.continued) {
    SetStartPacedState(!options.visible_stimuli_only || PassesTakeParts());
    mixed_paced_rhythm = MarkPacedCycles(marks);
  }

  // With a pacemaker, a continued piece gets here with its marks still as MarkUsualCycles set
  // them.
  if (options.continued) return;
  if (mixed_paced_rhythm) {
    SeedOwnAndPacedForms(marks);
  } else {
    SeedFormsFromRecord(marks);
  }
}

/// A new recording has to do with the ST segments that it has. One that goes on can wait for better ones.
void CheckStSegments(const CycleMarks& marks, const AveragedBeat& beat, bool continued) {
  // Signal units are tenths of a millimetre, so the tolerance is 2 mm for a continued piece and 3
  // mm for a new recording. A cycle disturbed in two leads counts twice.
  const int disturbed = CountDisturbedStSegments(marks, beat, continued ? 20 : 30);
  if (continued && disturbed > 0) {
    AbortFlag = 1;
  } else if (disturbed > LeadQuorumMin && SilentMode == 0 && !PassesTakeParts()) {
    ShowMessageStub("В выбранном фрагменте ЭКГ есть помехи на сегменте ST");
  }
}

}  // namespace

void DeriveFromRestEcg(const StartOptions& options) {
  LeadsWithoutCycles = CountLeadsWithoutCycles();
  if (!CanServeAsReference(options.continued)) {
    AbortFlag = 1;
    return;
  }

  SetRecordReferences();
  if (!options.continued) {
    SetStartPWave();
    AtrialState = kNoPacing;
    StartPacedState = kNoPacing;
  }
  CycleMarks marks = MarkUsualCycles();
  LearnMainForms(options, marks);
  if (AbortFlag != 0) return;

  AveragedBeat beat = AverageStartComplex(marks);
  if (PacemakerFlag == 0) CheckStSegments(marks, beat, options.continued);
  if (AbortFlag != 0) return;
  // Has to precede the resampling: the ST segment is found in the curves through StPointOffset,
  // and both are at 250 Hz until then.
  StLevels st_levels = MeasureStartStLevels(beat);
  ResampleToRecorderRate(beat);
  if (!options.continued) SeedRepolarizationElements(beat);

  if (options.adjust_to_bands) AdjustToBands(st_levels);
  const int conduction = options.continued ? ConductionState : StartConductionCode;
  StoreStartResults(beat, st_levels, conduction > kNormalConduction);
  SetExpectedQt();
}

void Nac_hol(int run, int adjust_to_bands, int visible_stimuli_only) {
  if (SkipStartPass != 0) return;
  if (run != kNewRecording && run != kContinuedRecording) {
    ShowMessageStub("Не верен параметр вызова Nac_hol. F0>1");
    AbortFlag = 1;
    return;
  }
  if (run == kNewRecording) BeginNewRecording();

  AnalyzeRestEcg();
  if (AbortFlag != 0) return;
  ApplyConclusionRules();
  DeriveFromRestEcg({.continued = run == kContinuedRecording,
                     .adjust_to_bands = adjust_to_bands > 0,
                     .visible_stimuli_only = visible_stimuli_only == 1});
}

}  // namespace ecg
