// Revisions of the class for patients without a pacemaker.

#include "monitoring/classification/classifier/class_rules.h"
#include "monitoring/measurement/interbeat_noise.h"
#include "recording/patient_info.h"

namespace ecg::classifier {
namespace {

// ---- Changed conduction

/// The lead is as narrow as ever within a complex that others have made wide.
bool StaysNarrow(int lead) {
  const QrsComplex& complex = CurrentComplex();
  const int late_onset = complex.WavePoints[lead][kOnsetPoint] - complex.Onset;
  const int early_end = complex.QrsEnd - complex.WavePoints[lead][kQrsEndPoint];
  if (late_onset > Dur25 && complex.SetB[lead][kQrsEndElement] < QrsWidthOfForm(kMainForm) + Dur25) return true;

  const bool only_wide_beat = QrsOfComplex(kLatestComplex) <= QrsOfComplex() - Dur25 &&
                              QrsOfComplex(kPreviousComplex) <= QrsOfComplex() - Dur25;
  return only_wide_beat && (early_end > Dur25 || early_end + late_onset > Dur35);
}

/// Changed conduction widens all leads, a disturbance only some.
bool IsWideInFewLeadsOnly() {
  const int narrow = CountGoodLeads(StaysNarrow);
  const int good = CountGoodLeads([](int) { return true; });
  const bool few_good_leads = good <= LeadQuorumMajor && good < LeadCount;
  return narrow > LeadQuorum || (narrow == LeadQuorum && narrow > LeadQuorumMin && few_good_leads);
}

/// The QRS is wider and taller and begins with a delta wave. With few such leads it also takes a short PQ.
bool BeatShowsPreExcitation(CodeSet p_types) {
  if (QrsExcessOver(CurrentForm) <= 2) return false;
  const QrsComplex& complex = CurrentComplex();
  const FormRecord& form = FormTable[CurrentForm];
  const int taller = CountGoodLeads([&](int lead) {
    const int swing = complex.SetA[lead][kSwingElement];
    const int usual = form.SetA[lead][kSwingElement];
    return swing > 1.2 * usual && swing > usual + 40;
  });
  const int slurred = CountGoodLeads([&](int lead) {
    const int width = complex.SetB[lead][kQrsEndElement];
    return complex.SetC[lead][kNotchElement] == kSlurWidth && width > form.SetB[lead][kQrsEndElement] + 2 &&
           width > Dur90;
  });
  const int pq = BeatPQ[CurrentBeat];
  const bool short_pq = p_types.Has(PWaveTypes[CurrentBeat]) && pq > 0 && pq < PReferenceTable[kSinusP].RefPQ - 4;
  return taller > LeadQuorum && (slurred > LeadQuorum || (slurred == RescanQuorum && short_pq));
}

/// P types whose PQ can be compared with that of the sinus beats: not the low atrial one, whose PQ is short anyway. The
/// monitoring assigns no types 4 to 7.
constexpr CodeSet kComparablePTypes{kSinusP, kOtherAtrialP, 4};

void NameChangeFromMainForm() {
  if (ConductionChangeEstablished == 0 && BeatShowsPreExcitation(kComparablePTypes | 7)) {
    EctopyMarks[CurrentBeat] = kPreExcitation;
  } else {
    EctopyMarks[CurrentBeat] = LeansToOtherMainForm() ? int{ConductionCode} : kWorseConduction;
  }
}

/// A beat that stays wide is a variant of the changed form, or worse still.
void NameChangeFromChangedForm(const BeatEvidence& beat) {
  const bool stays_wide =
      QrsExcessOver(kChangedForm) > -2 || (QrsWidthOfForm(kMainForm) != 0 && QrsExcessOver(kMainForm) >= Dur25);
  if (!stays_wide) {
    EctopyMarks[CurrentBeat] = kNormalConduction;
  } else if (beat.change <= ClassLimit16 || (QrsExcessOver(kChangedForm) >= -Dur15 && ChangedFormIsWider())) {
    SetClass(kNormalBeat);
  } else {
    EctopyMarks[CurrentBeat] = kWorseConduction;
  }
}

bool IsTimelyBeatWithPreExcitation() {
  const bool on_time =
      HasGrade(kOnTimeGrade) && CurrentRR() > 0.92 * ReferenceRR && PreviousComplex().EarlyPairFlag == 0;
  const bool no_bundle_branch_block = CodeSet{kNormalConduction, kPreExcitation, kWorseConduction}.Has(ConductionCode);
  return on_time && CurrentForm == kMainForm && no_bundle_branch_block && BeatShowsPreExcitation(kComparablePTypes);
}

void ReviseConduction(const BeatEvidence& beat) {
  if (IsClass(kConductionBeat)) {
    if (MatchesCurrentFormOrNone() && IsWideInFewLeadsOnly()) {
      SetClass(kArtefactBeat);
    } else if (CurrentForm == kMainForm) {
      NameChangeFromMainForm();
    } else {
      NameChangeFromChangedForm(beat);
    }
  } else if (IsClass(kSupraventricularGroup | kUncertainVentricularBeat) && IsTimelyBeatWithPreExcitation()) {
    SetClass(kConductionBeat);
    EctopyMarks[CurrentBeat] = kPreExcitation;
  }
}

// ---- Short intervals that the previous beat explains

bool ResumesRhythmAfterVentricularBeat() {
  return HasClass(PreviousBeat, kVentricularGroup) &&
         (NextRR() < 1.15 * ReferenceRR || NextRR() < 1.08 * SecondNextRR());
}

/// The artefact didn't stand for a beat of the rhythm, so the interval from it means nothing.
bool ResumesRhythmAfterArtefact() {
  if (!HasClass(PreviousBeat, kArtefactBeat) || SecondPreviousBeat <= 0) return false;
  constexpr CodeSet kUntimelyClasses =
      kSupraventricularGroup | CodeSet{kArtefactBeat, kVentricularBeat, kUncertainVentricularBeat};
  const bool artefact_out_of_step = PreviousRR() > 1.05 * ReferenceRR || PreviousRR() < 0.85 * ReferenceRR ||
                                    HasClass(SecondPreviousBeat, kUntimelyClasses);
  return artefact_out_of_step && IsBetween(NextRR(), 0.85, 1.04, ReferenceRR);
}

// ---- The quality of the signal

bool IsWide() { return QrsExcessOver(CurrentForm) > Dur25 || QrsOfComplex() >= Dur90; }

/// A wide, early beat of a known form in a clean signal; a wedged one needs clean neighbours, too.
bool IsVentricularBeyondDoubt() {
  if (HasGrade(kOnTimeGrade) || !HasMatch(kFurtherFormMatch) || !IsWide() || NoiseMid() >= ScaledLimit160) return false;
  return !HasGrade(kWedgedGrades) || (NoiseMid() < ScaledLimit80 && NoiseMid(kLatestComplex) < ScaledLimit160 &&
                                      NoiseMid(kPreviousComplex) < ScaledLimit160);
}

/// Returns their number.
int DemoteUnsteadyLeads() {
  int unsteady = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!IsGoodLead(lead) || !LeadBaselineUnsteady(lead, 0.6F)) continue;
    CurrentComplex().LeadCodes[lead] = kUnsteadyLead;
    ++unsteady;
  }
  if (unsteady > 0) SummarizeComplexNoise(kCurrentComplex);
  return unsteady;
}

/// A moving baseline deforms the complex: the class goes one step down, unless a known form or the timing holds it.
ClassChoice ClassOnUnsteadyBaseline() {
  if (IsClass({kSupraventricularBeat, kLateBeat})) {
    if (!HasGrade({kInterpolatedGrade, kCompensatedGrade, kLongNextRRGrade})) return kArtefactBeat;
    if (!HasMatch(kCurrentFormMatch)) return kSupraventricularVariantBeat;
  } else if (IsClass(kConductionBeat)) {
    if (HasMatch(kCurrentFormMatch) || (HasMatch(kNoFormMatch) && NoiseMid() > ScaledLimit400)) return kArtefactBeat;
  } else if (IsClass(kVentricularBeat) && !HasMatch(kFurtherFormMatch)) {
    return kUncertainVentricularBeat;
  } else if (IsClass(kUncertainVentricularBeat) && !HasMatch(kFurtherFormMatch)) {
    if (HasGrade({kOnTimeGrade, kWithinQtGrade, kOverlongPauseGrade})) return kArtefactBeat;
    if (HasMatch(kCurrentFormMatch) && BestFormAgainstCurrent().Margin() > EctopicFormMargin) {
      return kSupraventricularBeat;
    }
    if (NoiseMid() > ScaledLimit800) return kArtefactBeat;
  }
  return std::nullopt;
}

void ReviseByBaseline(const BeatEvidence& beat) {
  const int unsteady = DemoteUnsteadyLeads();
  if (unsteady > LeadQuorumMin && (unsteady + beat.disturbed_leads > LeadQuorum || IsClass(kConductionBeat))) {
    SetClass(ClassOnUnsteadyBaseline());
  }
}

// ---- Normal beats of an odd form

/// A wide beat of a further form, or of that of the ventricular beat before it, where no conduction is known to vary.
bool IsOverlookedVentricularBeat(const BeatEvidence& beat) {
  const bool odd = beat.changed_leads >= ClassQuorum || HasMatch(kNoFormMatch) || MatchesFurtherForm();
  const bool rather_changed_than_disturbed = beat.changed_leads + beat.wider_leads > beat.UnusableLeads();
  const bool plain_rhythm = ConductionCode == kNormalConduction && CurrentRR() < Dur2000;
  if (!odd || !rather_changed_than_disturbed || !IsWide() || !plain_rhythm) return false;

  if (!HasGrade(kOnTimeGrade)) return MatchesFurtherForm() || RepeatsVentricularBeat();
  return MatchesFurtherForm() && beat.changed_leads >= WeakLeadScoreLimit &&
         HasOtherMark(CurrentBeat, kConductionSignsMark);
}

/// A noisy complex that is unlike the form and unlike the beat before it.
bool IsOverlookedArtefact(const BeatEvidence& beat) {
  const bool odd = beat.changed_leads >= ClassQuorum || HasMatch(kNoFormMatch);
  const int findings = beat.changed_leads + beat.wider_leads + beat.SuspectLeads();
  const bool in_most_leads = (ConductionCode == kNormalConduction && findings >= WeakLeadScoreLimit) ||
                             (CurrentForm == kMainForm && HasMatch(kNoFormMatch) && findings > WeakLeadScoreLimit);
  const bool stands_alone =
      !IsLikePrevious() && HasOtherClass(PreviousBeat, kVentricularGroup | CodeSet{kConductionBeat, kParasystolicBeat});
  return NoiseNear() > ScaledLimit320 && odd && in_most_leads && stands_alone &&
         (beat.change > ClassLimit16 || NoiseMid() > ScaledLimit320);
}

}  // namespace

void ReviseClassWithoutPacemaker(const BeatEvidence& beat) {
  ReviseConduction(beat);
  if (IsClass(kSupraventricularGroup) && ResumesRhythmAfterVentricularBeat()) SetClass(kNormalBeat);
  if (IsClass(kSupraventricularGroup | kLateBeat) && ResumesRhythmAfterArtefact()) SetClass(kNormalBeat);
  if (IsClass(kUncertainVentricularBeat) && IsVentricularBeyondDoubt()) SetClass(kVentricularBeat);
  ReviseByBaseline(beat);

  // Only with the higher amplitude classes do normal beats get a second look.
  if (!IsClass(kNormalBeat) || PacientInfo.VHFlag <= 3) return;
  if (IsOverlookedVentricularBeat(beat)) {
    SetClass(kUncertainVentricularBeat);
  } else if (IsOverlookedArtefact(beat)) {
    SetClass(kArtefactBeat);
  }
}

}  // namespace ecg::classifier
