/*
 * Builds the QRS forms that the monitoring starts with, in one of two ways. A single form is put
 * together lead by lead from the measurements of the record and the downstrokes of its marked
 * cycles; where two forms are needed, CalcTemplateStats() learns them from their cycles.
 * CurrentForm tells the steps which form to fill and which cycles to use, so it is switched before
 * each of them. AbortFlag ends the work early.
 */
#include "start/form_seeding.h"

#include <algorithm>

#include "monitoring/forms/form_table.h"
#include "recording/monitoring_result.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"
#include "start/form_elements.h"
#include "start/template_statistics.h"

namespace ecg::start_pass {
namespace {

void SeedWavesFromRecord(int position, int t_polarity) {
  const auto& parameters = EcgResult.Parameters[LeadList[position]];
  const WaveSizes waves(parameters);
  FormRecord& form = FormTable[CurrentForm];
  form.SetA[position][kQElement] = waves.q;
  form.SetB[position][kQElement] = waves.q_duration;
  // Half of the Q duration serves as its width: a Q of 0.04 s has a width of 0.02 s.
  form.SetC[position][kQElement] = ToSamples(0.5F * parameters[EcgParameter::kQDuration]);
  form.SetA[position][kTopElement] = waves.r;
  form.SetC[position][kTopElement] = waves.r_width;
  form.SetA[position][kBottomElement] = waves.s;
  form.SetC[position][kBottomElement] = waves.s_width;
  SeedRAndS(position, waves);

  // This matters only where the polarity is 0, which is also what a lead without downstrokes
  // reports. Equal height and depth count as upright.
  const bool upright = parameters[EcgParameter::kPositiveT] >= parameters[EcgParameter::kNegativeT];
  const TPhases t_phases = PhasesOfT(waves, t_polarity, upright);
  form.SetA[position][kFirstTElement] = t_phases.first;
  form.SetA[position][kSecondTElement] = t_phases.second;
}

/// The lead's own, or else that of the record.
int QrsDurationOfLead(int position) {
  const float seconds = EcgResult.Parameters[LeadList[position]][EcgParameter::kQrs];
  return seconds > 0 ? ToSamples(seconds) : int{WaveOffsets[kQrsDuration]};
}

void SeedCurrentForm(const CycleMarks& marks) {
  FormRecord& form = FormTable[CurrentForm];
  form.Measures[kQrsMeasure] = WaveOffsets[kQrsDuration];
  form.Measures[kQtMeasure] = WaveOffsets[kTEnd];
  form.ComplexCount = 1;
  // The QT measure must be set before this call, and the loop below needs the resulting TrackedQt
  // for the end of T.
  TrackQtOfCurrentForm();

  MeanRR = ReferenceRR;
  if (PacemakerFlag != 0) PacedRR = CandidateAtrialState > kNoPacing ? int{ReferenceRR} : 0;

  int most_cycles = 1;
  for (int position = 1; position <= LeadCount; ++position) {
    const Downstrokes downstrokes = SeedSwing(position, marks, MarkOfCurrentForm());
    if (downstrokes.count > 0) {
      most_cycles = std::max(most_cycles, downstrokes.count);
      form.SetB[position][kQrsEndElement] = QrsDurationOfLead(position);
      if (form.SetB[position][kQrsEndElement] == 0) {
        // The remaining leads stay unseeded and ComplexCount stays 1, so callers have to look at
        // AbortFlag before they use the form.
        AbortFlag = 1;
        return;
      }
      form.SetB[position][kTEndElement] = TrackedQt;
    }
    SeedWavesFromRecord(position, downstrokes.t_polarity);
    SeedPWave(position);
    CountMeansInHistograms(position);
  }
  // The leads show the same cycles, so their counts are not added up: 3, 5 and 4 cycles give 5.
  form.ComplexCount = most_cycles;
}

/// Result: whether the form could be learnt. It is the current one then.
bool LearnFromCycles(int form, const CycleMarks& marks) {
  // The form is switched first, since the mark is taken from the current form. It stays switched
  // even when learning fails.
  CurrentForm = form;
  CalcTemplateStats(marks, MarkOfCurrentForm());
  return AbortFlag == 0;
}

bool MainFormPrevails(const CycleMarks& marks) {
  const auto count = [&marks](int mark) { return std::count(marks.begin(), marks.end(), mark); };
  return count(kMainFormCycle) >= count(kChangedFormCycle);
}

void StartWithMainForm() {
  CurrentForm = kMainForm;
  RenewAlternateForm();
}

/// A single beat of the changed form may be an extrasystole.
bool BothFormsAreKnown() { return FormTable[kChangedForm].ComplexCount > 1 && FormTable[kMainForm].ComplexCount > 0; }

}  // namespace

void SeedFormsFromRecord(const CycleMarks& marks) {
  if (HasTransientChange()) CurrentForm = kMainForm;
  SeedCurrentForm(marks);
  if (AbortFlag != 0 || !HasTransientChange()) return;

  if (!LearnFromCycles(kChangedForm, marks)) return;
  // Learning has left the changed form current, so only a majority or tie for the main form needs
  // a switch. The conduction code has to go with it, because the starting ST levels are chosen by
  // that code.
  if (MainFormPrevails(marks)) {
    StartWithMainForm();
    StartConductionCode = kNormalConduction;
  }
  if (BothFormsAreKnown()) ConductionChangeEstablished = 1;
}

void SeedOwnAndPacedForms(const CycleMarks& marks) {
  if (!LearnFromCycles(kMainForm, marks) || !LearnFromCycles(kChangedForm, marks)) return;
  if (MainFormPrevails(marks)) StartWithMainForm();
  if (BothFormsAreKnown()) BothMainForms = 1;
  // This comes last because the choice above may have changed CurrentForm.
  TrackQtOfCurrentForm();
}

void TrackQtOfCurrentForm() {
  TrackedQt = FormTable[CurrentForm].Measures[kQtMeasure];
  // Samples become seconds: 100 samples at 250 per second are 0.4 s. The cast keeps the fraction.
  MonitoringResult.RestQt = static_cast<double>(TrackedQt) / Dur1000;
}

}  // namespace ecg::start_pass
