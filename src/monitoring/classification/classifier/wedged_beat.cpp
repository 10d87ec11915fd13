// A complex between two beats that are about one cycle apart is an artefact, an interpolated ventricular extrasystole,
// or a beat of a fast run. It is never normal.

#include <algorithm>

#include "monitoring/classification/classifier/class_rules.h"

namespace ecg::classifier {
namespace {

// ---- Artefacts

/// Close to another beat one of the two T waves is cut off, so that a single lead looks disturbed. That proves nothing.
int DisturbedLookingLeads(const BeatEvidence& beat) {
  // A wedged beat has two intervals, and the shorter one decides, so a close neighbour on either
  // side is enough to discount the finding.
  const bool close_to_another = std::min(CurrentRR(), NextRR()) < Dur600;
  return LeadCount == 1 && close_to_another ? 0 : beat.disturbed_looking_leads;
}

// Three things must coincide: a disturbance, a form that proves nothing, and leads that fail. A
// match with a further form keeps the beat from being dismissed here, however strong the
// disturbance is.
bool IsDisturbedWithoutForm(const BeatEvidence& beat) {
  const bool disturbed = beat.disturbance >= WeakLeadScoreLimit || beat.disturbed_leads >= WeakLeadScoreLimit ||
                         (LeadCount == 1 && beat.disturbance > 0);
  const bool of_main_form = HasMatch(kCurrentFormMatch) || HasMatch(kOtherMainFormMatch);
  // A match with a main form counts as proof only up to five sixths of the leads' worth of
  // disturbance. Beyond that it is treated like no match at all.
  const bool form_proves_nothing = HasMatch(kNoFormMatch) || (of_main_form && beat.disturbance > FiveSixthsOfLeads());
  const bool leads_fail = beat.UnusableLeads() + beat.dropped_leads > LeadQuorumMin ||
                          beat.disturbed_leads + DisturbedLookingLeads(beat) + beat.dropped_leads >= LeadFactor10;
  return disturbed && form_proves_nothing && leads_fail;
}

// This is a plain sum, so a lead that falls into several of these groups weighs more than once.
// The result is a score to hold against a limit, not a number of distinct leads.
int LeadsAgainstBeat(const BeatEvidence& beat) {
  return beat.UnusableLeads() + DisturbedLookingLeads(beat) + beat.spike_leads + beat.dropped_leads;
}

bool IsFormlessInNoise(const BeatEvidence& beat) {
  const bool of_no_main_form = HasMatch(kNoFormMatch) || (LeansToOtherMainForm() && beat.other_form_margin < 0);
  // A margin of zero or more towards a further form spares the beat, even in strong noise, and
  // leaves it to the rules of form.
  return of_no_main_form && EctopicFormMargin < 0 &&
         (LeadsAgainstBeat(beat) >= LeadCount || NoiseMid() > ScaledLimit320);
}

// ---- Ventricular beats

bool IsChangedInterpolatedBeat(const BeatEvidence& beat) {
  if (!HasGrade(kInterpolatedGrade) || beat.changed_leads < ClassQuorum || beat.change <= LeadFactor10) return false;
  const bool quiet = NoiseMid() < ScaledLimit100 && beat.disturbed_looking_leads < WeakLeadScoreLimit;
  // A tie between changed and similar leads, say 2 against 2, counts as a change only in a quiet
  // signal. With 3 against 2 the noise no longer matters.
  const bool leads_decide = beat.changed_leads > beat.similar_leads || beat.clean_changed_leads >= ClassQuorum ||
                            (beat.changed_leads == beat.similar_leads && quiet);
  const bool form_recurs = MatchesFurtherForm() || CurrentComplex().EarlyPairFlag == 1 ||
                           (RepeatsVentricularBeat() && beat.change > ClassLimit16);
  return leads_decide || form_recurs;
}

// Expects that IsChangedInterpolatedBeat has held, so enough leads have changed. Doubt then lowers
// the class in steps, but a beat that matches a further form never drops below an uncertain
// ventricular one.
int ClassOfChangedInterpolatedBeat(const BeatEvidence& beat) {
  const bool mostly_disturbed = beat.disturbance >= WeakLeadScoreLimit;
  if (HasMatch(kFurtherFormMatch)) return mostly_disturbed ? kUncertainVentricularBeat : kVentricularBeat;

  // With 1 clean changed lead, a disturbance of 3 exceeds 2 * 1 and makes the beat doubtful; with
  // 2 clean leads the same disturbance doesn't by this test.
  const bool doubtful = mostly_disturbed || beat.disturbance > 2 * beat.clean_changed_leads ||
                        (HasMatch(kCurrentFormMatch) && beat.clean_changed_leads <= ClassQuorumMin);
  if (!doubtful) return kVentricularBeat;
  // For example, with 3 leads, of which 1 is changed, none similar, 2 suspect and 1 dropped, 2 > 1
  // and 2 + 1 >= 3 hold, so the beat is an artefact.
  const bool no_lead_holds = beat.SuspectLeads() > beat.changed_leads + beat.similar_leads &&
                             beat.SuspectLeads() + beat.dropped_leads >= LeadCount;
  return no_lead_holds ? kArtefactBeat : kUncertainVentricularBeat;
}

/// Within a QT only a plain change in sound leads makes a ventricular beat.
ClassChoice ClassOfChangedBeatWithinQt(const BeatEvidence& beat) {
  const bool plainly_changed = (beat.changed_leads >= WeakLeadScoreLimit && beat.change > ClassLimit36) ||
                               beat.clean_changed_leads > ClassQuorum;
  const bool readable = beat.disturbance <= WeakLeadScoreLimit && beat.disturbance < LeadFactor10;
  // An empty choice makes no statement about the beat; ClassByForm then goes on to the likeness.
  if (!HasGrade(kWithinQtGrade) || !plainly_changed || !readable) return std::nullopt;
  const bool sure = beat.disturbance < WeakLeadScoreLimit && beat.disturbed_leads < ClassQuorum;
  return sure ? kVentricularBeat : kUncertainVentricularBeat;
}

// ---- Supraventricular beats

/// A beat from the atria resets the sinus node. So it can't be alone in an undisturbed rhythm, unless its form leaves
/// no other choice.
bool MayComeFromAtria(const BeatEvidence& beat) {
  const bool plainly_of_main_form = HasMatch(kCurrentFormMatch) && beat.similar_leads >= WeakLeadScoreLimit;
  // With a ReferenceRR of 1000, a SecondNextRR of 900 shows that the rhythm went on undisturbed,
  // while 600 suggests a run, in which an atrial beat is possible.
  const bool alone = HasOtherClass(PreviousBeat, kEctopicClasses) && IsBetween(SecondNextRR(), 0.7, 1.1, ReferenceRR);
  return plainly_of_main_form || !alone;
}

bool HasSupraventricularForm(const BeatEvidence& beat) {
  // The previous beat is judged by its class, the complex at kLatestComplex by its match with the
  // current form.
  const bool like_conducted_neighbour =
      (IsLikePrevious() && HasClass(PreviousBeat, kConductedClasses | kPseudofusionBeat)) ||
      (IsLikePrevious(kLatestComplex) && HasMatch(kCurrentFormMatch, kLatestComplex));
  const bool leads_are_similar = beat.similar_leads >= WeakLeadScoreLimit && !HasMatch(kFurtherFormMatch);
  return like_conducted_neighbour || leads_are_similar || !FurtherFormPrevailsOver(kMainForm, CurrentFormMargin);
}

ClassChoice ClassByLikeness(const BeatEvidence& beat) {
  if (CurrentForm == kChangedForm && MayBeOtherMainForm() && MayComeFromAtria(beat)) return kSupraventricularBeat;
  // The beat inherits the exact class of its neighbour, doubt included, so a run stays uniform.
  // This needs the previous beat to have its class already.
  if (HasClass(PreviousBeat, kEctopicClasses) && IsLikePrevious()) return int{BeatClasses[PreviousBeat]};

  const bool little_changed =
      beat.disturbed_leads + beat.wider_leads < WeakLeadScoreLimit && beat.similar_leads >= ClassQuorum;
  if (!little_changed || CurrentRR() >= Dur1250 || !MayComeFromAtria(beat)) return std::nullopt;
  if (HasMatch(kCurrentFormMatch)) return kSupraventricularBeat;
  if (HasSupraventricularForm(beat)) return kSupraventricularVariantBeat;
  return std::nullopt;
}

// The first rule with an answer wins. The order matters: a plain change of form has to be weighed
// before likeness may make the beat supraventricular.
ClassChoice ClassByForm(const BeatEvidence& beat) {
  if (IsChangedInterpolatedBeat(beat)) return ClassOfChangedInterpolatedBeat(beat);
  if (const ClassChoice choice = ClassOfChangedBeatWithinQt(beat)) return choice;
  return ClassByLikeness(beat);
}

// ---- Beats that no rule has claimed

int ClassOfUnclaimedWedgedBeat(const BeatEvidence& beat) {
  const bool distinct_change = beat.change > ClassLimit16;
  const bool leads_have_changed = beat.changed_leads >= ClassQuorum &&
                                  (beat.changed_leads >= beat.similar_leads || beat.clean_changed_leads >= ClassQuorum);
  if (leads_have_changed) {
    // Without a further form, a distinct change and few disturbed leads together, the beat stays
    // uncertain.
    const bool sure = HasMatch(kFurtherFormMatch) && distinct_change && beat.disturbed_leads < ClassQuorum;
    return sure ? kVentricularBeat : kUncertainVentricularBeat;
  }
  // In a fast run every T wave is cut off, so all leads look disturbed. But artefacts seldom repeat one another.
  const bool repeats = IsLikePrevious() && IsLikePrevious(kLatestComplex);
  const bool formless = HasMatch(kNoFormMatch) && EctopicFormMargin < 0;
  if (formless && !repeats && LeadsAgainstBeat(beat) > LeadQuorum) return kArtefactBeat;

  const bool second_of_pair = CurrentFormMargin < EctopicFormMargin && HasClass(PreviousBeat, kVentricularGroup);
  const bool looks_ventricular =
      distinct_change || (MatchesFurtherForm() && (second_of_pair || QrsExcessOver(kMainForm) > Dur20));
  // Looks at the intervals beyond the two neighbours, since those next to a wedged beat are short
  // anyway. With a ReferenceRR of 1000, 600 on either side is below 650 and indicates a run.
  const bool in_fast_run = PreviousRR() < 0.65 * ReferenceRR || SecondNextRR() < 0.65 * ReferenceRR;
  return !looks_ventricular && in_fast_run && MayComeFromAtria(beat) ? kSupraventricularVariantBeat
                                                                     : kUncertainVentricularBeat;
}

// Ends the classification, unlike the artefact classes that the rules of form return, which stay
// open to revision.
ClassState DismissAsArtefact() {
  SetClass(kArtefactBeat);
  return ClassState::kFinal;
}

}  // namespace

ClassState ClassifyWedgedBeat(const BeatEvidence& beat) {
  if (IsBeatOfSwingTrain(beat)) {
    SetClass(kVentricularBeat);
    return ClassState::kOpenToRevision;
  }
  // Comes after the test for a swing train, whose beats would otherwise risk dismissal for their
  // disturbance, and before the rules of form, which noise could mislead.
  if (IsDisturbedWithoutForm(beat) || IsFormlessInNoise(beat)) return DismissAsArtefact();

  SetClass(ClassByForm(beat));
  // Still normal means that no rule of form has made a choice. As a wedged beat is never normal,
  // it has to get another class here.
  if (IsClass(kNormalBeat)) {
    // A disturbance from WeakLeadScoreLimit up to LeadFactor10 dismisses only a beat without a
    // form; from LeadFactor10 on, the form no longer helps.
    const bool disturbed =
        beat.disturbance >= WeakLeadScoreLimit && (beat.disturbance >= LeadFactor10 || HasMatch(kNoFormMatch));
    if (disturbed) return DismissAsArtefact();
    SetClass(ClassOfUnclaimedWedgedBeat(beat));
  }
  return ClassState::kOpenToRevision;
}

}  // namespace ecg::classifier
