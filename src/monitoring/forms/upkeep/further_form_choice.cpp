// Which further form a ventricular or aberrant beat goes to. Only a clean complex that is undoubtedly ectopic shapes a
// form or opens one; any other is just given the number of the form that is nearest.

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/forms/form_terms.h"
#include "monitoring/forms/form_upkeep.h"
#include "monitoring/forms/upkeep/further_form_update.h"
#include "recording/beat_tables.h"
#include "recording/lead_limits.h"
#include "recording/monitoring_result.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

using namespace qrs_forms;

/// Good leads that are noisy or have no end of T are good no longer, for later rules too.
void DemoteUnreliableLeads(QrsComplex& complex) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const bool is_quiet = complex.ComplexNoiseMaxMid[lead] < 80 && complex.ComplexNoiseMaxNear[lead] < 40 &&
                          complex.ComplexNoiseSumNear[lead] < 50;
    const bool is_reliable = is_quiet && IsPosition(complex.WavePoints[lead][kTEndPoint]);
    if (complex.LeadCodes[lead] >= kGoodLead && !is_reliable) complex.LeadCodes[lead] = kUnsteadyLead;
  }
}

/// With many forms open already, one more lead is asked for.
bool HasEnoughLeads(const QrsComplex& complex) {
  const bool is_in_window = IsPosition(complex.Onset - Dur75);
  const int leads = is_in_window ? CountLeadsWhere([&](int lead) { return complex.LeadCodes[lead] >= kGoodLead; }) : 0;
  return leads > LeadQuorumMajor || (leads == LeadQuorumMajor && MonitoringResult.FormsInUse < 5);
}

bool FitsMainFormWell(const QrsComplex& complex) {
  const bool matches_main_form = complex.MatchStatus == kCurrentFormMatch || complex.MatchStatus < kNoFormMatch;
  const FormMatchRecord& match = complex.BestMatch();
  return complex.BestForm < 1 && matches_main_form && match.Margin() > 0.8 * match.Difference;
}

/// Complexes of a fast run and those on a T wave are distorted. One that comes on time and resembles a main form may be
/// a fusion beat.
bool IsUntypical(const QrsComplex& complex) {
  const bool resembles_main_form =
      complex.MatchStatus == kFurtherOverMainMatch || complex.MatchStatus == kFurtherOverOtherMatch;
  return complex.EarlyPairFlag == 1 || complex.RR < TrackedQt - Dur50 ||
         (resembles_main_form && complex.RR > 0.85 * ReferenceRR);
}

/// The main form that the complex matches, or kNoConductionLink.
int MatchedMainForm(const QrsComplex& complex) {
  if (complex.MatchStatus == kCurrentFormMatch) return CurrentForm;
  return complex.MatchStatus == kOtherMainFormMatch ? int{AlternateForm} : kNoConductionLink;
}

void OpenFirstForm(int beat, int complex) {
  MonitoringResult.FormsInUse = 1;
  AddComplexToForm(beat, complex, 1);
  const int status = ComplexWindow[complex].MatchStatus;
  if (status == kCurrentFormMatch || status == kFurtherOverMainMatch) FormConductionLink[1] = CurrentForm;
  if (status < kNoFormMatch) FormConductionLink[1] = AlternateForm;
}

/// What a complex knows of the forms follows them after a merge. The merged form keeps the comparison with the first of
/// the pair.
void RenumberMatches(QrsComplex& complex, const FormRenumbering& new_numbers) {
  if (complex.BestForm > 0) complex.BestForm = new_numbers[complex.BestForm];
  if (complex.BestFurtherForm > 0) complex.BestFurtherForm = new_numbers[complex.BestFurtherForm];
  for (int form = 1; form <= kLastForm; ++form) {
    const bool has_moved = new_numbers[form] != 0 && new_numbers[form] != form && form != ClosestPairSecond;
    if (has_moved) complex.FormMatches[new_numbers[form]] = complex.FormMatches[form];
  }
  for (int form = MonitoringResult.FormsInUse + 1; form <= kLastForm; ++form) complex.FormMatches[form].ClearResult();
}

/// Merges two forms if they are nearer to each other than the complex is to its best one. Result: whether it did.
bool MakeRoomFor(const QrsComplex& complex, const ComparatorLeadCounts& distance) {
  const int own_score = -complex.FormMatches[complex.BestFurtherForm].Margin();
  FindClosestFormPair();
  const bool pair_is_nearer = ClosestPairScore <= own_score || distance.Weighted() > ClosestPairLeadScore + 1;
  if (ClosestPairFirst == 0 || !pair_is_nearer) return false;

  const FormRenumbering new_numbers = MergeForms(SecondPreviousBeat, FormMerge::kClosestPair);
  for (int place = kNewComplex; place <= kSecondPreviousComplex; ++place)
    RenumberMatches(ComplexWindow[place], new_numbers);
  return true;
}

void JoinOrOpenForm(int beat, int complex) {
  const QrsComplex& subject = ComplexWindow[complex];
  const ComparatorLeadCounts distance = FormDistanceFor(DistanceOf::kComplex, complex, subject.BestFurtherForm);

  bool needs_own_form = false;
  if (MonitoringResult.FormsInUse < kLastForm) {
    needs_own_form = subject.BestFurtherForm == 0 || distance.Total() >= LeadQuorumMajor ||
                     distance.LeadsDifferent + distance.LeadsMarkedlyDifferent >= RescanQuorum;
  } else {
    needs_own_form = MakeRoomFor(subject, distance);
    if (subject.BestFurtherForm == 0) return;
  }

  int form = subject.BestFurtherForm;
  const bool too_few_leads_agree =
      distance.LeadsSkipped >= RescanQuorum && distance.LeadsSkipped + distance.Total() >= LeadQuorumMajor;
  if (!needs_own_form && too_few_leads_agree) {
    BeatForm[beat] = form;
    return;
  }

  // Variants of one main form share a further form, however much they differ.
  const int main_form = MatchedMainForm(subject);
  const bool is_variant = main_form != kNoConductionLink;
  const bool has_form_of_variants = is_variant && form > 0 && FormConductionLink[form] == main_form;
  if (needs_own_form && !has_form_of_variants) form = ++MonitoringResult.FormsInUse;
  if (is_variant) FormConductionLink[form] = main_form;
  AddComplexToForm(beat, complex, form);
}

}  // namespace

void UpdateFormTemplates(int beat, int complex) {
  QrsComplex& subject = ComplexWindow[complex];
  DemoteUnreliableLeads(subject);
  if (!HasEnoughLeads(subject)) {
    if (subject.BestFurtherForm > 0) BeatForm[beat] = subject.BestFurtherForm;
    if (subject.BestFurtherForm <= 0 || LeadCount == 1) BeatClasses[beat] = kUncertainVentricularBeat;
    return;
  }

  if (FitsMainFormWell(subject)) BeatClasses[beat] = kUncertainVentricularBeat;
  AlternateForm = MainFormOtherThan(CurrentForm);
  const bool is_uncertain = HasClass(beat, kUncertainVentricularBeat);

  if (MonitoringResult.FormsInUse == 0) {
    if (!is_uncertain) OpenFirstForm(beat, complex);
  } else if (is_uncertain || IsUntypical(subject)) {
    BeatForm[beat] = subject.BestFurtherForm;
  } else {
    JoinOrOpenForm(beat, complex);
  }
}

}  // namespace ecg
