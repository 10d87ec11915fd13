// The timing of this beat only hints at an extrasystole. A changed form makes it ventricular; with the usual form it
// takes the P wave or the pattern of the intervals to make it supraventricular.

#include "monitoring/classification/classifier/class_rules.h"

namespace ecg::classifier {
namespace {

// The noise limit depends on the match: ScaledLimit640 applies when the beat matches the current
// form or none, ScaledLimit800 otherwise. Noise alone is not enough here, as it also takes a
// disturbance of at least WeakLeadScoreLimit.
bool IsDrownedInNoise(const BeatEvidence& beat) {
  const int noise_limit = MatchesCurrentFormOrNone() ? ScaledLimit640 : ScaledLimit800;
  return beat.disturbance > FiveSixthsOfLeads() || (beat.disturbance >= WeakLeadScoreLimit && NoiseMid() > noise_limit);
}

// ---- The form has changed

bool EarlyBeatHasChangedForm(const BeatEvidence& beat) {
  return (beat.changed_leads > ClassQuorum && beat.change > ClassLimit24) || beat.changed_leads > WeakLeadScoreLimit;
}

// Always names a class. The order matters: a further form seen at least four times is accepted
// first, so the noise rules below can't weaken that verdict.
int ClassOfChangedEarlyBeat(const BeatEvidence& beat) {
  const bool of_known_ventricular_form = HasMatch(kFurtherFormMatch) && BestFurtherFormCount() > 3 &&
                                         BestFormAgainstCurrent().Margin() < 0 && NoiseMid() < EctopicFormMargin;
  if (of_known_ventricular_form) return kVentricularBeat;

  const bool noisy = NoiseMid() > ScaledLimit320;
  if (noisy && HasMatch(kCurrentFormMatch)) return kArtefactBeat;

  // Disturbed leads cast doubt only while few clean leads show the change, or when the beat has
  // the overlong pause grade.
  const bool disturbed = (beat.disturbance > ClassQuorum && beat.clean_changed_leads <= ClassQuorumMin) ||
                         (beat.disturbance > ClassQuorumMin && HasGrade(kOverlongPauseGrade));
  // Noise above ScaledLimit320 needs few changed leads to cast doubt; above ScaledLimit400 it does
  // so by itself.
  if (disturbed || NoiseMid() > ScaledLimit400 || (noisy && beat.changed_leads <= LeadQuorumMajor)) {
    return kUncertainVentricularBeat;
  }
  return MayBeOtherMainForm() ? kConductionBeat : kVentricularBeat;
}

// ---- The form has changed little

bool IsArtefact(const BeatEvidence& beat) {
  if (NoiseMid() > (HasMatch(kNoFormMatch) ? ScaledLimit640 : ScaledLimit800)) return true;
  // Enough clean changed leads rule out an artefact, but only after the noise limit above has been
  // passed.
  if (beat.clean_changed_leads > ClassQuorumMin) return false;

  const bool formless_in_noise = HasMatch(kNoFormMatch) && EctopicFormMargin < -100 && NoiseMid() > ScaledLimit320 &&
                                 beat.changed_leads < beat.disturbance;
  const bool of_further_form = MatchesFurtherForm() || HasMatch(kFurtherOverOtherMatch);
  return formless_in_noise || (beat.disturbance >= WeakLeadScoreLimit && !of_further_form);
}

bool LeadsSpeakForVentricles(const BeatEvidence& beat) {
  const bool rather_changed =
      beat.clean_changed_leads > beat.similar_leads ||
      (beat.changed_leads > beat.similar_leads && beat.change > LeadFactor10) ||
      (beat.changed_leads >= beat.similar_leads && beat.changed_leads >= ClassQuorum && beat.change >= ClassLimit16);
  const bool of_new_form =
      HasMatch(kNoFormMatch) && beat.disturbance < WeakLeadScoreLimit && beat.change > ClassLimit24;
  return rather_changed || of_new_form;
}

bool FurtherFormSpeaksForVentricles(const BeatEvidence& beat) {
  const bool nearer = EctopicFormMargin > CurrentFormMargin;
  if (MatchesFurtherForm() && (beat.change >= ClassLimit16 || (nearer && EctopicFormMargin > 0))) return true;
  // A form that falls just short of a match still counts if it has been seen at least six times.
  const bool near_enough = EctopicFormMargin > 0 || (EctopicFormMargin > -MatchLimit290 && BestFurtherFormCount() > 5);
  return nearer && near_enough && beat.change > WeakLeadScoreLimit;
}

// ---- The form is the usual one

/// The more the P wave speaks for the sinus node, the earlier the beat has to be.
bool IsEarlyEnoughForItsP() {
  // With a ReferenceRR of 800, an unusual P wave needs an interval below 720, one like the recent
  // P waves below 600, any other below 704. Behind a normal beat, an unusual P wave may also be
  // measured against the previous interval: after 850, anything below 765 will do.
  const int rr = CurrentRR();
  if (HasUnusualP()) return rr < 0.9 * ReferenceRR || (rr < 0.9 * PreviousRR() && HasClass(PreviousBeat, kNormalBeat));
  return rr < (BeatPRecurrence[CurrentBeat] == kLikeRecentP ? 0.75 : 0.88) * ReferenceRR;
}

bool PWaveIsUnconfirmed() {
  return BeatPRecurrence[CurrentBeat] == 0 && BeatPLikePrevious[CurrentBeat] == 0 &&
         HasClass(PreviousBeat, kRhythmClasses);
}

/// In a patient whose conduction varies, a slight change of form doesn't speak against the atria.
bool FitsVaryingConduction(const BeatEvidence& beat) {
  const bool familiar = HasMatch(kCurrentFormMatch) || HasMatch(kFurtherOverMainMatch) || IsLikePrevious() ||
                        IsLikePrevious(kPreviousComplex);
  // The limit on the next interval keeps out beats followed by a pause.
  return ConductionBeatCount > 3 && NextRR() < 1.03 * ReferenceRR && beat.wider_leads < WeakLeadScoreLimit &&
         beat.change < ClassLimit24 && familiar;
}

bool IsEarlyAgainstNeighbours() {
  const int rr = CurrentRR();
  const bool much_earlier = rr < 0.8 * NextRR() || rr < 0.8 * PreviousRR() || rr < 0.8 * ReferenceRR;
  // Later beats of a run are hardly shorter than the one before, so they are measured against the
  // reference. With 800 as reference and 640 before, 660 passes (below 680 and 672), though it
  // isn't much earlier.
  const bool continues_run =
      rr < 0.85 * ReferenceRR && rr < 1.05 * PreviousRR() && HasClass(PreviousBeat, kSupraventricularGroup);
  const bool shortest = rr < 0.85 * NextRR() && rr < 0.9 * PreviousRR();
  const bool next_exceeds_previous = NextRR() > 1.05 * PreviousRR();
  const bool next_exceeds_second_next = NextRR() > 1.05 * SecondNextRR();
  // A clearly shortest interval needs one sign of a pause, any other needs both. With 800 before
  // and 850 for both following intervals, 700 passes on the first sign, while 730 fails.
  const bool pause_follows =
      shortest ? next_exceeds_previous || next_exceeds_second_next : next_exceeds_previous && next_exceeds_second_next;
  return much_earlier || continues_run || pause_follows;
}

ClassChoice ClassOfUsualForm(const BeatEvidence& beat) {
  // With a reference of 800 and a current interval of 700, a next interval from 704 to 784 shows
  // neither a run nor a pause, and no class is chosen.
  const bool run_or_pause_follows = NextRR() < 0.88 * ReferenceRR || NextRR() > 1.12 * CurrentRR();
  if (!IsEarlyEnoughForItsP() || !run_or_pause_follows) return std::nullopt;

  if (PShowsEctopicOrigin()) return kSupraventricularBeat;
  if (PWaveIsUnconfirmed() || FitsVaryingConduction(beat) || EndsShortOfAlternatingRR(CurrentRR() < 0.85 * NextRR())) {
    return kSupraventricularVariantBeat;
  }
  // An unmatched beat never reaches the comparison with its neighbours; if little disturbed, it
  // gets no class here.
  if (HasMatch(kNoFormMatch)) {
    if (beat.disturbance >= ClassQuorum) return kArtefactBeat;
  } else if (IsEarlyAgainstNeighbours()) {
    return kSupraventricularVariantBeat;
  }
  return std::nullopt;
}

// Strong change is judged before IsArtefact, which would otherwise apply its own noise limits to
// such beats. An empty result means that no rule has claimed the beat.
ClassChoice ClassOfEarlyBeat(const BeatEvidence& beat) {
  if (IsDrownedInNoise(beat)) return kArtefactBeat;
  if (EarlyBeatHasChangedForm(beat)) return ClassOfChangedEarlyBeat(beat);
  if (IsArtefact(beat)) return kArtefactBeat;

  const bool with_pause = CurrentRR() < 0.9 * ReferenceRR && NextRR() > 1.1 * ReferenceRR;
  // This comes before the rules on changed leads, so a pause with a familiar form outweighs a
  // slight change.
  if (with_pause && (HasMatch(kCurrentFormMatch) || MayBeOtherMainForm())) return kSupraventricularBeat;
  if (MayBeOtherMainForm() && beat.change > ClassLimit16) return kConductionBeat;
  if (LeadsSpeakForVentricles(beat) || FurtherFormSpeaksForVentricles(beat)) return kUncertainVentricularBeat;
  return ClassOfUsualForm(beat);
}

}  // namespace

void ClassifyEarlyBeat(const BeatEvidence& beat) {
  SetClass(ClassOfEarlyBeat(beat));
  // ClassOfEarlyBeat never returns kNormalBeat, so this catches beats still normal because no rule
  // claimed them.
  if (IsClass(kNormalBeat) && beat.change > LeadFactor10) SetClass(kUncertainVentricularBeat);
}

}  // namespace ecg::classifier
