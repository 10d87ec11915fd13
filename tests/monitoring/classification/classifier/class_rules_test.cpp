/*
 * Checks which class and mark the classifier gives to a beat, depending on its timing, form, noise
 * and neighbours. A case is a list of steps: the first sets up clean beats, the others change the
 * global state around the current beat, and then the classifier runs and its results are read from
 * BeatClasses and EctopyMarks. The tests towards the end call single revisions directly, with the
 * class set by hand. The state is shared, so a case depends on its first step to start afresh.
 */
#include "monitoring/classification/classifier/class_rules.h"

#include <gtest/gtest.h>

#include <functional>
#include <initializer_list>

#include "monitoring/current_beat.h"
#include "support/clean_beats.h"

namespace ecg::classifier {
namespace {

using Step = std::function<void()>;

// ---- What a case is made of

Step Around(int current, int next) {
  // Seven intervals, with 200 as the usual one; the two given values are the fifth and the sixth.
  return [=] { StartCleanBeats(3, {200, 200, 200, 200, current, next, 200}); };
}
Step After(int beat_class) {
  return [=] { BeatClasses[PreviousBeat] = beat_class; };
}
Step Match(int status) {
  return [=] { CurrentComplex().MatchStatus = status; };
}
Step Qrs(int width) {
  return [=] { CurrentComplex().Measures[kQrsMeasure] = width; };
}
Step NoisyLead(int lead) {
  return [=] { CurrentComplex().LeadCodes[lead] = kNoisyLead; };
}
Step PType(int type) {
  return [=] { PWaveTypes[CurrentBeat] = type; };
}

/// Wide, and in all leads unlike the main form and the neighbours.
void OtherForm() {
  QrsComplex& complex = CurrentComplex();
  complex.MatchStatus = kNoFormMatch;
  complex.FormMatches[kMainForm].Similarity = 10;
  complex.FormMatches[kMainForm].Difference = 300;
  complex.Measures[kQrsMeasure] = 35;
  // Uses LeadCount, so the beats must have been set up by an earlier step.
  for (int lead = 1; lead <= LeadCount; ++lead) {
    GradeLeadAsChanged(lead);
    complex.SetB[lead][kQrsEndElement] = 35;
  }
}
void LikeNeighbours() {
  // A form shared by the whole window speaks against a single ectopic beat: a very early beat of
  // another form is ventricular on its own, but only uncertain after this step.
  for (QrsComplex& complex : ComplexWindow) complex.SameAsPrevious = 1;
}
/// As after the patient has turned over.
void SlightlyOtherForm() {
  // The difference is just 20 above the similarity, where OtherForm has 300 against 10.
  CurrentComplex().MatchStatus = kNoFormMatch;
  CurrentComplex().FormMatches[kMainForm].Difference = CurrentComplex().FormMatches[kMainForm].Similarity + 20;
}
void ChangedInOneLead() { GradeLeadAsChanged(1); }
void UnlikeNeighbours() {
  for (int lead = 1; lead <= LeadCount; ++lead) CurrentComplex().SetB[lead][kQrsEndElement] = 35;
}
void SomeNoise() { CurrentComplex().ComplexNoiseSumNear.Fill(20); }
void AllLeadsNoisy() { CurrentComplex().ComplexNoiseMaxNear.Fill(100); }
void MovingBaseline() {
  for (int lead = 1; lead <= LeadCount; ++lead) CommonOnsetSlope[lead][kFromPreviousBeat] = 0.7F;
}
void DeltaWaves() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    CurrentComplex().SetC[lead][kNotchElement] = kSlurWidth;
    CurrentComplex().SetA[lead][kSwingElement] = 200;
  }
}
void ChangedFormIsCurrent() {
  // Has to follow OtherForm, whose match to the main form is copied here. Against this form's
  // width of 36 a beat of 35 is normal, while one of 20 becomes a conduction beat.
  FormTable[kChangedForm] = FormTable[kMainForm];
  FormTable[kChangedForm].Measures[kQrsMeasure] = 36;
  CurrentForm = kChangedForm;
  CurrentComplex().FormMatches[kChangedForm] = CurrentComplex().FormMatches[kMainForm];
}
void Pacemaker() { PacemakerFlag = 1; }

struct Case {
  const char* what;
  std::vector<Step> steps;
  int beat_class;
  int mark = kNoMark;
};

void ExpectClasses(std::initializer_list<Case> cases, const Step& classify) {
  for (const Case& c : cases) {
    // The order matters: the first step replaces what the case before has left, and a later step
    // overrides an earlier one, as Qrs(22) does with the 35 of OtherForm.
    for (const Step& step : c.steps) step();
    classify();
    EXPECT_EQ(BeatClasses[CurrentBeat], c.beat_class) << c.what;
    EXPECT_EQ(EctopyMarks[CurrentBeat], c.mark) << c.what;
  }
}

void GradeAndClassify() {
  // The reference interval comes first, so that the beat is classified with an up-to-date one.
  UpdateReferenceRR();
  ClassifyComplex();
}

// ---- From the intervals and the graded leads to the class

TEST(BeatClassifier, BeatsOnTime) {
  const Step on_time = Around(200, 200);
  const Step two_leads = [] { StartCleanBeats(2, std::vector<int>(7, 200)); };
  // Neighbouring cases often differ in one step. Noise in one of two leads leaves a normal beat,
  // noise in both makes an artefact; a small change is normal if the neighbours share it and an
  // artefact if this beat stands alone. With 195 before and 240 behind it, a beat is barely early
  // but has a pause, which makes another form ventricular. A class set beforehand is kept.
  ExpectClasses(
      {
          {"normal", {on_time}, kNormalBeat},
          {"noise", {on_time, AllLeadsNoisy}, kArtefactBeat},
          {"in one of two leads", {two_leads, NoisyLead(1), UnlikeNeighbours}, kNormalBeat},
          {"in both", {two_leads, NoisyLead(1), NoisyLead(2)}, kArtefactBeat},
          {"all beats have changed a little", {on_time, SlightlyOtherForm}, kNormalBeat},
          {"this one alone", {on_time, SlightlyOtherForm, UnlikeNeighbours}, kArtefactBeat},
          {"all, in some noise", {on_time, ChangedInOneLead, SomeNoise}, kNormalBeat},
          {"this one alone, in noise", {on_time, ChangedInOneLead, SomeNoise, UnlikeNeighbours}, kArtefactBeat},
          {"another form in a series", {on_time, OtherForm, LikeNeighbours}, kConductionBeat, kWorseConduction},
          {"with delta waves", {on_time, OtherForm, LikeNeighbours, DeltaWaves}, kConductionBeat, kPreExcitation},
          {"late in the cycle, with a pause", {Around(195, 240), OtherForm}, kVentricularBeat},
          {"escape beat", {Around(400, 400), OtherForm}, kVentricularBeat},
          {"narrow again", {on_time, OtherForm, LikeNeighbours, ChangedFormIsCurrent, Qrs(20)}, kConductionBeat},
          {"still wide", {on_time, OtherForm, LikeNeighbours, ChangedFormIsCurrent}, kNormalBeat},
          {"a class from the driver stays", {on_time, [] { SetClass(kLateBeat); }}, kLateBeat},
      },
      GradeAndClassify);
}

TEST(BeatClassifier, EarlyBeats) {
  // 172 is early against 200, and 172 + 212 = 384 falls short of two usual intervals, so the pause
  // doesn't make up for it.
  const Step early = Around(172, 212);
  ExpectClasses(
      {
          {"another form", {early, OtherForm}, kVentricularBeat},
          {"but narrow", {early, OtherForm, Qrs(22)}, kUncertainVentricularBeat},
          {"without a P wave", {early, PType(kNoPWave)}, kSupraventricularBeat},
          {"with an unconfirmed one", {early, PType(kSinusP)}, kSupraventricularVariantBeat},
          {"with the usual one", {early, [] { BeatPRecurrence[CurrentBeat] = kLikeRecentP; }}, kNormalBeat},
      },
      [] {
        GradeAndClassify();
        // The grade is checked as well, because beats with other timing can get the same class.
        EXPECT_EQ(TimingGrade, kEarlyGrade);
      });
}

TEST(BeatClassifier, WedgedBeats) {
  // 100 + 105 is about one usual interval, so the beat sits between two others and hardly delays
  // the next.
  const Step interpolated = Around(100, 105);
  // Two of the three leads are noisy, so the form can be judged in only one.
  const Step unlike_any_form = [] { CurrentComplex().LeadCodes[1] = CurrentComplex().LeadCodes[2] = kNoisyLead; };
  ExpectClasses(
      {
          {"another form", {interpolated, OtherForm}, kVentricularBeat},
          {"the main form", {interpolated}, kSupraventricularBeat},
          {"most leads disturbed", {interpolated, OtherForm, unlike_any_form}, kArtefactBeat},
      },
      [] {
        GradeAndClassify();
        EXPECT_EQ(TimingGrade, kInterpolatedGrade);
      });
}

TEST(BeatClassifier, BeatsWithAPause) {
  // 130 + 270 is exactly two usual intervals: the pause makes up for the early beat, as 172 + 228
  // does below.
  const Step very_early = Around(130, 270);
  ExpectClasses(
      {
          {"the main form", {very_early}, kSupraventricularBeat},
          {"another form", {very_early, OtherForm}, kVentricularBeat},
          {"on a moving baseline", {very_early, OtherForm, MovingBaseline}, kUncertainVentricularBeat},
          {"the other main form", {Around(172, 228), OtherForm, Match(kOtherMainFormMatch)}, kConductionBeat},
          {"like two normal beats", {very_early, OtherForm, LikeNeighbours}, kUncertainVentricularBeat},
      },
      GradeAndClassify);
}

TEST(BeatClassifier, PatientsWithAPacemaker) {
  const Step on_time = Around(200, 200);
  // The first two cases differ only in the match with the other main form, which confirms the
  // pacing. The early beat has the intervals of very_early above, which give a supraventricular
  // beat there; during ventricular pacing it stays normal.
  ExpectClasses(
      {
          {"the paced form", {on_time, Pacemaker, OtherForm, LikeNeighbours, Match(kOtherMainFormMatch)}, kPacedBeat},
          {"another wide form", {on_time, Pacemaker, OtherForm, LikeNeighbours}, kUnconfirmedPacedBeat},
          {"early while paced", {Around(130, 270), Pacemaker, [] { AtrialState = kVentricularPacing; }}, kNormalBeat},
      },
      GradeAndClassify);
}

TEST(BeatClassifier, BeatOfAFastRunIsVentricularWithoutRevision) {
  // OtherForm sets a width of 35, which Qrs then narrows to 22, a width that leaves the beat
  // uncertain in EarlyBeats. Behind a ventricular beat and with intervals of 80 it has to be
  // ventricular all the same.
  for (const Step& step : {Around(80, 80), Step(OtherForm), Qrs(22), After(kVentricularBeat)}) step();
  CurrentComplex().SameAsPrevious = 1;
  CurrentComplex().EarlyPairFlag = 1;
  GradeAndClassify();
  EXPECT_EQ(BeatClasses[CurrentBeat], kVentricularBeat) << "a revision would doubt so narrow a beat";
  EXPECT_EQ(CurrentComplex().MatchStatus, kFurtherFormMatch);
  EXPECT_EQ(EctopicFormMargin, kNoMargin);
}

TEST(BeatClassifier, OneLeadIsEnoughForAnotherForm) {
  StartCleanBeats(1, {200, 200, 200, 200, 172, 212, 200});
  OtherForm();
  GradeAndClassify();
  EXPECT_EQ(BeatClasses[CurrentBeat], kVentricularBeat);
}

TEST(BeatClassifier, PreExcitationNeedsADeltaWave) {
  for (const bool slurred : {false, true}) {
    StartCleanBeats(2, {200, 200, 200, 200, 200, 200, 200});
    OtherForm();
    LikeNeighbours();
    DeltaWaves();
    // Both passes have a PQ of 30 against a reference of 40 and differ in the notch alone, so a
    // short PQ by itself must not count as pre-excitation.
    if (!slurred) CurrentComplex().SetC[1][kNotchElement] = CurrentComplex().SetC[2][kNotchElement] = 0;
    PWaveTypes[CurrentBeat] = kSinusP;
    PReferenceTable[kSinusP].RefPQ = 40;
    BeatPQ[CurrentBeat] = 30;
    GradeAndClassify();
    EXPECT_EQ(EctopyMarks[CurrentBeat], slurred ? kPreExcitation : kWorseConduction);
  }
}

// ---- Single revisions

TEST(BeatClassifier, RippleNeedsALeadThatShowsIt) {
  for (const int leads : {2, 3}) {
    StartCleanBeats(leads, {200, 200, 200, 200, 130, 270, 200});
    CurrentComplex().LeadCodes[1] = CurrentComplex().LeadCodes[2] = kNoisyLead;
    // With two leads, lead 3 lies beyond LeadCount and both others are noisy, so no lead can show
    // the ripple and the class stays. With three, lead 3 shows a noise of 20 against a swing of
    // 40, and the beat becomes an artefact.
    CurrentComplex().SetA[3][kSwingElement] = 40;
    CurrentComplex().ComplexNoiseMaxNear[3] = 20;
    SetClass(kUncertainVentricularBeat);
    ReviseClass({.disturbed_leads = 2});
    EXPECT_EQ(BeatClasses[CurrentBeat], leads == 3 ? kArtefactBeat : kUncertainVentricularBeat);
  }
}

TEST(BeatClassifier, CycleBetweenPeriodicPausesBecomesTheReference) {
  StartCleanBeats(3, {400, 400, 400, 400, 200, 400, 200});
  // The current interval of 200 looks early against this reference. But beat 3 is marked as a
  // periodic pause of 400, so the revision takes 200 for the real cycle: the beat becomes normal
  // and the reference 200.
  ReferenceRR = 400;
  PauseHistoryBeat[1] = 4;
  PauseHistoryBeat[2] = 3;
  PauseHistoryRR[2] = 400;
  PeriodicPauseMarks[3] = 1;
  SetClass(kSupraventricularBeat);
  ReviseClass({});
  EXPECT_EQ(BeatClasses[CurrentBeat], kNormalBeat);
  EXPECT_EQ(ReferenceRR, 200);
}

TEST(BeatClassifier, PreviousBeatFollowsOneOfItsForm) {
  struct Pair {
    int previous, current, revised_previous;
  };
  const Pair pairs[]{
      {kVentricularBeat, kNormalBeat, kUncertainVentricularBeat},
      {kAberrantBeat, kNormalBeat, kUncertainVentricularBeat},
      {kUncertainVentricularBeat, kNormalBeat, kNormalBeat},
      {kUncertainVentricularBeat, kVentricularBeat, kVentricularBeat},
  };
  for (const Pair& pair : pairs) {
    // The beats are set up anew for each pair, because the revision changes the class of the
    // previous beat.
    Around(200, 200)();
    CurrentComplex().SameAsPrevious = 1;
    PreviousComplex().Measures[kQrsMeasure] = 35;
    BeatClasses[PreviousBeat] = pair.previous;
    SetClass(pair.current);
    // Two beats of one form should have classes that fit. A ventricular or aberrant beat before a
    // normal one becomes uncertain, and an uncertain one takes the class of the beat behind it.
    ReconcileWithPreviousBeat({});
    EXPECT_EQ(BeatClasses[PreviousBeat], pair.revised_previous) << pair.previous << " before " << pair.current;
  }
}

}  // namespace
}  // namespace ecg::classifier
