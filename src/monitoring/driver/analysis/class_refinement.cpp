/*
 * Corrects the class of the beat under analysis once the classifier has spoken, working on the
 * shared per-beat tables and the complex window. The first step applies while a change of the
 * conduction is established and weighs ventricular and supraventricular beats against the two main
 * forms. The second takes what is then supraventricular, including beats the first step has just
 * made so, and asks whether the neighbouring intervals, the P wave or a pacemaker explain the
 * short interval. The result goes back into BeatClasses, and the learning stage follows.
 */
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/analysis/beat_analysis.h"
#include "monitoring/driver/interval_ratios.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg::driver {
namespace {

constexpr CodeSet kHardlyEarlyGrades{kOnTimeGrade, kEarlyGrade, kOverlongPauseGrade};
constexpr CodeSet kVentricularClasses{kVentricularBeat, kUncertainVentricularBeat};

void MarkAsSupraventricular() {
  BeatClasses[CurrentBeat] = kSupraventricularBeat;
  // A subtype left from the former class would not belong to the new one.
  BeatSubtype[CurrentBeat] = kNoSubtype;
}

// ---- In a patient with two conductions an odd form needn't be an extrasystole

void MarkByQrsWidth() {
  const bool as_wide_as_changed_form = CurrentComplex().Measures[kQrsMeasure] > 0.9 * QrsWidthOfForm(kChangedForm);
  if (CurrentForm == kChangedForm && as_wide_as_changed_form) {
    BeatClasses[CurrentBeat] = kNormalBeat;
  } else {
    MarkAsConductionBeat();
  }
}

/// The second of two like, wide beats, none of them clearly early.
bool RepeatsUnhurriedWideBeat() {
  const QrsComplex& previous = PreviousComplex();
  return HasClass(CurrentBeat, kVentricularClasses) && kHardlyEarlyGrades.Has(TimingGrade) &&
         HasClass(PreviousBeat, kWideClasses) && previous.EarlyPairFlag == 0 && CurrentComplex().SameAsPrevious == 1 &&
         kHardlyEarlyGrades.Has(previous.ComplexTimingGrade);
}

// Compares two stored forms, the beat's best further form and the changed one, so the answer
// doesn't rest on this single beat's measurements.
bool FormIsCloseToChangedForm() {
  const ComparatorLeadCounts leads = FormDistanceFor(DistanceOf::kForm, kChangedForm, CurrentComplex().BestFurtherForm);
  const int different = leads.LeadsDifferent + leads.LeadsMarkedlyDifferent;
  return leads.LeadsMarkedlyDifferent < LeadQuorum && different < LeadQuorumMajor &&
         different + leads.LeadsAlike + leads.LeadsSkipped <= LeadQuorumMajor;
}

// While the main form is present, the second beat confirms the first, so the class and mark of the
// previous beat are rewritten too. In the changed form only the current beat is touched.
void MarkPairAsConducted() {
  if (CurrentForm == kMainForm) {
    for (const int beat : {int{PreviousBeat}, int{CurrentBeat}}) {
      BeatClasses[beat] = kConductionBeat;
      EctopyMarks[beat] = ConductionCode;
    }
    return;
  }
  MarkAsConductionBeat();
  // Replaces the class and subtype only; the mark set just before stays.
  if (TimingGrade != kOnTimeGrade) MarkAsSupraventricular();
}

void ReclassifyByConduction() {
  if (ConductionChangeEstablished <= 0 || !HasClass(CurrentBeat, kVentricularClasses | kSupraventricularGroup)) return;

  const int status = CurrentComplex().MatchStatus;
  const bool like_other_form = status == kOtherMainFormMatch || status == kEitherMainFormMatch;
  // A match with the present form counts for ventricular classes alone: it contradicts them, but
  // says nothing against a supraventricular beat.
  const bool like_a_main_form =
      like_other_form || (status == kCurrentFormMatch && HasClass(CurrentBeat, kVentricularClasses));
  // With 80 after 85 and before 90 the beat is in rhythm (limits 76.5 and 77.4); before 95 it is
  // not, as the limit rises to 81.7.
  const bool in_rhythm =
      kHardlyEarlyGrades.Has(TimingGrade) && CurrentRR() > 0.9 * PreviousRR() && CurrentRR() > 0.86 * NextRR();

  if (like_a_main_form && in_rhythm) {
    MarkByQrsWidth();
  } else if (like_other_form && CurrentForm == kChangedForm) {
    // Early, and normally conducted.
    MarkAsSupraventricular();
  } else if (RepeatsUnhurriedWideBeat() && FormIsCloseToChangedForm()) {
    MarkPairAsConducted();
  }
}

// ---- Is a supraventricular beat early at all?

/// The patient's own beat may well come before the pacemaker's next one is due.
bool TakesOverFromPacemaker() {
  if (PacemakerFlag == 0 || PreviousBeat < 1 || BeatClasses[PreviousBeat] < kPacedBeat) return false;
  const bool usual_sinus_p = PWaveTypes[CurrentBeat] == kSinusP && BeatPRecurrence[CurrentBeat] == kLikeRecentP;
  // A familiar sinus P wave replaces both comparisons with the neighbouring intervals; the beat
  // then only has to be later than Dur550.
  return (CurrentRR() > 0.7 * PacedRR && CurrentRR() > 0.8 * NextRR()) || (CurrentRR() > Dur550 && usual_sinus_p);
}

/// Number of leads that hardly show the previous complex; a half for one in which it is merely low.
float WeakLeadsOfPreviousComplex() {
  const QrsComplex& previous = PreviousComplex();
  float score = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (previous.LeadCodes[lead] < kMissingLead) continue;
    const int swing = Swing(previous, lead);
    const int usual = Swing(PresentForm(), lead);
    // With a usual swing of 100, a swing of 65 scores nothing, 55 a half and 35 a whole lead.
    // Leads coded below kMissingLead are left out, and those from there up to kUsableLead count
    // whole whatever their swing.
    const bool low = swing < 70 && swing < 0.6 * usual;
    if (previous.LeadCodes[lead] < kUsableLead || (low && (swing < 40 || swing < 0.3 * usual))) {
      score += 1.0F;
    } else if (low) {
      score += 0.5F;
    }
  }
  return score;
}

/// The beat is early against an artefact, which may be no beat at all.
bool IsEarlyOnlyAgainstArtefact() {
  if (!HasClass(PreviousBeat, kArtefactBeat)) return false;
  const bool clearly_early = TimingGrade >= kWithinQtGrade && TimingGrade <= kLongNextRRGrade;
  return !clearly_early || WeakLeadsOfPreviousComplex() >= WeakLeadScoreLimit;
}

// The beat's interval is short because it starts at the extrasystole. With a reference of 100,
// intervals of 50 and 70 make 120, below 130, so both fit into about one normal interval. A next
// interval of 0 fails the lower limit.
bool FollowsInterpolatedBeat() {
  return HasClass(PreviousBeat, kVentricularGroup) && HasOtherClass(SecondPreviousBeat, kEctopicClasses) &&
         PreviousRR() + CurrentRR() < 1.3 * ReferenceRR && NextRR() > 0.8 * ReferenceRR && NextRR() < 1.3 * ReferenceRR;
}

bool FitsRegularSurroundings() {
  if (!HasOtherClass(PreviousBeat, kEctopicClasses) || !HasOtherClass(SecondPreviousBeat, kEctopicClasses) ||
      PreviousRR() <= 0) {
    return false;
  }
  const float to_next = SingleRatioOrNan(CurrentRR(), NextRR());
  const float to_previous = SingleRatioOrNan(CurrentRR(), PreviousRR());
  // Ratios of 0.96 and 0.92 pass in either order, 0.94 twice does not: one neighbour must agree
  // closely. There is no upper limit, and a NaN fails the test.
  return SingleRatioOrNan(CurrentRR(), MeanRR) > 0.9 &&
         ((to_previous > 0.95 && to_next > 0.9) || (to_previous > 0.9 && to_next > 0.95));
}

/// In a slow rhythm, a short interval without a pause behind it is also what the sinus node makes.
bool MayBeSinusArrhythmia() {
  if (SecondPreviousBeat < 1 || PreviousRR() <= 0) return false;
  const auto next_is_like = [&](int interval) {
    const float ratio = SingleRatioOrNan(NextRR(), interval);
    return ratio > 0.9 && ratio < 1.07;
  };
  const bool no_pause =
      next_is_like(ReferenceRR) || (next_is_like(PreviousRR()) && HasClass(SecondPreviousBeat, kNormalBeat));
  // The shorter the interval, the more evidence it needs: none above Dur1200, a familiar P wave
  // above Dur1000, no following pause above Dur850.
  return CurrentRR() > Dur1200 || (CurrentRR() > Dur1000 && BeatPRecurrence[CurrentBeat] == kLikeRecentP) ||
         (CurrentRR() > Dur850 && no_pause);
}

bool HasEctopicP() {
  const int p_type = PWaveTypes[CurrentBeat];
  // A missing P wave counts as ectopic as well. A non-sinus type counts only while the current
  // type is sinus.
  return p_type == kNoPWave || (p_type > kSinusP && CurrentPType == kSinusP) ||
         BeatPRecurrence[CurrentBeat] == kUnlikeRecentP;
}

/// The class of a supraventricular beat after an interval that isn't short in itself.
int ClassByIntervals(int beat_class) {
  // Open to the whole supraventricular group, so a beat already made a variant can still become
  // normal here; the tests below are for kSupraventricularBeat alone.
  if (FitsRegularSurroundings()) return kNormalBeat;
  if (beat_class != kSupraventricularBeat) return beat_class;
  if (MayBeSinusArrhythmia() && !HasEctopicP()) return kSupraventricularVariantBeat;

  const bool no_pause = SingleRatioOrNan(CurrentRR(), NextRR()) > 0.83;
  const bool hardly_early =
      SingleRatioOrNan(CurrentRR(), ReferenceRR) > 0.8 && RatioOrNan(CurrentRR(), PreviousRR()) > 0.87;
  if (no_pause && hardly_early) return kNormalBeat;

  // The rate may have quickened for good. Take 86 after 100, then 90 and 88, with a reference of
  // 100: 0.86 of the previous interval is too early for a normal beat, but the next intervals stay
  // short and 86 exceeds 85, so it becomes a variant, provided 88 lies above Dur550.
  const bool rate_stays_so =
      SecondNextRR() > 0.9 * NextRR() && SecondNextRR() > Dur550 && RatioOrNan(CurrentRR(), SecondNextRR()) > 0.87;
  return no_pause && rate_stays_so && CurrentRR() > 0.85 * ReferenceRR ? kSupraventricularVariantBeat : beat_class;
}

int RefinedSupraventricularClass(int beat_class) {
  if (TakesOverFromPacemaker()) return kNormalBeat;
  if (beat_class == kSupraventricularBeat) {
    if (FollowsInterpolatedBeat()) return kNormalBeat;
    if (IsEarlyOnlyAgainstArtefact()) beat_class = kSupraventricularVariantBeat;
  }
  // Without a next interval there is nothing to compare with, and up to Dur550 the beat is short
  // in itself; either way the class reached so far stands.
  return NextRR() > 0 && CurrentRR() > Dur550 ? ClassByIntervals(beat_class) : beat_class;
}

}  // namespace

Stage RefineClass() {
  ReclassifyByConduction();
  if (HasClass(CurrentBeat, kSupraventricularGroup)) {
    BeatClasses[CurrentBeat] = RefinedSupraventricularClass(BeatClasses[CurrentBeat]);
  }
  return Stage::kLearnFromBeat;
}

}  // namespace ecg::driver
