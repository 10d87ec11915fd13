// An early beat with a pause behind it is an extrasystole, for an artefact doesn't disturb the rhythm. Its form tells
// where it has come from.

#include "monitoring/classification/classifier/class_rules.h"

namespace ecg::classifier {
namespace {

/// The pause is the shorter of the two kinds, or the beat less early: the timing is less sure.
bool HasWeakTiming() { return HasGrade(kCompensatedGrade); }

bool IsNoisy() { return NoiseMid() > ScaledLimit480 || NoiseWide() > ScaledLimit640; }

/// Leads in which the QRS has widened, or may have.
int PossiblyWiderLeads(const BeatEvidence& beat) { return beat.disturbed_leads + beat.wider_leads; }

// ---- The form has changed

bool BeatWithPauseHasChangedForm(const BeatEvidence& beat) {
  // The summed change has to exceed LeadFactor10 in any case. Then one of three signs is enough: a
  // third of the leads changed and no fewer than the similar ones (a tie counts as changed), two
  // thirds changed whatever the others show, or a few cleanly changed ones while the present main
  // form doesn't match.
  const bool rather_changed = beat.changed_leads >= ClassQuorum && beat.changed_leads >= beat.similar_leads;
  const bool cleanly_changed = beat.clean_changed_leads > ClassQuorumMin && !HasMatch(kCurrentFormMatch);
  return beat.change > LeadFactor10 && (rather_changed || beat.changed_leads >= WeakLeadScoreLimit || cleanly_changed);
}

bool IsConvincingChange(const BeatEvidence& beat) {
  // Similar, unusable and disturbed looking leads together count against the change. From two
  // thirds of the leads on they outweigh it, however large the sum is.
  return beat.similar_leads + beat.SuspectLeads() < LeadQuorumMajor &&
         (beat.change > ClassLimit16 || beat.clean_changed_leads > ClassQuorumMin);
}

/// An early beat from the atria finds the ventricles not quite recovered, and is a little deformed by that.
bool IsSlightAberration(const BeatEvidence& beat, float wider_limit) {
  if (beat.clean_changed_leads > ClassQuorumMin) return false;
  // `wider_limit` bounds the disturbed and widened leads together. ClassOfConvincingChange passes
  // the strict ClassQuorum, ClassOfDoubtfulChangeNearMainForm the looser WeakLeadScoreLimit.
  const bool few_leads_changed =
      beat.changed_leads <= ClassQuorum && beat.change < ClassLimit16 && PossiblyWiderLeads(beat) < wider_limit;
  // A QRS shorter than that of the present form speaks against a ventricular origin, so a change
  // below ClassLimit36 is then still tolerated.
  const bool moderate = beat.change < ClassLimit24 || (beat.change < ClassLimit36 && QrsExcessOver(CurrentForm) < 0);
  return few_leads_changed || (HasMatch(kCurrentFormMatch) && PossiblyWiderLeads(beat) < LeadFactor10 && moderate);
}

int ClassOfConvincingChange(const BeatEvidence& beat) {
  if (!MatchesCurrentFormOrNone()) {
    // Any of these makes an extrasystole doubtful. After an interval of 100, one of 91 is hardly
    // early, as the limit is 90. If the other main form may match, the beat then shows a change of
    // conduction.
    const bool hardly_ectopic = HasWeakTiming() || CurrentRR() > 0.9 * PreviousRR() || NextRR() < ReferenceRR + Dur100;
    if (MayBeOtherMainForm() && hardly_ectopic) return kConductionBeat;
    return NoiseMid() > ScaledLimit800 ? kUncertainVentricularBeat : kVentricularBeat;
  }
  if (NoiseMid() > ScaledLimit480 && beat.disturbance >= WeakLeadScoreLimit) return kArtefactBeat;
  if (IsSlightAberration(beat, ClassQuorum)) return kSupraventricularBeat;
  if (HasMatch(kNoFormMatch)) return IsNoisy() ? kUncertainVentricularBeat : kVentricularBeat;

  // The main form still matches.
  const bool sure = beat.change >= ClassLimit36 && NoiseMid() <= ScaledLimit160 && NoiseWide() <= ScaledLimit480;
  return sure ? kVentricularBeat : kUncertainVentricularBeat;
}

int ClassOfDoubtfulChangeNearMainForm(const BeatEvidence& beat) {
  const bool nearer_to_further_form = HasMatch(kFurtherOverMainMatch) || EctopicFormMargin > CurrentFormMargin;
  if (nearer_to_further_form && beat.changed_leads >= ClassQuorum) return kUncertainVentricularBeat;

  const bool poor_signal =
      NoiseMid() > ScaledLimit480 || beat.disturbance + beat.quiet_good_leads >= WeakLeadScoreLimit;
  // A poor signal matters only when the timing is weak too, while very high noise in the wide
  // range is enough alone.
  if ((HasWeakTiming() && poor_signal) || NoiseWide() > ScaledLimit640) {
    const bool similar = beat.similar_leads >= ClassQuorum || HasMatch(kCurrentFormMatch);
    return similar ? kSupraventricularVariantBeat : kUncertainVentricularBeat;
  }
  return IsSlightAberration(beat, WeakLeadScoreLimit) ? kSupraventricularBeat : kUncertainVentricularBeat;
}

int ClassOfDoubtfulChange(const BeatEvidence& beat) {
  if (HasMatch(kCurrentFormMatch) || HasMatch(kFurtherOverMainMatch)) return ClassOfDoubtfulChangeNearMainForm(beat);
  // With weak timing the beat can't become surely ventricular, however clean the signal is.
  if (HasWeakTiming()) return MayBeOtherMainForm() ? kConductionBeat : kUncertainVentricularBeat;
  if (NoiseMid() > ScaledLimit480) return kUncertainVentricularBeat;
  if (!HasMatch(kNoFormMatch)) return kVentricularBeat;

  // A form that hasn't been seen before has to stand out of the noise.
  const bool above_noise =
      NoiseMid() < ScaledLimit160 || (NoiseMid() < ScaledLimit320 && 10 * beat.change > NoiseMid());
  const bool leads_agree = beat.similar_leads + beat.UnusableLeads() <= LeadQuorum && beat.change > ClassLimit16;
  // From ScaledLimit160 up to ScaledLimit320 the change has to outweigh the noise: a change of 25
  // gives 250, so NoiseMid must be below 250. Above that range a new form stays uncertain.
  return above_noise && leads_agree ? kVentricularBeat : kUncertainVentricularBeat;
}

// ---- The form has changed little

bool IsOfFrequentFurtherForm() {
  // The further form has to lead the present main form by more than MatchLimit29, so two equally
  // good matches don't count. Six complexes are the least for a frequent form.
  return HasMatch(kFurtherFormMatch) && EctopicFormMargin > MatchLimit29 &&
         EctopicFormMargin > CurrentFormMargin + MatchLimit29 && BestFurtherFormCount() > 5;
}

bool IsHardToRead(const BeatEvidence& beat) {
  const bool mostly_disturbed = beat.disturbance > WeakLeadScoreLimit ||
                                (beat.disturbance == WeakLeadScoreLimit && HasWeakTiming() && LeadCount > 1);
  const bool very_noisy = NoiseMid() > ScaledLimit800 || NoiseWide() > NoiseLimit;
  return mostly_disturbed || (very_noisy && CurrentComplex().ComplexNoisePeak > ScaledLimit400);
}

/// With a single lead: its main waves are no wider than those of the main form.
bool SingleLeadKeepsItsWidths() {
  const LeadElements& widths = CurrentComplex().SetC[1];
  const LeadElements& usual = FormTable[CurrentForm].SetC[1];
  return LeadCount == 1 && widths[kTopElement] <= usual[kTopElement] + 1 &&
         widths[kBottomElement] <= usual[kBottomElement] + 1;
}

bool HasStayedNarrow(const BeatEvidence& beat) {
  if (CurrentRR() >= Dur1250) return false;
  const bool few_leads_widened = PossiblyWiderLeads(beat) < LeadFactor10;
  // One sign is enough when the present main form matches. Without that match, all four conditions
  // below must hold together.
  if (HasMatch(kCurrentFormMatch)) {
    return few_leads_widened || QrsExcessOver(CurrentForm) < Dur35 || SingleLeadKeepsItsWidths();
  }
  const bool may_be_main_form =
      HasMatch(kNoFormMatch) || HasMatch(kFurtherOverMainMatch) || HasMatch(kEitherMainFormMatch);
  const bool similar_or_narrower = beat.similar_leads >= ClassQuorum || beat.narrower_leads >= WeakLeadScoreLimit;
  return may_be_main_form && beat.changed_leads <= ClassQuorumMin && similar_or_narrower && few_leads_widened;
}

int ClassOfLittleChange(const BeatEvidence& beat) {
  if (IsNoisy() && CurrentComplex().ComplexNoisePeak > ScaledLimit160) {
    return IsOfFrequentFurtherForm() ? kUncertainVentricularBeat : kArtefactBeat;
  }

  // Without a further form EctopicFormMargin is kNoMargin: at a CurrentFormMargin of 50 the
  // difference is -1050, and the main form keeps up.
  const bool main_form_keeps_up = EctopicFormMargin - CurrentFormMargin < MatchLimit290;
  const bool near_main_form = CurrentFormMargin > 0 || (CurrentFormMargin > -MatchLimit145 && main_form_keeps_up);
  if (IsHardToRead(beat) && near_main_form) return kSupraventricularVariantBeat;
  if (HasMatch(kCurrentFormMatch) && QrsExcessOver(CurrentForm) < Dur35 && main_form_keeps_up) {
    const bool sure = beat.disturbance <= WeakLeadScoreLimit && beat.change < ClassLimit16 &&
                      (beat.disturbance <= ClassQuorum || beat.change <= ClassQuorum);
    return sure ? kSupraventricularBeat : kSupraventricularVariantBeat;
  }

  const bool nearer_to_further_form = EctopicFormMargin > CurrentFormMargin;
  if (nearer_to_further_form && beat.change >= LeadFactor10 && beat.changed_leads >= ClassQuorum) {
    // Certainty takes both a status that names a further form and a very clean signal. A better
    // margin alone leaves the beat uncertain.
    return MatchesFurtherForm() && NoiseMid() < ScaledLimit80 ? kVentricularBeat : kUncertainVentricularBeat;
  }
  if (nearer_to_further_form && MatchesFurtherForm()) return kUncertainVentricularBeat;
  if (HasStayedNarrow(beat)) return kSupraventricularBeat;

  const bool somewhat_changed = beat.change >= WeakLeadScoreLimit || beat.changed_leads > beat.similar_leads;
  return somewhat_changed || nearer_to_further_form ? kUncertainVentricularBeat : kSupraventricularBeat;
}

int ClassOfBeatWithPause(const BeatEvidence& beat) {
  // Comes before the rules for the form, which would judge the swings as noise and could make an
  // artefact of the beat.
  if (IsBeatOfSwingTrain(beat)) return kVentricularBeat;
  // With weak timing five sixths of the leads are the limit. For 12 leads that is 10, reached by 9
  // unusable leads and 2 that only look disturbed (9 + 0.5 * 2).
  if (beat.disturbance > LeadFactor10 || (HasWeakTiming() && beat.disturbance >= FiveSixthsOfLeads())) {
    return kArtefactBeat;
  }
  if (!BeatWithPauseHasChangedForm(beat)) return ClassOfLittleChange(beat);
  return IsConvincingChange(beat) ? ClassOfConvincingChange(beat) : ClassOfDoubtfulChange(beat);
}

}  // namespace

// Each path above returns a class, so one brought along from the driver is overwritten here.
void ClassifyBeatWithPause(const BeatEvidence& beat) { SetClass(ClassOfBeatWithPause(beat)); }

}  // namespace ecg::classifier
