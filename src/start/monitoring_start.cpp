/*
 * Hands what was learnt from the ECG at rest over to the beat-by-beat analysis: P references, form
 * means, lead thresholds, pacing limits, ST levels and heart rate. A recording that is continued
 * keeps its counters, pass start and thresholds, and the beat window is reset only when the pass
 * starts at block 1. The steps read CurrentForm, StartConductionCode and the form table, so the
 * forms have to be seeded before.
 */
#include "start/monitoring_start.h"

#include "base/rounding.h"
#include "monitoring/beat_pass.h"
#include "monitoring/complex_window.h"
#include "monitoring/detection/lead_thresholds.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/measurement/st_tracking.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/pacing/pacing_state.h"
#include "monitoring/window/window_upkeep.h"
#include "record_analysis/cycle_tables.h"
#include "recording/answer_state.h"
#include "recording/ecg_result.h"
#include "recording/lead_list.h"
#include "recording/monitoring_events.h"
#include "recording/monitoring_result.h"
#include "recording/pacing_windows.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/rest_ecg.h"
#include "recording/signal_window.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

/// The search for stimuli looks closer around the QRS than it did in the ECG at rest.
void StartPacingAnalysis() {
  PacingIntervalMin = Dur125;
  PacingIntervalMax = Dur450;
  PacingLimit4 = Dur300;
  if (CurrentForm == kChangedForm && CandidateAtrialState > 1) {
    PacingStatistics.StateChangeCount[CandidateAtrialState] = 1;
  }
}

/// The passes over all beats start from what the ECG at rest shows.
void SetPassStart() {
  PassStartRhythm = PPolarity;  // upright P waves: sinus rhythm, inverted ones: atrial rhythm
  PassStartConduction = StartConductionCode;
  PassStartPacedState = StartPacedState;
}

/// The running means of the forms go on from their rounded ones.
void SetRunningMeans() {
  for (FormRecord& form : FormTable) {
    form.MeasureReal1 = form.Measures[kQrsMeasure];
    for (int lead = 1; lead <= LeadCount; ++lead) {
      // Only durations and widths get a real-valued mean here; the amplitudes in SetA are not
      // touched. All forms are copied, whether or not they have been learnt.
      for (int element = 0; element <= kNotchElement; ++element) {
        form.MeanRealB[lead][element] = form.SetB[lead][element];
        form.MeanRealC[lead][element] = form.SetC[lead][element];
      }
    }
  }
}

}  // namespace

void CopyStartTemplates() {
  for (PReference& type : PReferenceTable) {
    // A type without a positive PQ is skipped, but it still goes into the copy below.
    if (type.RefPQ <= 0) continue;
    for (int lead = 1; lead <= LeadCount; ++lead) {
      // Extreme and middle value both begin at the reference itself, so the range has no width at
      // first.
      type.RefPositiveExtreme[lead] = type.RefPositive[lead];
      type.RefPositiveMid[lead] = type.RefPositive[lead];
      type.RefNegativeExtreme[lead] = type.RefNegative[lead];
      type.RefNegativeMid[lead] = type.RefNegative[lead];
      if (type.RefLeadValid[lead] <= 0) continue;
      // Leads that are not valid got their extremes above but stay out of the sums. The sums are
      // added to, not set, so a second call without a reset would count the leads twice.
      type.RefPositiveSum += type.RefPositive[lead];
      type.RefNegativeSum += type.RefNegative[lead];
    }
  }
  // The copy is taken last, so that it holds the extremes and sums as well.
  PReferenceCopy = PReferenceTable;
}

void ResetPortionCounters() {
  if (PacemakerFlag != 0) StartPacingAnalysis();
  for (int lead = 1; lead <= LeadCount; ++lead) {
    // Only the row of the current form is filled, so CurrentForm must be final by now.
    ConductionElement11Mean[CurrentForm][lead] = FormTable[CurrentForm].SetA[lead][kUElement];
  }
  if (PassesTakeParts()) SetAlarmDefaults();
}

void InitBeatWindow() {
  ResetBeatWindow();
  if (PacemakerFlag != 0 && LeadCount == kStimulusLeads) ClearRestEcgTable();
}

void StartSession() {
  IoErrorMessage.clear();
  if (ContinueRecording == 0) {
    ResetPortionCounters();
    SetPassStart();
    for (int lead = 1; lead <= LeadCount; ++lead) SetLeadThresholds(lead);
  }
  const bool from_the_beginning = PassStartBlock == 1;
  if (from_the_beginning) InitBeatWindow();
  // This stops the start when InitBeatWindow() has failed, and also when an exit code was set
  // earlier; the running means are then left alone.
  if (ExitCode > 0) return;
  SetRunningMeans();
}

void ResetPortionResults() {
  PacingFileOpen = 0;
  StLevelMode = 1;
  ComplexWindow[1].Onset = 0;  // a position, not "none": the analysis waits for 2 s of signal behind it

  const bool normal_conduction = StartConductionCode == kNormalConduction;
  // SeedFormsFromRecord() may put StartConductionCode back to normal, so choosing the levels
  // before the seeding could take those of the wrong conduction.
  StartSt = normal_conduction ? MonitoringResult.StartStLevels : MonitoringResult.StartStLevelsChanged;
  PrevSt = StartSt;
  // StLevel holds ten times the starting level as a whole number: 0.14 becomes 1.4 and is stored
  // as 1. All kMaxLeads entries are set, not just the listed leads.
  for (int lead = 1; lead <= kMaxLeads; ++lead) StLevel[lead] = RoundHalfEven(10.0F * StartSt[lead]);
  HeartRate = RecordHeartRate;
  HeartRateReference = RecordHeartRate;

  for (int lead = 1; lead <= RecordedLeadCount; ++lead) {
    PreviousEcgResult.Parameters[lead] = EcgResult.Parameters[lead];
    PreviousEcgResult.LeadCodes[lead] = EcgResult.LeadCodes[lead];
  }
  PreviousEcgResult.RecordCodes = EcgResult.RecordCodes;
}

}  // namespace ecg
