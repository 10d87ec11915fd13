#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/beat_classification.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/pacing/paced_beats.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg::driver {
namespace {

/// No heart beats again after fewer samples.
constexpr int kShortestRR = 27;

/// With a pacemaker, a ventricular beat on time is a paced one whose stimulus wasn't seen, or the first of the
/// patient's own. Tells whether it has been relabelled.
bool RelabelByPacing() {
  if (PacemakerFlag == 0 || PacingFileOpen != 0 || !HasClass(CurrentBeat, kVentricularGroup)) return false;
  if (!CodeSet{kOnTimeGrade, kEarlyGrade, kOverlongPauseGrade}.Has(TimingGrade)) return false;

  const int status = CurrentComplex().MatchStatus;
  if (status == kOtherMainFormMatch || status == kEitherMainFormMatch) {
    MarkAsPaced(CurrentForm == kChangedForm || status == kEitherMainFormMatch ? kUnconfirmedPacedBeat : kPacedBeat);
    return true;
  }

  // It may be of the main form that isn't known yet.
  if (BothMainForms != 0 || TimingGrade != kOnTimeGrade) return false;
  if (CurrentForm == kChangedForm) {
    BeatClasses[CurrentBeat] = kNormalBeat;
    return true;
  }
  if (status != kNoFormMatch) return false;
  MarkAsPaced(kPacedBeat);
  return true;
}

bool MatchesWorseThan(int neighbour) { return ComplexScoreMargins[kCurrentComplex] < ComplexScoreMargins[neighbour]; }

/// A complex far from every form splits one interval of the rhythm.
bool IsForeignToRhythm() {
  const int joined = CurrentRR() + NextRR();
  const bool splits_interval = IsSqueezedIn() || joined < 1.1 * MeanRR || joined < 1.1 * ReferenceRR;
  const bool far_from_forms = ComplexScoreMargins[kCurrentComplex] < -ScaledLimit800 &&
                              MatchesWorseThan(kLatestComplex) && MatchesWorseThan(kPreviousComplex);
  // Otherwise it may be the previous complex that splits an interval.
  const bool previous_is_no_rival =
      PreviousRR() + CurrentRR() > 1.25F * ReferenceRR || HasClass(PreviousBeat, kArtefactBeat);
  return splits_interval && joined < 1.75F * MeanRR && far_from_forms && previous_is_no_rival;
}

bool IsLikeANeighbour() {
  const QrsComplex& complex = CurrentComplex();
  const QrsComplex& next = LatestComplex();
  return complex.SameAsPrevious != 0 || next.SameAsPrevious != 0 || complex.EarlyPairFlag != 0 ||
         next.EarlyPairFlag != 0;
}

int SummedSwing(const QrsDescriptor& descriptor) {
  return SumOverLeads([&](int lead) { return Swing(descriptor, lead); });
}

/// The better the rhythm does without the complex, the larger it may be and still be false.
bool IsTooSmallForItsIntervals() {
  const int joined = CurrentRR() + NextRR();
  const int swing = SummedSwing(CurrentComplex());
  const int form_swing = SummedSwing(PresentForm());
  const bool smaller = swing < 0.75F * form_swing;
  const bool all_leads_disturbed = LeadFeatureCounts[kDisturbedLeads] >= LeadCount;

  const bool within_one_interval = joined < 1.25F * ReferenceRR && joined < 1.25F * MeanRR && joined < Dur1000;
  if (within_one_interval && (smaller || all_leads_disturbed)) return true;

  const bool within_long_interval =
      joined < 1.5F * ReferenceRR || joined < 1.5F * PreviousRR() || joined < 1.5F * SecondNextRR();
  if (within_long_interval && swing < 0.4 * form_swing && swing < ScaledLimit400) return true;

  // Of two complexes that are too close to be both beats, this is the odd, low and wide one.
  const auto refractory = [](int interval) { return interval < Dur300 && interval < CurrentQt; };
  const bool worse_of_close_pair = (refractory(CurrentRR()) && MatchesWorseThan(kPreviousComplex)) ||
                                   (refractory(NextRR()) && MatchesWorseThan(kLatestComplex));
  const bool wide = CurrentComplex().Measures[kQrsMeasure] > PresentForm().Measures[kQrsMeasure] + Dur40;
  if (worse_of_close_pair && smaller && wide) return true;

  const bool tiny = swing < ScaledLimit120 && (swing < 0.1 * form_swing || all_leads_disturbed);
  return tiny && HasOtherClass(PreviousBeat, kArtefactBeat);
}

bool IsFalseDetection() {
  return CurrentComplex().MatchStatus == kNoFormMatch &&
         (IsForeignToRhythm() || (!IsLikeANeighbour() && IsTooSmallForItsIntervals()));
}

}  // namespace

Stage RetestArtefact() {
  // One of two like ventricular beats in quick succession is beyond doubt, and has nothing to teach the references.
  if (HasClass(CurrentBeat, kVentricularGroup) && CurrentComplex().EarlyPairFlag != 0) return Stage::kStoreLeadActivity;
  if (RelabelByPacing()) return Stage::kLearnFromBeat;

  if (CurrentRR() < kShortestRR) BeatClasses[CurrentBeat] = kArtefactBeat;
  return HasClass(CurrentBeat, kArtefactBeat) && IsFalseDetection() ? Stage::kWithdrawCurrentBeat : Stage::kRefineClass;
}

}  // namespace ecg::driver
