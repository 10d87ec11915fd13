// Three beats in a row that are on time and alike, but wider than the main form, show a changed conduction; narrower
// ones show its end.

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/conduction/conduction_code.h"
#include "monitoring/classification/conduction_change.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/forms/form_upkeep.h"
#include "recording/lead_limits.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

constexpr int kOldest = kSecondPreviousComplex;

/// A complex that is noisy, early, fast or unlike the one before it says nothing about the conduction.
bool IsFitToJudge(int complex) {
  const QrsComplex& beat = ComplexWindow[complex];
  const bool is_noisy = beat.ComplexNoiseTotalWide > ScaledLimit480;
  const bool is_known_ectopy = beat.MatchStatus == kFurtherFormMatch &&
                               FormTable[CurrentComplex().BestForm].ComplexCount > 5 && CurrentRR() < Dur650;
  const bool breaks_the_run = complex < kOldest && beat.SameAsPrevious != 1;
  const bool is_premature = beat.RR < 0.85 * ReferenceRR && beat.RR < ReferenceRR - Dur150 && beat.RR < Dur700;
  return !is_noisy && !is_known_ectopy && !breaks_the_run && !is_premature && beat.RR >= Dur450;
}

/// Tells whether a sizeable main peak of one description is clearly wider than in the other.
bool HasWiderPeak(const QrsDescriptor& wide, const QrsDescriptor& narrow, int lead) {
  const auto is_wider = [&](int peak, int other_peak) {
    return wide.SetA[lead][peak] > 0.5 * wide.SetA[lead][other_peak] &&
           wide.SetC[lead][peak] > narrow.SetC[lead][peak] + 2;
  };
  return is_wider(kTopElement, kBottomElement) || is_wider(kBottomElement, kTopElement);
}

/// Tells whether enough good, quiet leads have wider peaks than the form; narrower ones, once a change is known.
bool HasChangedPeaks(const QrsComplex& beat) {
  const FormRecord& form = FormTable[CurrentForm];
  int good_leads = 0;
  int changed_leads = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (beat.LeadCodes[lead] < kGoodLead || beat.ComplexNoiseSumMid[lead] >= 50) continue;
    ++good_leads;
    if (ConductionCode == kNormalConduction ? HasWiderPeak(beat, form, lead) : HasWiderPeak(form, beat, lead)) {
      ++changed_leads;
    }
  }
  const bool has_lost_leads = beat.DroppedLeadCount > LeadQuorumMin;
  if (good_leads < LeadQuorumMajor && !(has_lost_leads && good_leads > LeadQuorum)) return false;

  const int duration = beat.Measures[kQrsMeasure];
  const bool is_clearly_narrow = duration < QrsWidthOfForm(kChangedForm) - Dur30 && duration < Dur120;
  return changed_leads >= LeadQuorumMajor || (changed_leads > LeadQuorumMin && (has_lost_leads || is_clearly_narrow));
}

/// Numbers of complexes, against the present main form.
struct ChangeCounts {
  int wide = 0;
  int narrow = 0;
  int changed = 0;
};

ChangeCounts CountChanges(int first) {
  const int usual = QrsWidthOfForm(CurrentForm);
  ChangeCounts counts;
  for (int complex = first; complex <= kOldest; ++complex) {
    const int duration = ComplexWindow[complex].Measures[kQrsMeasure];
    if (ConductionCode == kNormalConduction) {
      if (duration > QrsWidthLimitSamples && duration >= usual) ++counts.wide;
    } else if (duration < usual - Dur15) {
      ++counts.narrow;
    }
    if (HasChangedPeaks(ComplexWindow[complex])) ++counts.changed;
  }
  return counts;
}

/// The beats are alike and no wider: the main form itself has drifted, and follows them.
void LearnDriftOfMainForm() {
  if (CurrentComplex().SameAsPrevious != 1 || PreviousComplex().SameAsPrevious != 1) return;
  if (ConductionChangeEstablished != 0) return;
  UpdateFormStatistics(CurrentForm, FormUpdate::kConductionChange);
  ++ConductionBeatCount;
  for (int beat = CurrentBeat - 2; beat <= CurrentBeat; ++beat) {
    if (HasClass(beat, kUncertainVentricularBeat)) BeatClasses[beat] = kNormalBeat;
  }
}

bool IsWholeRecordingPass() { return !IsMonitoring() && !PassesTakeParts(); }

/// What was taken for the normal conduction was the changed one: the recording has to be analysed again, beginning with
/// that. The monitoring can't go back, and would only lose its main form.
void AskForPassFromChangedForm() {
  FormRecord& main = FormTable[kMainForm];
  FormRecord& changed = FormTable[kChangedForm];
  changed.ComplexCount = main.ComplexCount;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    changed.LeadComplexCounts[lead] = main.LeadComplexCounts[lead];
    changed.FormLeadCodes[lead] = main.FormLeadCodes[lead];
    for (int element = kOnsetElement; element <= kNotchElement; ++element) {
      CopyFormPointStats(kMainForm, kChangedForm, lead, element);
    }
  }
  ClearForm(kMainForm);
  ConductionRepassRequest = 1;
  StartConductionCode = kWorseConduction;
}

/// Switches to the other main form, which the complexes renew unless it stands for another kind of conduction.
void SwitchTo(int code, int first) {
  for (int complex = first; complex <= kOldest; ++complex) ComplexWindow[complex].MatchStatus = kOtherMainFormMatch;
  SwitchConductionState(kOldest);
  if (CurrentForm == kChangedForm && code != ConductionCode) return;
  AverageComplexesIntoForm(first, kOldest, CurrentForm);

  if (ConductionChangeEstablished != 0) return;
  ConductionChangeEstablished = 1;
  if (IsWholeRecordingPass()) ConductionRepassRequest = 1;
}

bool AnyMatchesPresentForm(int first) {
  for (int complex = first; complex <= kOldest; ++complex) {
    if (ComplexWindow[complex].MatchStatus == kCurrentFormMatch) return true;
  }
  return false;
}

void LeaveNormalConduction(int code, int first) {
  if (ConductionChangeEstablished != 0 && code == kWorseConduction) {
    // Against two known forms a change of no particular kind is weak evidence, and gets no name.
    if (!AnyMatchesPresentForm(first)) SwitchTo(code, first);
    return;
  }
  const bool first_change_narrows = ConductionChangeEstablished == 0 && code == kNormalConduction;
  if (first_change_narrows && IsWholeRecordingPass() && ConductionRepassRequest == 0)
    return AskForPassFromChangedForm();
  ConductionCode = code;
  SwitchTo(code, first);
}

}  // namespace

void DetectConductionChange(int complex) {
  const bool in_tachycardia = HasClass(CurrentBeat, kVentricularBeat) && HasMark(CurrentBeat, kParoxysmMark);
  if (in_tachycardia) return;
  for (int place = complex; place <= kOldest; ++place) {
    if (!IsFitToJudge(place)) return;
  }

  const ChangeCounts counts = CountChanges(complex);
  const bool has_changed = counts.changed >= 3 && (CurrentForm != kMainForm || counts.wide >= 2);
  if (CurrentForm == kMainForm && ConductionCode == kNormalConduction) {
    // The pattern of a block or of pre-excitation needs no further proof.
    const int code = ChooseConductionCode(complex, kOldest);
    const bool has_pattern = code != kNormalConduction && code != kWorseConduction;
    if (has_pattern || has_changed) return LeaveNormalConduction(code, complex);
  }

  if (!has_changed) {
    LearnDriftOfMainForm();
  } else if (counts.narrow >= 3) {
    ConductionChangeEstablished = 1;
    SwitchTo(kNormalConduction, complex);
  }
}

}  // namespace ecg
