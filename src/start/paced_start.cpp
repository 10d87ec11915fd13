#include "start/paced_start.h"

#include <algorithm>
#include <cstdlib>

#include "monitoring/pacing/pacing_state.h"
#include "recording/record_signal.h"
#include "recording/working_files.h"
#include "start/stimulus_templates.h"

namespace ecg::start_pass {
namespace {

/// A stimulus that comes more samples than this behind the QRS onset can't have caused the complex.
constexpr int kLatestCapture = 5;

bool PacesVentricle(int state) { return state >= kVentricularPacing; }

int CountCyclesWith(int stimulus) {
  int count = 0;
  for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
    const auto shows_it = [=](int lead) { return HasStimulus(cycle, lead, stimulus); };
    if (std::ranges::any_of(ListedLeads(1, LeadCount), shows_it)) ++count;
  }
  return count;
}

/// A chamber counts as paced when it is in at least half of the cycles.
int StateOfStimuli(bool trust_wide_qrs) {
  const auto prevail = [](int cycles) { return 2 * cycles >= RecordCycleCount; };
  const int ventricular = CountCyclesWith(kVentricularStimulus);
  const int wide_without_stimulus = WaveOffsets[kQrsDuration] > 28 ? RecordCycleCount - ventricular : 0;
  const bool stimuli_are_hidden =
      trust_wide_qrs && HolHeader.HiddenPacingFlag == 1 && ventricular > 0 && prevail(wide_without_stimulus);

  int state = CandidateAtrialState;
  if (prevail(CountCyclesWith(kAtrialStimulus))) state = kAtrialPacing;
  if (prevail(ventricular) || (stimuli_are_hidden && !PacesVentricle(state))) {
    state = state != kNoPacing ? kDualPacing : kVentricularPacing;
  }
  return state;
}

/// The stimuli fall into complexes that have begun without them. A narrow QRS needs less of a head start to tell so.
bool VentricularStimuliComeTooLate() {
  const int delay = -PTemplates.PTemplatePosition[kVentricularStimulus];
  const bool narrow_qrs = static_cast<float>(WaveOffsets[kQrsDuration]) < kSamplesPerSecond * QrsWidthLimit;
  return delay > kLatestCapture || (delay > 2 && narrow_qrs);
}

int SumOfVentricularPeaks() {
  int sum = 0;
  for (int position = 1; position <= LeadCount; ++position) {
    sum += std::abs(PTemplates.PTemplatePeak[position][kVentricularStimulus]);
  }
  return sum;
}

bool IsPacedInVentricle(int cycle) {
  return std::ranges::any_of(ListedLeads(1, LeadCount), [cycle](int lead) {
    return HasStimulus(cycle, lead, kVentricularStimulus) &&
           CyclePacingOffsets[cycle][lead][kVentricularStimulus] > -kLatestCapture;
  });
}

/// Among paced beats the patient's own are the exception, and are known by their narrower QRS.
bool ShowsOwnForm(int cycle) {
  if (CurrentForm == kMainForm) return HasUsualQrs(cycle);
  return CycleType[kRestPass][cycle] != kExcludedCycle &&
         CycleQrsDuration[kRestPass][cycle] < 0.95 * WaveOffsets[kQrsDuration];
}

}  // namespace

void SetStartPacedState(bool trust_wide_qrs) {
  int state = StateOfStimuli(trust_wide_qrs);
  if (state > kNoPacing) BuildStimulusTemplates();
  if (PacesVentricle(state) && VentricularStimuliComeTooLate()) {
    state = state == kDualPacing ? kAtrialPacing : kNoPacing;
  }

  StartPacedState = state;
  AtrialState = state;
  CandidateAtrialState = state;
  CurrentForm = PacesVentricle(state) ? kChangedForm : kMainForm;
  if (PacesVentricle(state)) PTemplates.PTemplate2PeakSum = SumOfVentricularPeaks();
}

bool MarkPacedCycles(CycleMarks& marks) {
  bool has_paced = false;
  bool has_own = false;
  for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
    if (IsPacedInVentricle(cycle)) {
      marks[cycle] = kChangedFormCycle;
      has_paced = true;
    } else if (ShowsOwnForm(cycle)) {
      marks[cycle] = kMainFormCycle;
      has_own = true;
    } else {
      marks[cycle] = kUnusedCycle;
    }
  }
  return has_paced && has_own;
}

}  // namespace ecg::start_pass
