// A beat that has come on time is normal unless its form has changed. Then it is an artefact, a ventricular beat late
// in the cycle, or a beat of the basic rhythm that was conducted in another way.
//
// A patient who turns over or breathes deeply changes and disturbs all beats a little. They look like their neighbours
// and stay normal: the heart rate and the main form don't follow artefacts, and would stand still.

#include <cstdint>

#include "monitoring/classification/classifier/class_rules.h"

namespace ecg::classifier {
namespace {

// ---- Artefacts

bool IsMostlyDisturbed(const BeatEvidence& beat) {
  return beat.UnusableLeads() >= WeakLeadScoreLimit || beat.disturbance >= ClassLimit16;
}

/// At the end of a very long interval a complex of no known form may be an escape beat, unless it is noisy.
bool IsUnmatchedArtefact(const BeatEvidence& beat) {
  const bool unlike_any_form = HasMatch(kNoFormMatch) && CurrentFormMargin < 0;
  const bool may_be_escape_beat = CurrentRR() >= Dur1800 && NoiseMid() <= ScaledLimit480;
  return unlike_any_form && !may_be_escape_beat &&
         (IsMostlyDisturbed(beat) || NoiseNear() > ScaledLimit480 || NoiseMid() > ScaledLimit800);
}

/// The complex has changed, but is still nearest to a main form, and there is noise enough to explain the change.
bool IsMainFormBentByNoise(const BeatEvidence& beat) {
  const bool nearest_to_current = CurrentFormMargin > EctopicFormMargin;
  const bool nearest_to_main_form = nearest_to_current || beat.other_form_margin > EctopicFormMargin;
  const bool much_noise = IsMostlyDisturbed(beat) || NoiseNear() > ScaledLimit320 || NoiseMid() > ScaledLimit400;
  if (nearest_to_main_form && much_noise) return true;

  const bool some_noise = NoiseNear() > ScaledLimit160 || NoiseMid() > ScaledLimit320;
  const bool ahead_of_other_form =
      beat.other_form_margin > -ScaledLimit400 && beat.other_form_margin + ScaledLimit120 < CurrentFormMargin;
  return CurrentForm == kMainForm && nearest_to_current && some_noise &&
         (HasMatch(kCurrentFormMatch) || ahead_of_other_form);
}

bool IsTooNoisyToJudgeChange() {
  const bool has_only_known_form = HasMatch(kCurrentFormMatch) && ConductionChangeEstablished == 0;
  return NoiseNear() > ScaledLimit120 && NoiseMid() > (has_only_known_form ? ScaledLimit320 : ScaledLimit400);
}

// ---- Beats of a form that extrasystoles have shown before

bool HasKnownEctopicForm(const BeatEvidence& beat) {
  if (HasMatch(kFurtherFormMatch)) return beat.change >= ClassLimit16;
  return HasMatch(kFurtherOverMainMatch) && beat.change >= LeadFactor10 &&
         EctopicFormMargin > 1.5F * CurrentFormMargin && CurrentForm == kMainForm && ConductionChangeEstablished == 0;
}

ClassChoice ClassOfKnownEctopicForm(const BeatEvidence& beat) {
  const bool longer_interval_follows = TimingFactor < 0.96;
  const bool strongly_changed =
      beat.changed_leads >= ClassQuorum && beat.similar_leads <= ClassQuorum && beat.change >= ClassLimit24;
  const bool reliable = NoiseMid() < ScaledLimit320 || 3 * std::int64_t{NoiseMid()} < EctopicFormMargin;
  const bool form_far_from_main = 1.7 * BestFormAgainstCurrent().Similarity < BestFormAgainstCurrent().Difference;
  if (strongly_changed && reliable && (longer_interval_follows || form_far_from_main)) return kVentricularBeat;
  if (NoiseMid() < ScaledLimit480 && (longer_interval_follows || CurrentForm == kMainForm)) {
    return kUncertainVentricularBeat;
  }
  return std::nullopt;
}

/// The beat lies between the main form and a further one. The noisier it is, the more of a pause has to follow.
bool IsFusionWithPause(const BeatEvidence& beat) {
  const bool pause_follows = (NoiseMid() < ScaledLimit120 && TimingFactor < 1.0F) ||
                             (NoiseMid() < ScaledLimit320 && TimingFactor < 0.92) ||
                             (NoiseMid() < ScaledLimit480 && TimingFactor < 0.85);
  return HasMatch(kFurtherOverMainMatch) && beat.changed_leads >= ClassQuorum && beat.change >= LeadFactor10 &&
         pause_follows;
}

// ---- Beats of a new form

/// Where the two main forms are known to differ in width, a change counts when it leads towards the other one.
bool ShowsChangeOfForm(const BeatEvidence& beat) {
  if (beat.changed_leads < ClassQuorum && MatchesCurrentFormOrNone()) return false;
  if (beat.change > ClassLimit24 && beat.wider_leads >= LeadQuorumMajor) return true;

  const bool any_direction = ConductionChangeEstablished == 0 || !ChangedFormIsWider();
  if (CurrentForm == kMainForm) {
    return beat.change > WeakLeadScoreLimit && (any_direction || QrsExcessOver(kMainForm) > 0);
  }
  return beat.change_with_narrowing > WeakLeadScoreLimit && (any_direction || QrsExcessOver(kChangedForm) <= -Dur15);
}

/// The change is more than the noise can have made.
bool ChangeOutweighsNoise(const BeatEvidence& beat) {
  return NoiseMid() < ScaledLimit160 || (NoiseMid() < ScaledLimit320 && beat.ChangeEitherWayExceeds(ClassLimit24));
}

bool IsClearChange(const BeatEvidence& beat) {
  const bool mostly_disturbed = beat.disturbance + 0.5F * beat.disturbed_looking_leads >= LeadQuorumMajor;
  if (mostly_disturbed || HasMatch(kCurrentFormMatch)) return false;
  if (beat.ChangeEitherWayExceeds(ClassLimit36)) return true;
  if (!ChangeOutweighsNoise(beat) || NoiseMid(kLatestComplex) >= ScaledLimit320) return false;

  const bool leads_agree =
      beat.similar_leads <= ClassQuorum || (beat.wider_leads >= LeadQuorumMajor && beat.changed_leads >= LeadQuorum);
  return beat.changed_leads >= WeakLeadScoreLimit || (leads_agree && beat.ChangeEitherWayExceeds(ClassLimit20));
}

/// The beat ends a long interval, and the next one isn't that of the basic rhythm either.
bool IsVentricularEscape() {
  const bool after_long_interval = HasClass(PreviousBeat, kPauseBeat) || CurrentRR() > Dur1500 ||
                                   (CurrentRR() > Dur1000 && CurrentRR() > ReferenceRR) || FollowsPeriodicPause(1);
  return after_long_interval && (NextRR() > 1.1 * ReferenceRR || NextRR() < 0.8 * ReferenceRR);
}

/// A clear change in a patient who has shown but one conduction.
ClassChoice ClassOfFirstChange(const BeatEvidence& beat) {
  const bool other_form = beat.change > ClassLimit36;
  if (IsVentricularEscape() || (TimingFactor < 0.85 && other_form)) return kVentricularBeat;

  const bool pause_follows = TimingFactor < (other_form ? 0.92 : 0.85);
  const bool plainly_of_further_form = EctopicFormMargin > 0 &&
                                       EctopicFormMargin - beat.other_form_margin > MatchLimit290 &&
                                       EctopicFormMargin - CurrentFormMargin > MatchLimit290;
  if (pause_follows || plainly_of_further_form) return kUncertainVentricularBeat;
  return std::nullopt;
}

/// A clear change while the conduction is the changed one: a narrower beat is conducted normally, a wider one ectopic.
ClassChoice ClassOfChangeFromChangedForm(const BeatEvidence& beat) {
  const bool as_narrow_as_normal = QrsExcessOver(kChangedForm) < -Dur25 &&
                                   QrsOfComplex() < 0.7 * QrsWidthOfForm(kChangedForm) &&
                                   (QrsWidthOfForm(kMainForm) == 0 || QrsExcessOver(kMainForm) < Dur25);
  if (as_narrow_as_normal) return kConductionBeat;

  const bool widened = (beat.change > ClassLimit60 && beat.change > beat.change_with_narrowing) ||
                       (beat.change > ClassLimit36 && QrsExcessOver(kChangedForm) > 0);
  if (widened || (EctopicFormMargin > MatchLimit29 && beat.change > ClassLimit20)) return kUncertainVentricularBeat;
  if (NoiseMid() < ScaledLimit160 && beat.change_with_narrowing > ClassLimit36) return kConductionBeat;

  const bool leads_have_widened = beat.changed_leads >= ClassQuorum && beat.similar_leads <= ClassQuorum &&
                                  beat.wider_leads >= LeadQuorumMajor && beat.change > ClassLimit20;
  if (leads_have_widened && ChangeOutweighsNoise(beat)) return kUncertainVentricularBeat;
  if (beat.change_with_narrowing > ClassLimit20 && NoiseMid() > ScaledLimit160) return kArtefactBeat;
  return std::nullopt;
}

ClassChoice ClassOfModerateChange(const BeatEvidence& beat) {
  if (beat.change < LeadFactor10) return std::nullopt;
  if (NoiseMid() > ScaledLimit160) return kArtefactBeat;

  const bool nearest_to_further_form = EctopicFormMargin > CurrentFormMargin &&
                                       EctopicFormMargin > beat.other_form_margin && EctopicFormMargin > -MatchLimit290;
  if (TimingFactor < 0.85 || (nearest_to_further_form && QrsExcessOver(CurrentForm) > 0)) {
    return kUncertainVentricularBeat;
  }
  return beat.best_form_margin <= -MatchLimit290 ? kArtefactBeat : kConductionBeat;
}

ClassChoice ClassOfChangedBeatOnTime(const BeatEvidence& beat) {
  if (IsTooNoisyToJudgeChange()) return kArtefactBeat;
  if (!IsClearChange(beat)) return ClassOfModerateChange(beat);
  if (CurrentForm != kMainForm) return ClassOfChangeFromChangedForm(beat);
  if (ConductionChangeEstablished == 0) return ClassOfFirstChange(beat);
  // Changed conduction makes a QRS wider, not narrower.
  return beat.spike_leads >= WeakLeadScoreLimit ? kArtefactBeat : kConductionBeat;
}

/// An undisturbed beat that leans to the other main form.
ClassChoice ClassByOtherMainForm(const BeatEvidence& beat) {
  if (!LeansToOtherMainForm() || beat.disturbance > ClassQuorum || NoiseNear() >= ScaledLimit120) return std::nullopt;
  if (CurrentForm == kMainForm || HasMatch(kOtherMainFormMatch)) return kConductionBeat;
  if (CurrentFormMargin > ScaledLimit400) return kNormalBeat;
  return std::nullopt;
}

// ---- Beats that no rule has claimed

/// Several leads are disturbed, and something else is odd about the beat.
bool IsDisturbedAndOdd(const BeatEvidence& beat) {
  if (beat.disturbance <= ClassQuorum) return false;
  const bool unlike_main_form =
      beat.quiet_good_leads >= ClassQuorum && CurrentForm == kMainForm && CurrentFormMargin < 0;
  const bool beat_may_be_lost = CurrentRR() > 1.4 * ReferenceRR && beat.disturbance > 1.5F * beat.dropped_leads;
  const bool changed =
      beat.change > ClassLimit24 || (beat.change > LeadFactor10 && (HasMatch(kNoFormMatch) || MatchesFurtherForm()));
  return unlike_main_form || beat_may_be_lost || changed;
}

int ClassOfUnclaimedBeatOnTime(const BeatEvidence& beat) {
  const bool mostly_disturbed = beat.disturbance >= WeakLeadScoreLimit;
  const bool one_too_many =
      CurrentRR() + NextRR() < 1.4 * ReferenceRR && LatestComplex().MatchStatus < kFurtherFormMatch;
  if (IsDisturbedAndOdd(beat) || (one_too_many && (mostly_disturbed || NoiseMid() > ScaledLimit320))) {
    return kArtefactBeat;
  }

  if (beat.change > ClassLimit24) return kConductionBeat;
  const bool no_match = HasMatch(kNoFormMatch);
  if (no_match && CurrentFormMargin < MatchLimit145 && beat.change > ClassLimit16) return kConductionBeat;
  const bool unlike_main_forms = no_match && CurrentFormMargin <= 0 && beat.other_form_margin <= 0;
  return (mostly_disturbed || unlike_main_forms) && !AgreesWithNeighbours(beat) ? kArtefactBeat : kNormalBeat;
}

// ---- The order of the rules. Each of these two tells whether it has settled the class.

bool SettleByNoiseOrRhythm(BeatEvidence& beat) {
  const bool changed = beat.change > WeakLeadScoreLimit || beat.change_with_narrowing > WeakLeadScoreLimit;
  if (!changed || beat.disturbed_leads > ClassQuorum) return false;
  if (IsMainFormBentByNoise(beat)) {
    if (!HasMatch(kCurrentFormMatch) || !AgreesWithNeighbours(beat)) SetClass(kArtefactBeat);
    return true;
  }
  beat.in_basic_rhythm = beat.in_basic_rhythm || AgreesWithNeighbours(beat);
  if (beat.in_basic_rhythm) {
    JudgeConductionOfOnTimeBeat(beat);
    return true;
  }
  // Only for now: the later rules may find the beat ventricular.
  if (CurrentForm == kMainForm && beat.wider_leads >= LeadQuorumMajor && beat.other_form_margin > EctopicFormMargin) {
    SetClass(kConductionBeat);
  }
  return false;
}

bool SettleByEstablishedForm(const BeatEvidence& beat) {
  if (BestFormRecord().ComplexCount <= 3) return false;
  if (HasKnownEctopicForm(beat)) {
    SetClass(ClassOfKnownEctopicForm(beat));
    if (!IsClass(kNormalBeat)) return true;
  }
  if (!IsFusionWithPause(beat)) return false;
  SetClass(kUncertainVentricularBeat);
  return true;
}

}  // namespace

void ClassifyOnTimeBeat(BeatEvidence& beat) {
  if (HasMatch(kOtherMainFormMatch) && beat.other_form_margin > 0) {
    if (CurrentForm == kMainForm) SetClass(kConductionBeat);
    return;
  }
  if (IsUnmatchedArtefact(beat)) {
    SetClass(kArtefactBeat);
    return;
  }
  if (SettleByNoiseOrRhythm(beat) || SettleByEstablishedForm(beat)) return;

  if (ShowsChangeOfForm(beat)) {
    if (const ClassChoice choice = ClassByOtherMainForm(beat)) {
      SetClass(choice);
      return;
    }
    SetClass(ClassOfChangedBeatOnTime(beat));
  }
  if (IsClass(kNormalBeat)) SetClass(ClassOfUnclaimedBeatOnTime(beat));
}

}  // namespace ecg::classifier
