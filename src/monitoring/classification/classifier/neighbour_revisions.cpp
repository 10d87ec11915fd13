// The last revisions: a beat and the one before it that share a form should agree in their class.

#include "monitoring/classification/classifier/class_rules.h"

namespace ecg::classifier {
namespace {

// ---- The previous beat

/// Three like beats at even intervals behind a normal one, neither fast nor wide.
bool IsEvenSeriesOfNarrowBeats(const BeatEvidence& beat) {
  const bool fast = CurrentComplex().EarlyPairFlag != 0 || LatestComplex().EarlyPairFlag != 0;
  const bool may_be_normal = !IsClass(kVentricularBeat) && HasOtherClass(PreviousBeat, kVentricularBeat) &&
                             EctopicFormMargin < ScaledLimit400 && beat.wider_leads < ClassQuorum;
  const bool even = IsBetween(NextRR(), 0.9, 1.1, CurrentRR()) && IsBetween(PreviousRR(), 0.9, 1.1, CurrentRR());
  return !fast && may_be_normal && even && IsLikePrevious(kLatestComplex) && IsLikePrevious() &&
         HasClass(SecondPreviousBeat, kNormalBeat);
}

/// A ventricular beat that was hardly early, and has the form of a conducted neighbour.
void DoubtPreviousVentricularBeat() {
  constexpr CodeSet kConductedWithoutPause =
      kSupraventricularGroup | CodeSet{kNormalBeat, kLateBeat, kPseudofusionBeat};
  const bool of_conducted_form =
      (IsClass(kConductedWithoutPause) && IsLikePrevious()) ||
      (HasClass(SecondPreviousBeat, kConductedWithoutPause) && IsLikePrevious(kPreviousComplex));
  const bool hardly_early = PreviousComplex().EarlyPairFlag == 0 && PreviousRR() > 0.8 * ReferenceRR;
  if (!HasClass(PreviousBeat, kVentricularGroup) || !of_conducted_form || !hardly_early) return;

  const bool normal = HasClass(PreviousBeat, kUncertainVentricularBeat) && PreviousRR() > 0.9 * ReferenceRR;
  BeatClasses[PreviousBeat] = normal ? kNormalBeat : kUncertainVentricularBeat;
}

bool ConfirmsPreviousVentricularBeat() {
  const int width = QrsOfComplex(kPreviousComplex);
  return IsClass(kVentricularBeat) && HasClass(PreviousBeat, kUncertainVentricularBeat) && IsLikePrevious() &&
         (width > QrsWidthOfForm(CurrentForm) + Dur25 || width > Dur90);
}

// ---- A ventricular beat that is no part of a fast run

/// Behind two supraventricular beats, one of their form or of the main form is rather the third of their run.
void JoinSupraventricularRun() {
  if (!HasClass(PreviousBeat, kSupraventricularGroup) || !HasClass(SecondPreviousBeat, kSupraventricularGroup)) return;
  if (IsLikePrevious() && HasMatch(kCurrentFormMatch)) {
    SetClass(kSupraventricularBeat);
  } else if (IsLikePrevious() || HasMatch(kCurrentFormMatch)) {
    SetClass(IsClass(kVentricularBeat) ? kUncertainVentricularBeat : kSupraventricularBeat);
  }
}

ClassChoice ClassOfSuspectBeatWithoutForm() {
  if (IsClass(kVentricularBeat)) return kUncertainVentricularBeat;
  if (HasClass(PreviousBeat, kArtefactBeat)) return kArtefactBeat;

  const bool keeps_pace = CurrentRR() < 1.25F * PreviousRR() && PreviousRR() < 1.25F * CurrentRR();
  if (HasClass(PreviousBeat, kSupraventricularGroup) && CurrentFormMargin > 0 && keeps_pace) {
    return kSupraventricularVariantBeat;
  }
  if (CurrentRR() < TrackedQt || NextRR() < TrackedQt - Dur40) return kArtefactBeat;
  return std::nullopt;
}

bool IsLowInManyLeads() {
  const int low = CountGoodLeads([](int lead) {
    const int swing = CurrentComplex().SetA[lead][kSwingElement];
    const int usual = FormTable[CurrentForm].SetA[lead][kSwingElement];
    return (1.5F * swing < usual && swing < 120) || (1.3 * swing < usual && swing < 70);
  });
  return low > LeadQuorum;
}

bool IsTooWideToBeConducted(const BeatEvidence& beat) {
  const int wide = CountGoodLeads([](int lead) {
    const int width = CurrentComplex().SetB[lead][kQrsEndElement];
    return width > 1.8 * QrsWidthOfForm(CurrentForm) && width > 35;
  });
  return wide >= LeadCount || (wide > LeadQuorum && beat.dropped_leads > LeadQuorumMin);
}

void ReviseVentricularBeatWithoutPause(const BeatEvidence& beat) {
  JoinSupraventricularRun();
  if (beat.SuspectLeads() >= WeakLeadScoreLimit && HasMatch(kNoFormMatch) && EctopicFormMargin < 0) {
    SetClass(ClassOfSuspectBeatWithoutForm());
  } else if (IsClass(kVentricularBeat)) {
    const bool may_be_noise = HasClass(PreviousBeat, kArtefactBeat) || NextRR() < TrackedQt;
    if (may_be_noise && IsLowInManyLeads()) SetClass(kUncertainVentricularBeat);
  } else if (IsClass(kSupraventricularGroup) && IsTooWideToBeConducted(beat)) {
    SetClass(kUncertainVentricularBeat);
  }
}

void ReviseLoneVentricularBeat(const BeatEvidence& beat) {
  if (HasGrade(kWedgedGrades | kEarlyGrade)) {
    ReviseVentricularBeatWithoutPause(beat);
  } else if (IsClass(kVentricularBeat) && HasMatch(kCurrentFormMatch)) {
    // Against a match with the main form it takes a true coupling interval that is short, or a clean signal.
    const bool clean = beat.SuspectLeads() < ClassQuorum && NoiseMid() <= ScaledLimit160;
    const bool holds = HasOtherClass(PreviousBeat, kArtefactBeat) && (CurrentRR() <= 0.9 * ReferenceRR || clean);
    if (!holds) SetClass(kUncertainVentricularBeat);
  }
}

/// The first normal beat behind a ventricular run takes the waves of the run for noise.
bool EndsVentricularRun() {
  return HasClass(PreviousBeat, kVentricularBeat) && HasMark(PreviousBeat, {kRunMark, kParoxysmMark}) &&
         HasMatch(kCurrentFormMatch) && CurrentRR() > 1.2 * PreviousRR();
}

}  // namespace

void ReconcileWithPreviousBeat(const BeatEvidence& beat) {
  if (IsEvenSeriesOfNarrowBeats(beat)) {
    if (HasClass(PreviousBeat, kUncertainVentricularBeat)) BeatClasses[PreviousBeat] = kNormalBeat;
    if (IsClass(kUncertainVentricularBeat)) SetClass(kNormalBeat);
  }
  DoubtPreviousVentricularBeat();

  if (IsClass(kVentricularGroup)) {
    if (CurrentComplex().EarlyPairFlag == 1 || LatestComplex().EarlyPairFlag == 1) return;
    ReviseLoneVentricularBeat(beat);
  }
  if (ConfirmsPreviousVentricularBeat()) BeatClasses[PreviousBeat] = kVentricularBeat;
  if (IsClass(kArtefactBeat) && EndsVentricularRun()) SetClass(kNormalBeat);
}

}  // namespace ecg::classifier
