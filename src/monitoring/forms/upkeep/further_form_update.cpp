#include "monitoring/forms/upkeep/further_form_update.h"

#include <algorithm>

#include "monitoring/beat_classes.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/forms/form_upkeep.h"
#include "monitoring/forms/upkeep/form_lead.h"
#include "monitoring/forms/upkeep/running_means.h"
#include "monitoring/forms/upkeep/t_wave_means.h"
#include "monitoring/window_samples.h"
#include "recording/beat_tables.h"
#include "recording/monitoring_result.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::qrs_forms {
namespace {

// ---- The signal

/// Samples from `start` up to the next complex, but enough of them for a wide QRS.
int WaveformLength(int complex, int start) {
  if (complex == kNewComplex) return FormWaveformLength;
  int length = ComplexWindow[complex - 1].Onset - start;
  if (length < Dur250) length = std::max<int>(length + Dur50, Dur250);
  return std::min<int>(length, FormWaveformLength);
}

/// A short waveform is filled up with its last sample, so that every sum has the same number of terms.
void AddWaveform(int complex, int form, int lead) {
  const WindowLead signal(lead);
  const int start = ComplexWindow[complex].Onset - Dur75;
  const int length = WaveformLength(complex, start);
  auto& sums = MonitoringResult.FormWaveforms[form][lead];
  for (int sample = 1; sample <= FormWaveformLength; ++sample)
    sums[sample] += signal[start + std::min(sample, length) - 1];
}

// ---- The description

void FollowDuration(SmallInt& mean, int value, int divisor) {
  if (mean == 0) {
    mean = value;
  } else if (value > 0) {
    FollowRounded(mean, value, divisor);
  }
}

void FollowElement(const FormLead& form, int element, const ElementValues& values, int divisor) {
  FollowRounded(form.A(element), values.a, divisor);
  FollowDuration(form.B(element), values.b, divisor);
  FollowDuration(form.C(element), values.c, divisor);
  form.AddToHistograms(element, values);
}

/// The means are those of all complexes up to the tenth; from then on they forget.
void FollowLead(const QrsComplex& complex, int form, int lead) {
  // The complexes that were counted so far may all have been too noisy for the description.
  const bool is_first = FormTable[form].FormLeadCodes[lead] == 0;
  const int divisor = is_first ? 1 : std::min<int>(FormTable[form].LeadComplexCounts[lead], 10);
  const int shift = complex.FormMatches[form].ComponentShift[lead];
  const FormLead form_lead(form, lead);

  for (int element = kOnsetElement; element <= kNotchElement; ++element) {
    if (IsQrsWave(element)) {
      if (!IsQrsWave(element + shift)) continue;
      FollowElement(form_lead, element, ValuesOf(complex, lead, element + shift), divisor);
      if (form_lead.A(element) < 4) form_lead.SetMeans(element, {});
    } else if (!IsTPhase(element)) {
      FollowElement(form_lead, element, ValuesOf(complex, lead, element), divisor);
    }
  }
  form_lead.RenewLeadCode();
  FollowFurtherFormTWave(form_lead, complex, divisor);
}

bool HasCleanSignal(const QrsComplex& complex, int lead) {
  return complex.LeadCodes[lead] >= kGoodLead && complex.ComplexNoiseSumMid[lead] < 80 &&
         complex.ComplexNoiseMaxMid[lead] < 30;
}

bool HasReliableWaves(const QrsComplex& complex, int lead) {
  return complex.ComplexNoiseMaxNear[lead] < 20 && complex.ComplexNoiseSumNear[lead] < 30 &&
         IsPosition(complex.WavePoints[lead][kTEndPoint]);
}

// ---- Links to other forms

/// The more beats a form has, the less one of them changes it.
bool LinksAreDue(int count) {
  return count <= 50 || (count <= 200 && count % 2 == 0) || (count <= 500 && count % 5 == 0) || count % 10 == 0;
}

/// Also renews the description halfway between the two. Result: the margin.
int CompareWithMainForm(int form, int main_form) {
  CompareFormDescriptors(form, main_form, true);
  CompareFormAmplitudes(main_form, form);
  return FormTable[form].MatchRecords[main_form].Margin();
}

void RenewLinks(int form) {
  int last_compared = CurrentForm;
  const int current_margin = CompareWithMainForm(form, CurrentForm);
  if (current_margin > 0) FormConductionLink[form] = CurrentForm;
  if (HasTwoConductionStates()) {
    AlternateForm = MainFormOtherThan(CurrentForm);
    last_compared = AlternateForm;
    if (CompareWithMainForm(form, AlternateForm) > std::max(current_margin, 0))
      FormConductionLink[form] = AlternateForm;
  }

  // A form that lies halfway between a main form and a well-known further one is that of their fusion beats.
  SavedFormLink[form] = 0;
  for (int other = 1; other <= MonitoringResult.FormsInUse; ++other) {
    if (other != form && FormTable[other].ComplexCount > 3) MatchFormToSavedForms(form, other, last_compared);
  }
}

}  // namespace

void AddComplexToForm(int beat, int complex, int form) {
  const QrsComplex& added = ComplexWindow[complex];
  FormRecord& record = FormTable[form];
  ++record.ComplexCount;
  BeatForm[beat] = form;
  if (HasClass(beat, kAberrantBeat)) ++record.AberrantCount;
  if (BeatRR[beat] < 0.75 * BeatRR[beat + 1]) ++FormPrematureCount[form];

  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!HasCleanSignal(added, lead)) continue;
    ++record.LeadComplexCounts[lead];
    AddWaveform(complex, form, lead);
    if (HasReliableWaves(added, lead)) FollowLead(added, form, lead);
  }
  for (const int measure : {kQrsMeasure, kQtMeasure}) {
    if (added.Measures[measure] > 0) FollowDuration(record.Measures[measure], added.Measures[measure], 5);
  }

  if (LinksAreDue(record.ComplexCount)) RenewLinks(form);
}

}  // namespace ecg::qrs_forms
