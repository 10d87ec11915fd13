// Revisions of the class that hold for every patient, and those for patients with a pacemaker.

#include "monitoring/classification/classifier/class_rules.h"
#include "monitoring/pacing/paced_beats.h"
#include "recording/monitoring_result.h"
#include "recording/working_files.h"

namespace ecg::classifier {
namespace {

// ---- Supraventricular beats

/// In a slow rhythm with blocked beats, ReferenceRR can be two cycles long.
bool IsEarlyOnlyAgainstBlockedBeats() {
  if (!HasMatch(kCurrentFormMatch) || CurrentRR() <= Dur900) return false;
  const bool regular = HasGrade(kWedgedGrades) && NextRR() < 1.1 * CurrentRR();
  return regular || (!HasUnusualP() && IsBetween(CurrentRR(), 0.45, 0.55, ReferenceRR) && NextRR() > 0.9 * ReferenceRR);
}

bool LeavesRhythmUntouched() {
  return HasGrade(kWedgedGrades) && PreviousRR() > 0.9 * ReferenceRR && SecondNextRR() > 0.9 * ReferenceRR;
}

/// Not very early, with the usual P wave and without a pause: this may be sinus arrhythmia.
bool LacksProofOfEctopy() {
  return TimingGrade < kInterpolatedGrade && IsBetween(NextRR(), 0.8, 1.03, ReferenceRR) &&
         CurrentRR() > 0.75F * ReferenceRR && !PShowsEctopicOrigin();
}

/// The next interval is one more of the recent periodic pauses, and ReferenceRR has become as long as they are. The
/// interval before the beat is then the true cycle.
bool IsCycleBetweenPeriodicPauses() {
  const bool next_like_reference =
      IsBetween(NextRR(), 0.9, 1.14, ReferenceRR) && CurrentRR() + NextRR() < 1.65 * ReferenceRR;
  const bool half_as_long = NextRR() > 1.65 * CurrentRR() && CurrentRR() > Dur600;
  if (!next_like_reference || !half_as_long || PauseHistoryBeat[2] <= 0) return false;

  const auto is_repeated = [](int entry) {
    const int pause = PauseHistoryBeat[entry];
    return BeatOnset[CurrentBeat] - BeatOnset[pause] < Dur15000 && PeriodicPauseMarks[pause] == 1 &&
           IsBetween(PauseHistoryRR[entry], 0.86, 1.14, NextRR());
  };
  return is_repeated(1) || is_repeated(2);
}

void ReviseSupraventricularBeat() {
  if (IsClass(kSupraventricularVariantBeat) && LeavesRhythmUntouched()) SetClass(kArtefactBeat);
  if (IsClass(kSupraventricularBeat) && LacksProofOfEctopy()) SetClass(kSupraventricularVariantBeat);
  if (IsClass(kSupraventricularGroup) && IsCycleBetweenPeriodicPauses()) {
    ReferenceRR = CurrentRR();
    MeanRR = CurrentRR();
    SetClass(kNormalBeat);
  }
}

// ---- Ventricular beat or changed conduction

/// The beat is clearly of further forms that are more than a chance, and that have come early before.
bool HasFormOfExtrasystoles(const BeatEvidence& beat) {
  const QrsComplex& complex = CurrentComplex();
  const bool clear_match = complex.BestForm > kMainForm && MatchesFurtherForm() && EctopicFormMargin > ScaledLimit800 &&
                           EctopicFormMargin > beat.other_form_margin + ScaledLimit800 &&
                           EctopicFormMargin > CurrentFormMargin + ScaledLimit800;
  const bool conducted = PWaveTypes[CurrentBeat] == kSinusP && PProminence(CurrentBeat) >= 10;
  if (!clear_match || conducted) return false;

  int beats = BestFormRecord().ComplexCount;
  int early_beats = FormPrematureCount[complex.BestForm];
  for (int form = 1; form <= MonitoringResult.FormsInUse; ++form) {
    const bool matches_too = FormTable[form].ComplexCount > 0 && complex.FormMatches[form].Margin() > ScaledLimit800;
    if (form == complex.BestForm || !matches_too) continue;
    beats += FormTable[form].ComplexCount;
    early_beats += FormPrematureCount[form];
  }
  return beats > 2 && early_beats > 0;
}

void WeighEctopyAgainstConduction(const BeatEvidence& beat) {
  const bool formless_and_disturbed = HasMatch(kNoFormMatch) && beat.disturbance > ClassQuorum;
  const bool narrow = QrsOfComplex() <= Dur100 && QrsExcessOver(CurrentForm) < Dur25;
  if (IsClass(kVentricularBeat) && (formless_and_disturbed || narrow)) SetClass(kUncertainVentricularBeat);
  if (IsClass(kUncertainVentricularBeat) && beat.in_basic_rhythm) SetClass(kConductionBeat);

  if (!IsClass(kConductionBeat)) return;
  const bool too_fast = CurrentRR() < (RepeatsVentricularBeat() ? Dur500 : Dur450);
  if (too_fast) SetClass(kUncertainVentricularBeat);
  if (HasFormOfExtrasystoles(beat)) SetClass(kVentricularBeat);
}

/// A ventricular beat doesn't look like two conducted ones before it.
void DoubtVentricularBeatOfConductedForm() {
  constexpr CodeSet kConductedInAnyWay = kConductedClasses | CodeSet{kConductionBeat, kPseudofusionBeat};
  const bool of_conducted_form = IsLikePrevious() && HasClass(PreviousBeat, kConductedInAnyWay) &&
                                 IsLikePrevious(kPreviousComplex) && HasClass(SecondPreviousBeat, kConductedInAnyWay);
  if (!of_conducted_form) return;
  if (IsClass(kUncertainVentricularBeat)) {
    SetClass(HasGrade({kOnTimeGrade, kEarlyGrade, kInterpolatedGrade}) ? kNormalBeat : kSupraventricularBeat);
  } else if (IsClass(kVentricularGroup)) {
    SetClass(kUncertainVentricularBeat);
  }
}

bool FollowsSinusPWithUsualWidth() {
  return HasGrade(kEarlyGrade) && CurrentRR() > Dur800 && PWaveTypes[CurrentBeat] == kSinusP && !MatchesFurtherForm() &&
         QrsExcessOver(kMainForm) <= 2;
}

// ---- Beat or artefact

/// Calling this beat an artefact would hide a pause.
bool EndsLongIntervalInReadableSignal(const BeatEvidence& beat) {
  return HasOtherClass(PreviousBeat, kArtefactBeat) && CurrentRR() > 1.4 * ReferenceRR && beat.change < ClassLimit24 &&
         NoiseMid() < ScaledLimit320 && beat.UnusableLeads() + beat.dropped_leads < LeadFactor10;
}

/// The leads that are left show no more than a ripple of the noise. The quorum of one or two leads is 0, but one lead
/// has to show it.
bool GoodLeadsShowOnlyRipple() {
  const int ripples = CountGoodLeads([](int lead) {
    const int swing = CurrentComplex().SetA[lead][kSwingElement];
    return swing < 50 && swing < 3 * CurrentComplex().ComplexNoiseMaxNear[lead];
  });
  return ripples > 0 && ripples >= LeadQuorum;
}

void DoubtDisturbedVentricularBeat(const BeatEvidence& beat) {
  const bool unconfirmed = LeadCount == 1 && HasMatch(kNoFormMatch) && HasGrade(kWedgedGrades) &&
                           HasOtherClass(PreviousBeat, kEctopicClasses);
  const bool most_leads_disturbed = beat.disturbed_leads >= WeakLeadScoreLimit;
  if (IsClass(kVentricularBeat) && (unconfirmed || most_leads_disturbed || beat.disturbance > FiveSixthsOfLeads())) {
    SetClass(kUncertainVentricularBeat);
  }
  if (IsClass(kUncertainVentricularBeat) && most_leads_disturbed && GoodLeadsShowOnlyRipple()) SetClass(kArtefactBeat);
}

// ---- Patients with a pacemaker

/// What looks like another conduction is the change between own and paced beats.
void ReviseConductionBeatAsPaced() {
  if (PacingFileOpen != 0) {
    if (CurrentComplex().PCandidateDistance[kVentricularSpike] != 0) SetClass(kUnconfirmedPacedBeat);
  } else if (!HasMatch(kOtherMainFormMatch)) {
    MarkAsPaced(kUnconfirmedPacedBeat);
  } else if (CurrentForm == kMainForm) {
    MarkAsPaced(kPacedBeat);
  } else {
    SetClass(kNormalBeat);
  }
}

bool HasOwnFormAmongPacedOnes(const BeatEvidence& beat) {
  const bool narrow = QrsExcessOver(kChangedForm) < -Dur25 && QrsOfComplex() < Dur110;
  const bool may_be_own_form = FormTable[kMainForm].ComplexCount < 4 || beat.other_form_margin > -MatchLimit145;
  return CurrentForm == kChangedForm &&
         (HasMatch(kOtherMainFormMatch) || (HasMatch(kNoFormMatch) && narrow && may_be_own_form));
}

void ReviseVentricularBeatAsPaced(const BeatEvidence& beat) {
  if (HasOwnFormAmongPacedOnes(beat)) {
    SetClass(kNormalBeat);
    return;
  }
  if (PacingFileOpen != 0) return;

  const bool mostly_unusable = beat.UnusableLeads() >= WeakLeadScoreLimit;
  if (TimingGrade > kEarlyGrade) {
    if (mostly_unusable || (CurrentForm == kMainForm && LeansToOtherMainForm())) SetClass(kUncertainVentricularBeat);
  } else if (HasMatch(kEitherMainFormMatch) || (CurrentForm == kMainForm && HasMatch(kOtherMainFormMatch))) {
    MarkAsPaced(kUnconfirmedPacedBeat);
  } else if (mostly_unusable) {
    SetClass(kArtefactBeat);
  }
}

/// A beat that may have been paced, though no stimulus was found, must not pass for one of the patient's own.
bool IsUnsafeAsOwnBeat(const BeatEvidence& beat) {
  const bool as_wide_as_paced = PacingFileOpen == 0 && QrsWidthOfForm(kChangedForm) > Dur90 &&
                                QrsExcessOver(kChangedForm) > -Dur25 && QrsWidthOfForm(kMainForm) > 0 &&
                                QrsExcessOver(kMainForm) > Dur25;
  const bool with_dead_leads = beat.dropped_leads > 0 && CurrentForm == kChangedForm &&
                               (beat.disturbance >= 1 || beat.other_form_margin < -MatchLimit145);
  return as_wide_as_paced ||
         (!HasMatch(kCurrentFormMatch) && (beat.disturbance >= WeakLeadScoreLimit || with_dead_leads));
}

}  // namespace

void ReviseClass(const BeatEvidence& beat) {
  if (IsClass(kSupraventricularGroup) && IsEarlyOnlyAgainstBlockedBeats()) SetClass(kNormalBeat);
  WeighEctopyAgainstConduction(beat);
  DoubtVentricularBeatOfConductedForm();
  // A mark of conduction would be read as a pattern of extrasystoles.
  if (IsClass(kEctopicClasses)) EctopyMarks[CurrentBeat] = kNoMark;
  ReviseSupraventricularBeat();
  if (IsClass(kArtefactBeat) && EndsLongIntervalInReadableSignal(beat)) SetClass(kNormalBeat);
  DoubtDisturbedVentricularBeat(beat);
  if (IsClass(kVentricularGroup) && FollowsSinusPWithUsualWidth()) SetClass(kConductionBeat);
}

void ReviseClassWithPacemaker(const BeatEvidence& beat) {
  if (IsClass(kConductionBeat)) {
    ReviseConductionBeatAsPaced();
  } else if (IsClass(kVentricularGroup)) {
    ReviseVentricularBeatAsPaced(beat);
  } else if (IsClass(kSupraventricularBeat)) {
    // While the ventricles are paced, every beat of the patient's own is early.
    if (CurrentForm == kChangedForm || AtrialState >= kVentricularPacing) {
      SetClass(kNormalBeat);
    } else if (TimingGrade <= kEarlyGrade) {
      SetClass(kSupraventricularVariantBeat);
    }
  } else if (IsClass(kNormalBeat) && IsUnsafeAsOwnBeat(beat)) {
    SetClass(kArtefactBeat);
  }
}

}  // namespace ecg::classifier
