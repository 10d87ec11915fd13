/*
 * Assigns a class to the beat under analysis by collecting one BeatEvidence and passing it through
 * rules that write into BeatClasses. The two form margins are set before the lead features,
 * because ComputeFormFeatures reads them. With a pacemaker, TimingGrade and MatchStatus may be
 * corrected next, since both steer which rules apply. ChooseClass looks for a fast ventricular
 * run, then for an artefact, and only after that lets the timing pick the rules. A final answer
 * ends the work; any other goes through the revisions, which build on each other's class.
 */
#include "monitoring/classification/classifier/class_rules.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/measurement/interbeat_noise.h"
#include "recording/working_files.h"

namespace ecg::classifier {
namespace {

// ---- The evidence

int MarginIfCompared(int form) {
  // Similarity and Difference both at zero stand for a form that was not compared. kNoMargin keeps
  // it from passing as a match that is neither good nor bad.
  const FormMatchRecord& match = CurrentComplex().FormMatches[form];
  return match.Similarity == 0 && match.Difference == 0 ? kNoMargin : match.Margin();
}

void TakeMargins(BeatEvidence& beat) {
  const QrsComplex& complex = CurrentComplex();
  // Has to run before AlternateForm is read below.
  RenewAlternateForm();
  CurrentFormMargin = complex.FormMatches[CurrentForm].Margin();
  // A BestFurtherForm below 1 means that there is none, so it must not be used as an index.
  EctopicFormMargin = complex.BestFurtherForm < 1 ? kNoMargin : MarginIfCompared(complex.BestFurtherForm);
  beat.other_form_margin = MarginIfCompared(AlternateForm);
  beat.best_form_margin = complex.BestMatch().Margin();
}

void TakeLeadFeatures(BeatEvidence& beat) {
  LeadFeatureCounts.Fill(0);
  LeadChangeScoreSum = 0;
  LeadChangeScoreSumAdj = 0;
  ComputeFormFeatures(CurrentForm);

  beat.changed_leads = LeadFeatureCounts[kChangedLeads];
  beat.similar_leads = LeadFeatureCounts[kSimilarLeads];
  beat.disturbed_leads = LeadFeatureCounts[kDisturbedLeads];
  beat.left_out_leads = LeadFeatureCounts[kLeftOutLeads];
  beat.wider_leads = LeadFeatureCounts[kWiderLeads];
  beat.clean_changed_leads = LeadFeatureCounts[kCleanChangedLeads];
  beat.disturbed_looking_leads = LeadFeatureCounts[kDisturbedLookingLeads];
  beat.quiet_good_leads = LeadFeatureCounts[kQuietGoodLeads];
  beat.narrower_leads = LeadFeatureCounts[kNarrowerLeads];
  beat.spike_leads = QrsOfComplex() < Dur90 ? beat.narrower_leads : 0;
  beat.dropped_leads = CurrentComplex().DroppedLeadCount;
  beat.change = LeadChangeScoreSumAdj;
  beat.change_with_narrowing = LeadChangeScoreSum;

  // Two disturbed leads, one left out and three that only look disturbed give 3 + 0.5 * 3 = 4.5.
  beat.disturbance = beat.UnusableLeads() + 0.5F * beat.disturbed_looking_leads;
  // A lead that has come off for good says nothing against this beat.
  const bool dropped_only_here =
      beat.dropped_leads > LatestComplex().DroppedLeadCount && beat.dropped_leads > PreviousComplex().DroppedLeadCount;
  // All dropped leads are added, not just the additional ones: 3 here against 1 in each neighbour
  // add 3.
  if (dropped_only_here) beat.disturbance += beat.dropped_leads;
}

BeatEvidence GatherEvidence() {
  BeatEvidence beat;
  TakeMargins(beat);
  TakeLeadFeatures(beat);
  SummarizeComplexNoise(kCurrentComplex);
  beat.swing_leads = CountGoodLeads([](int lead) { return CurrentComplex().LeadCodes[lead] == kSwingLead; });
  return beat;
}

/// The beat and at least two of the four before it end a slow cycle with a clear sinus P wave.
bool FollowsSinusPWaves() {
  const auto has_clear_p = [](int beat) { return PWaveTypes[beat] == kSinusP && PProminence(beat) > 20; };
  // A BeatCount of at least 6 keeps the loop below at existing beats: with 6 it visits beats 4
  // down to 1.
  if (TimingGrade > kEarlyGrade || BeatCount <= 5 || !has_clear_p(CurrentBeat) || CurrentRR() <= Dur800) return false;
  int count = 0;
  for (int beat = PreviousBeat; beat >= BeatCount - 5; --beat) {
    if (has_clear_p(beat) && BeatRR[beat] > Dur800) ++count;
  }
  return count >= 2;
}

// ---- Patients with a pacemaker

/// The patient's own beat comes ahead of the stimulus by nature.
bool IsOwnBeatInPacedRhythm(const BeatEvidence& beat) {
  const bool may_be_paced =
      HasMatch(kCurrentFormMatch) || HasMatch(kFurtherOverMainMatch) || HasMatch(kEitherMainFormMatch);
  const bool after_paced_beat = HasClass(PreviousBeat, kPacedBeat) && BeatSubtype[PreviousBeat] >= kVentricularPacing;
  if (CurrentForm != kChangedForm || may_be_paced || !after_paced_beat) return false;

  // The patient's own form may trail the best further form, but by less than this tolerance. A
  // sinus P wave makes an own beat more likely and so allows the wider one.
  const int tolerance = PWaveTypes[CurrentBeat] == kSinusP ? MatchLimit232 : MatchLimit145;
  return beat.other_form_margin > -MatchLimit145 && beat.other_form_margin > EctopicFormMargin - tolerance;
}

void AllowForPacemaker(const BeatEvidence& beat) {
  if (IsOwnBeatInPacedRhythm(beat)) {
    // This comes first: an own beat is on time afterwards, so the test below leaves its status
    // alone.
    TimingGrade = kOnTimeGrade;
    TimingFactor = 1.0F;
  }
  // Pacemakers don't come early, and ventricular beats look much like paced ones.
  const bool matches_paced_form = CurrentForm == kMainForm ? LeansToOtherMainForm() : HasMatch(kCurrentFormMatch);
  if (!HasGrade(kOnTimeGrade) && matches_paced_form && CurrentComplex().FormMatches[kChangedForm].Difference > 100) {
    // Without the status of a main form, the beat is weighed by the later rules as one of unknown
    // form, and can become ventricular.
    CurrentComplex().MatchStatus = kNoFormMatch;
  }
}

// ---- Fast ventricular runs: their intervals are all short, and each beat looks like noise around the next

bool ShowsSwings(const BeatEvidence& beat) { return beat.swing_leads > LeadQuorumMin || SwingSlotMode > 0; }

bool MayBeVentricularRun(const BeatEvidence& beat) {
  if (RepeatsVentricularBeat() && CurrentRR() < Dur500) return true;
  if (beat.swing_leads > LeadQuorumMin && SwingSlotMode > 0) return true;
  const bool readable = NoiseMid() <= ScaledLimit640 && NoiseWide() <= ScaledLimit800;
  return readable && !HasMatch(kCurrentFormMatch) && !HasMatch(kOtherMainFormMatch) &&
         FurtherFormPrevailsOver(kMainForm, CurrentFormMargin) &&
         FurtherFormPrevailsOver(kChangedForm, beat.other_form_margin);
}

bool IsBeatOfVentricularRun(const BeatEvidence& beat) {
  const bool in_fast_run =
      CurrentComplex().EarlyPairFlag != 0 &&
      (LatestComplex().EarlyPairFlag != 0 || HasClass(PreviousBeat, {kVentricularBeat, kAberrantBeat}));
  if (!in_fast_run || !MayBeVentricularRun(beat)) return false;

  // Half of the leads are enough: a loose electrode can disturb one of two, or five of twelve.
  const bool changed =
      2 * beat.changed_leads >= LeadCount || 2 * beat.wider_leads >= LeadCount || beat.change >= ClassLimit36;
  // If nearly all leads are narrower and the QRS lasts 100 ms at most, only the swings can still
  // make the beat part of a run.
  const bool not_narrow = beat.narrower_leads < LeadFactor10 || QrsOfComplex() > Dur100;
  return (changed && not_narrow && beat.disturbance < LeadFactor10) ||
         (ShowsSwings(beat) && CurrentFormMargin < EctopicFormMargin);
}

void MakeVentricularBeatOfRun() {
  SetClass(kVentricularBeat);
  CurrentComplex().MatchStatus = kFurtherFormMatch;
  MatchRecordToForms();
  // When no form fits, the margin and BestFurtherForm keep their values. Otherwise both change
  // together, since the margin has to be that of the form named there.
  if (BestRecordForm < 1) return;
  EctopicFormMargin = RecordFormMatches[BestRecordForm].Margin();
  CurrentComplex().BestFurtherForm = BestRecordForm;
}

// ---- All other beats

/// All leads are disturbed, whenever the complex has come.
bool IsPlainArtefact(const BeatEvidence& beat) {
  if (beat.disturbance >= LeadCount) return true;
  if (LeadCount <= 1 || !HasMatch(kNoFormMatch) || beat.best_form_margin >= -ScaledLimit400) return false;

  const bool amid_early_complexes = HasClass(PreviousBeat, kVentricularGroup | kSupraventricularBeat) &&
                                    CurrentRR() < 0.85 * ReferenceRR && NextRR() < 0.85 * ReferenceRR;
  // Between early complexes, leads that only look disturbed count too. With a ReferenceRR of 100,
  // both intervals have to be below 85 for that.
  const int bad_leads = amid_early_complexes ? beat.SuspectLeads() : beat.UnusableLeads();
  return bad_leads + beat.dropped_leads >= LeadFactor10;
}

ClassState ChooseClass(BeatEvidence& beat) {
  // The beats of a run disturb each other's signal, so the artefact test could catch them if it
  // came first.
  if (IsBeatOfVentricularRun(beat)) {
    MakeVentricularBeatOfRun();
    return ClassState::kFinal;
  }
  if (!ShowsSwings(beat) && (IsClass(kArtefactBeat) || IsPlainArtefact(beat))) {
    SetClass(kArtefactBeat);
    return ClassState::kOpenToRevision;
  }

  beat.in_basic_rhythm = FollowsSinusPWaves();
  if (HasGrade(kWedgedGrades)) return ClassifyWedgedBeat(beat);
  if (HasGrade(kOnTimeGrade)) {
    ClassifyOnTimeBeat(beat);
  } else if (HasGrade({kEarlyGrade, kOverlongPauseGrade})) {
    ClassifyEarlyBeat(beat);
  } else if (HasGrade({kCompensatedGrade, kLongNextRRGrade})) {
    ClassifyBeatWithPause(beat);
  }
  return ClassState::kOpenToRevision;
}

void Classify() {
  BeatEvidence beat = GatherEvidence();
  if (PacemakerFlag != 0) AllowForPacemaker(beat);
  if (ChooseClass(beat) == ClassState::kFinal) return;

  ReviseClass(beat);
  if (PacemakerFlag != 0) {
    ReviseClassWithPacemaker(beat);
  } else {
    ReviseClassWithoutPacemaker(beat);
  }
  ReconcileWithPreviousBeat(beat);
}

}  // namespace
}  // namespace ecg::classifier

void ecg::ClassifyComplex() { classifier::Classify(); }
