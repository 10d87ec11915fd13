// The further forms after their beats have been revised.

#include "monitoring/beat_pass.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/forms/form_upkeep.h"
#include "record_passes/beats/beat_passes.h"
#include "record_passes/beats/beat_terms.h"
#include "recording/lead_limits.h"
#include "recording/monitoring_result.h"

namespace ecg {
namespace {

/// Sets a count of each further form in use to the number of its beats of these classes.
void Recount(Integer FormRecord::*count, CodeSet classes) {
  // Zeroing comes first, so a form that has lost its last beat ends at 0, which is what
  // DropUnusedForms looks for.
  for (int form = 1; form <= MonitoringResult.FormsInUse; ++form) FormTable[form].*count = 0;
  for (int beat = 1; beat <= BeatCount; ++beat) {
    const int form = BeatForm[beat];
    // The range test precedes the table access: beats of form 0 or -1 add to no count here, and
    // those forms keep the counts they had.
    if (HasClass(beat, classes) && form >= 1 && form <= MonitoringResult.FormsInUse) ++(FormTable[form].*count);
  }
}

void DropUnusedForms() {
  bool dropped = false;
  for (int form = 1; form <= MonitoringResult.FormsInUse; ++form) {
    if (FormTable[form].ComplexCount != 0) continue;
    ClearForm(form);
    dropped = true;
  }
  // Closing the gaps waits until the loop is over, because shifting forms while it counts up could
  // make it pass one over.
  if (dropped) MergeForms(BeatCount, FormMerge::kOnlyCloseGaps);
}

/// Many forms are rather one focus seen through noise than many foci: above five it takes more to keep two apart.
bool ClosestPairIsAlike() {
  if (ClosestPairFirst == 0 || ClosestPairSecond == 0) return false;
  // The score is a distance, so a small one settles the matter without the comparison by leads.
  if (ClosestPairScore <= PatternLimit165) return true;

  const ComparatorLeadCounts leads = FormDistanceFor(DistanceOf::kForm, ClosestPairFirst, ClosestPairSecond);
  const int different = leads.LeadsDifferent + leads.LeadsMarkedlyDifferent;
  // Marked differences are tested before the number of forms, so even with more than five forms
  // such a pair stays apart.
  if (leads.LeadsMarkedlyDifferent >= LeadQuorumMajor) return false;
  if (different >= LeadQuorumMajor && ClosestPairScore > 2 * PatternLimit230) return false;
  if (MonitoringResult.FormsInUse > 5) return true;
  return different < LeadQuorum && leads.LeadsSkipped + leads.Total() < LeadQuorumMajor;
}

}  // namespace

void MergeSimilarForms() {
  Recount(&FormRecord::ComplexCount, kVentricularGroup);
  Recount(&FormRecord::AberrantCount, kAberrantBeat);
  DropUnusedForms();

  while (MonitoringResult.FormsInUse >= 2) {
    FindClosestFormPair();
    if (!ClosestPairIsAlike()) {
      Recount(&FormRecord::AberrantCount, kAberrantBeat);
      return;
    }
    MergeForms(BeatCount, FormMerge::kClosestPair);
  }
}

// Shares between the two limits change nothing: of 20 beats, 3 aberrant ones are few (3 < 4), 11
// are most (22 > 20), and 4 to 10 leave the classes alone. The counts stay fixed while beats are
// relabelled, so the order of the beats doesn't matter.
void RelabelAberrantByForm() {
  for (int beat = PassStartBeat; beat < BeatCount; ++beat) {
    if (BeatForm[beat] <= kMainForm) continue;
    const FormRecord& form = FormTable[BeatForm[beat]];
    const bool rarely_aberrant = form.AberrantCount < 0.2 * form.ComplexCount;
    const bool mostly_aberrant = 2 * form.AberrantCount > form.ComplexCount;
    if (rarely_aberrant && HasClass(beat, kAberrantBeat)) {
      BeatClasses[beat] = kVentricularBeat;
      BeatSubtype[beat] = kNoSubtype;
    } else if (mostly_aberrant && HasClass(beat, {kVentricularBeat, kUncertainVentricularBeat, kConductionBeat})) {
      BeatClasses[beat] = kAberrantBeat;
    }
  }
}

}  // namespace ecg
