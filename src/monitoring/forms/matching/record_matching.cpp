// Comparisons without a complex of the window: of ParamRecord, and of forms with each other.

#include "monitoring/complex_window.h"
#include "monitoring/current_beat.h"
#include "monitoring/forms/comparison/comparator.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/forms/form_terms.h"
#include "recording/lead_limits.h"
#include "recording/monitoring_result.h"

namespace ecg {
namespace {

using namespace qrs_forms;

/// Only good leads count here, and what is usual for a form counts far more than its mean.
constexpr ComparatorOptions kAgainstFurtherForm{
    .code_limit = kUnsteadyLead, .with_grades = true, .statistics_weight = 8, .width_lenient = true};

/// A lead that doesn't show the complex takes part as a flat one.
void CompareParamRecord(int form, const ComparatorOptions& options) {
  // The codes are changed in a copy, so ParamRecord itself goes on telling which leads are
  // missing.
  CodesOfLeads codes = ParamRecord.LeadCodes;
  for (ShortInt& code : codes) {
    if (code == kMissingLead) code = kGoodLead;
  }
  // The verdict is dropped here: callers read the scores from RecordFormMatches[form].
  CompareDescriptorSets(AgainstForm(FormTable[form], ParamRecord.Descriptor, codes), options, RecordFormMatches[form]);
}

}  // namespace

// Leaves 0 in BestRecordForm when no form could be compared. Of two forms with the same margin the
// lower number stays, since a later one must be strictly better.
void MatchRecordToForms() {
  BestRecordForm = 0;
  for (int form = 1; form <= MonitoringResult.FormsInUse; ++form) {
    if (FormTable[form].ComplexCount == 0) continue;
    CompareParamRecord(form, kAgainstFurtherForm);

    const FormMatchRecord& match = RecordFormMatches[form];
    // Scores that are both 0 mean that nothing was compared. Such a form must not become the best
    // one, not even as the first, where the margin isn't asked.
    const bool was_compared = match.Similarity != 0 || match.Difference != 0;
    const bool is_best = BestRecordForm == 0 || match.Margin() > RecordFormMatches[BestRecordForm].Margin();
    if (was_compared && is_best) BestRecordForm = form;
  }
}

// Overwrites the form's entry in RecordFormMatches but doesn't choose BestRecordForm anew.
void CompareRecordWithForm(int form) {
  ComparatorOptions options = kAgainstFurtherForm;
  options.statistics_weight = 1;
  CompareParamRecord(form, options);
}

void CompareWithReferenceComplex() {
  // Cleared before the early return, so that no scores of a former comparison remain.
  // MatchComplexToRecentComplexes writes to the same record.
  PreviousComplexMatch.Similarity = 0;
  PreviousComplexMatch.Difference = 0;
  ReferenceMatchVerdict = 0;
  if (LacksManyLeads(ParamRecord.LeadCodes) || LacksManyLeads(ReferenceParamRecord.LeadCodes)) return;

  const ComparatorSides sides{ParamRecord.Descriptor, ParamRecord.LeadCodes, ReferenceParamRecord.Descriptor,
                              ReferenceParamRecord.LeadCodes};
  ReferenceMatchVerdict = CompareDescriptorSets(sides, {.width_lenient = true}, PreviousComplexMatch) ? 1 : 0;
}

// The result is kept with `form`, under the number of `other`. LineUpWaves looks for it with the
// target of a merge as `form` and the source as `other`.
void CompareFormDescriptors(int form, int other, bool with_positions) {
  ComparatorOptions options = kAgainstFurtherForm;
  options.with_durations = with_positions;
  CompareDescriptorSets(AgainstForm(FormTable[form], FormTable[other], FormTable[other].FormLeadCodes), options,
                        FormTable[form].MatchRecords[other]);
}

void MatchFormToSavedForms(int form, int reference, int main_form) {
  ComparatorOptions options = kAgainstFurtherForm;
  options.with_grades = false;
  // One row that matches is enough, and a link set earlier stays when none does.
  for (int row = HasTwoConductionStates() ? kChangedForm : kMainForm; row <= kMainForm; ++row) {
    const QrsDescriptor& halfway = SavedFormDescriptors[row][reference];
    if (EmptyLeads(halfway) > LeadQuorum) continue;

    FormMatchRecord match;
    const bool alike = CompareDescriptorSets(AgainstForm(FormTable[form], halfway, FormTable[main_form].FormLeadCodes),
                                             options, match);
    // Stricter than the verdict alone: with a similarity of 100, a difference of 49 links the form
    // and 50 doesn't.
    if (alike && 2 * match.Difference < match.Similarity) SavedFormLink[form] = reference;
  }
}

}  // namespace ecg
