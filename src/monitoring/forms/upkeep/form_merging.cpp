// Making room among the further forms. They always have the numbers 1 to FormsInUse.

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/forms/form_upkeep.h"
#include "recording/beat_tables.h"
#include "recording/monitoring_result.h"

namespace ecg {
namespace {

void ConsiderPair(int first, int second) {
  CompareFormDescriptors(first, second, true);
  const FormMatchRecord& match = FormTable[first].MatchRecords[second];
  // Lower is nearer: a Difference of 30 with a Similarity of 50 scores 30 - 10 = 20.
  const int score = match.Difference - RoundHalfEven(0.2 * match.Similarity);
  const ComparatorLeadCounts leads = FormDistanceFor(DistanceOf::kForm, first, second);
  const int lead_score = leads.Weighted() + leads.LeadsSkipped;
  // A tie keeps the earlier pair. With the best pair at score 20 and lead score 3, one at 15 and 4
  // takes over, but one at 15 and 5 does not.
  if (score >= ClosestPairScore || lead_score > ClosestPairLeadScore + 1) return;

  ClosestPairFirst = first;
  ClosestPairSecond = second;
  ClosestPairScore = score;
  ClosestPairLeadScore = lead_score;
}

// Overwrites the target's lead but leaves its lead code to the caller, since a merge and a move
// set that differently.
void MoveLead(int source, int target, int lead) {
  MonitoringResult.FormWaveforms[target][lead] = MonitoringResult.FormWaveforms[source][lead];
  FormTable[target].LeadComplexCounts[lead] = FormTable[source].LeadComplexCounts[lead];
  for (int element = kOnsetElement; element <= kNotchElement; ++element)
    CopyFormPointStats(source, target, lead, element);
}

void MergeInto(int source, int target) {
  const FormRecord& from = FormTable[source];
  FormRecord& to = FormTable[target];
  for (int lead = 1; lead <= LeadCount; ++lead) {
    // With no complexes of its own in this lead, the target has nothing to blend and takes the
    // source's lead whole.
    if (to.LeadComplexCounts[lead] == 0) {
      MoveLead(source, target, lead);
    } else if (from.LeadComplexCounts[lead] > 0) {
      MergeFormStatistics(source, target, lead);
    }
    to.FormLeadCodes[lead] = std::max<int>(to.FormLeadCodes[lead], from.FormLeadCodes[lead]);
  }
  to.ComplexCount += from.ComplexCount;
  to.AberrantCount += from.AberrantCount;
  // Comes last because `from` refers to the record that is cleared here.
  ClearForm(source);
}

/// Its measures, links and comparisons stay behind; the next complex that joins it renews them.
void MoveForm(int source, int target) {
  const FormRecord& from = FormTable[source];
  FormRecord& to = FormTable[target];
  to.ComplexCount = from.ComplexCount;
  to.AberrantCount = from.AberrantCount;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    MoveLead(source, target, lead);
    to.FormLeadCodes[lead] = from.FormLeadCodes[lead];
  }
  ClearForm(source);
}

// Returns the new number of each old one, 0 for an empty form. If 1, 3 and 4 are in use, 3 becomes
// 2 and 4 becomes 3.
FormRenumbering CloseGaps() {
  FormRenumbering new_numbers{};
  int in_use = 0;
  for (int form = 1; form <= kLastForm; ++form) {
    if (FormTable[form].ComplexCount < 1) continue;
    new_numbers[form] = ++in_use;
    // Going upwards, the target is always a lower number that was empty or has already been moved
    // away, so no form in use is overwritten.
    if (in_use != form) MoveForm(form, in_use);
  }
  MonitoringResult.FormsInUse = in_use;
  return new_numbers;
}

/// A ventricular or aberrant beat that is left without a further form is no longer certain.
void RenumberBeats(int last_beat, const FormRenumbering& new_numbers) {
  constexpr CodeSet kMayHaveFurtherForm = kEctopicClasses | CodeSet{kArtefactBeat, kConductionBeat, kParasystolicBeat};
  for (int beat = 1; beat <= last_beat; ++beat) {
    if (!HasClass(beat, kMayHaveFurtherForm)) continue;
    const int form = BeatForm[beat];
    // Each beat is looked up once by its old number, so chained moves such as 4 to 3 and 3 to 2 do
    // not add up.
    if (form > 0 && new_numbers[form] != 0) {
      BeatForm[beat] = new_numbers[form];
    } else if (HasClass(beat, {kVentricularBeat, kAberrantBeat})) {
      BeatClasses[beat] = kUncertainVentricularBeat;
    }
  }
}

}  // namespace

// ClosestPairFirst stays 0 if no pair qualifies, so callers must test it before they merge. The
// first of a pair always has the lower number.
void FindClosestFormPair() {
  ClosestPairFirst = 0;
  ClosestPairSecond = 0;
  ClosestPairScore = 10'000;
  ClosestPairLeadScore = 100;
  for (int first = 1; first <= MonitoringResult.FormsInUse; ++first) {
    for (int second = first + 1; second <= MonitoringResult.FormsInUse; ++second) {
      if (FormTable[first].ComplexCount > 0 && FormTable[second].ComplexCount > 0) ConsiderPair(first, second);
    }
  }
}

// For kClosestPair, FindClosestFormPair must have found a pair beforehand. Callers need the result
// to renumber whatever else holds form numbers.
FormRenumbering MergeForms(int last_beat, FormMerge what) {
  if (what == FormMerge::kClosestPair) MergeInto(ClosestPairSecond, ClosestPairFirst);
  FormRenumbering new_numbers = CloseGaps();
  // The emptied second form got 0 from CloseGaps. Its beats must follow the first form, so this
  // has to precede RenumberBeats, which would otherwise turn its ventricular and aberrant beats
  // uncertain.
  if (what == FormMerge::kClosestPair) new_numbers[ClosestPairSecond] = new_numbers[ClosestPairFirst];
  RenumberBeats(last_beat, new_numbers);
  return new_numbers;
}

}  // namespace ecg
