/*
 * Checks the rules that settle the class of a beat after its first classification, by calling one
 * stage at a time on tables filled by hand. In a pass, the pacing stage hands over to the
 * classifier, which leads to the artefact retest and then to the refinement, and a settled beat
 * goes on to learning. A stage reads and writes the same global tables and returns the next stage,
 * so most tests check both. SetIntervals takes five intervals in the order of time, the third
 * being the beat's own, and SetClasses ends with the beat under analysis. The rhythm is started
 * again for each case, as the stages leave their changes behind.
 */
#include "monitoring/detection/complex_search.h"
#include "monitoring/driver/analysed_beat.h"
#include "monitoring/driver/analysis/beat_analysis.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/pacing/pacing_state.h"

namespace ecg::driver::analysed_beat {
namespace {

// ---- Pacing and conduction

TEST(PacedBeatSettling, BeatWithoutSignsOfPacingGoesOnByItsClass) {
  // Without a pacemaker even an artefact goes straight to the classifier. With one, an artefact is
  // withdrawn when the next interval is 149 and kept at 150; its own interval is 100 in both
  // cases.
  const struct {
    int pacemaker, beat_class, next_rr;
    Stage stage;
  } cases[]{{0, kArtefactBeat, 149, Stage::kClassifyCurrentBeat},
            {1, kNormalBeat, 149, Stage::kClassifyCurrentBeat},
            {1, kEarlyPacedBeat, 149, Stage::kLearnFromBeat},
            {1, kArtefactBeat, 149, Stage::kWithdrawCurrentBeat},
            {1, kArtefactBeat, 150, Stage::kLearnFromBeat}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    PacemakerFlag = c.pacemaker;
    SetIntervals({200, 200, 100, c.next_rr, 200});
    SetClasses({c.beat_class});
    CurrentComplex().MatchStatus = kNoFormMatch;
    CurrentComplex().LeadCodes.Fill(kMissingLead);
    EXPECT_EQ(AnalyzePWavesAndPacing(), c.stage) << c.beat_class;
  }
}

TEST(PacedBeatSettling, OnlyASureExtrasystoleOverrulesTheStimuli) {
  for (const bool in_fast_run : {false, true}) {
    StartSteadyRhythm();
    PacemakerFlag = 1;
    SetIntervals({200, 100, 100, 100, 200});
    SetClasses({kVentricularBeat, kPseudofusionBeat});
    BeatSubtype[CurrentBeat] = kDualPacing;
    QrsComplex& complex = CurrentComplex();
    complex.MatchStatus = kFurtherFormMatch;
    complex.FormMatches[kMainForm].Difference = 2000;
    // The early pair, the swing mode and the swing codes are raised together. Without them the
    // same foreign form at the same intervals leaves the paced class as it was.
    complex.EarlyPairFlag = SwingSlotMode = in_fast_run;
    complex.LeadCodes.Fill(in_fast_run ? kSwingLead : kMissingLead);

    EXPECT_EQ(AnalyzePWavesAndPacing(), Stage::kLearnFromBeat);
    EXPECT_EQ(BeatClasses[CurrentBeat], in_fast_run ? kVentricularBeat : kPseudofusionBeat);
  }
}

TEST(PacedBeatSettling, TwoLikeBeatsUnlikeThePacedFormGiveTheOwnForm) {
  for (const int rr : {150, 151}) {
    StartSteadyRhythm();
    PacemakerFlag = 1;
    CurrentForm = kChangedForm;
    SetIntervals({200, 200, rr, 200, 200});
    SetClasses({kUncertainVentricularBeat, kNormalBeat});
    CurrentComplex().MatchStatus = kNoFormMatch;
    CurrentComplex().SameAsPrevious = 1;
    // One above the margin, so the beat is just different enough from the paced form.
    CurrentComplex().FormMatches[kChangedForm].Difference = MatchScoreMargin + 1;

    EXPECT_EQ(AnalyzePWavesAndPacing(), Stage::kClassifyCurrentBeat);
    // At an interval of 151 the pair is taken as the patient's own rhythm: the main form is
    // filled, both main forms are in use, and the earlier beat loses its ventricular class. At 150
    // nothing is changed, though the next stage is the same.
    EXPECT_EQ(BothMainForms, rr > 150);
    EXPECT_EQ(FormTable[kMainForm].FormLeadCodes[1] != 0, rr > 150);
    EXPECT_EQ(BeatClasses[PreviousBeat], rr > 150 ? kNormalBeat : kUncertainVentricularBeat);
  }
}

TEST(ConductionRuns, TwoBeatsOfTheOtherFormAreMarkedAndThreeSwitch) {
  // The current and the next complex have the other form, so the previous beat decides between two
  // and three. It counts by its form or by its class as a conduction beat, but not when its own
  // interval is only 100.
  const struct {
    int previous_rr, previous_status, previous_class;
    Stage stage;
  } cases[]{{200, kCurrentFormMatch, kNormalBeat, Stage::kLearnFromBeat},
            {200, kOtherMainFormMatch, kNormalBeat, Stage::kJudgeNoiseAndPause},
            {200, kNoFormMatch, kConductionBeat, Stage::kJudgeNoiseAndPause},
            {100, kOtherMainFormMatch, kNormalBeat, Stage::kLearnFromBeat}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    ConductionChangeEstablished = 1;
    ConductionCode = kRightBundleBranchBlock;
    SetIntervals({200, c.previous_rr, 200, 200, 200});
    SetClasses({c.previous_class, kNormalBeat});
    CurrentComplex().MatchStatus = LatestComplex().MatchStatus = kOtherMainFormMatch;
    PreviousComplex().MatchStatus = c.previous_status;

    EXPECT_EQ(ClassifyCurrentBeat(), c.stage);
    // In the remaining cases the present form is switched, so no mark is expected on the single
    // beat.
    if (c.stage != Stage::kLearnFromBeat) continue;
    EXPECT_EQ(BeatClasses[CurrentBeat], kConductionBeat);
    EXPECT_EQ(EctopyMarks[CurrentBeat], kRightBundleBranchBlock);
  }
}

TEST(ConductionRuns, RunOfConductionBeatsSwitchesOnlyBetweenKnownForms) {
  for (const int established : {0, 1}) {
    StartSteadyRhythm();
    ConductionChangeEstablished = established;
    ConductionCode = established != 0 ? kRightBundleBranchBlock : kNormalConduction;
    // Two conduction beats come before this one, and all three complexes match the other main
    // form. With an established change the run switches the form and the count returns to 0;
    // without it the beat is merely counted and goes on to the retest.
    SetClasses({kConductionBeat, kConductionBeat, kNormalBeat});
    CurrentComplex().FormMatches[kChangedForm].Similarity = 500;
    CurrentComplex().ComplexNoiseTotalWide = ScaledLimit320;  // too much for a switch before the classifier
    for (const int place : {kCurrentComplex, kPreviousComplex, kSecondPreviousComplex}) {
      ComplexWindow[place].MatchStatus = kOtherMainFormMatch;
    }

    EXPECT_EQ(ClassifyCurrentBeat(), established != 0 ? Stage::kJudgeNoiseAndPause : Stage::kRetestArtefact);
    EXPECT_EQ(CurrentForm, established != 0 ? kChangedForm : kMainForm);
    EXPECT_EQ(ConductionBeatCount, established != 0 ? 0 : 1);
  }
}

// ---- After the classifier

TEST(ArtefactRetest, VentricularBeatOnTimeIsRelabelledOnlyWithAPacemaker) {
  // With a pacemaker, a match with the other main form or with none makes a paced beat, and a
  // match with either leaves it unconfirmed. A further form remains ventricular while the main
  // form is present, but becomes normal while the changed form is.
  const struct {
    int pacemaker, form, status, beat_class;
  } cases[]{
      {0, kMainForm, kOtherMainFormMatch, kVentricularBeat},       {1, kMainForm, kOtherMainFormMatch, kPacedBeat},
      {1, kMainForm, kEitherMainFormMatch, kUnconfirmedPacedBeat}, {1, kMainForm, kNoFormMatch, kPacedBeat},
      {1, kMainForm, kFurtherFormMatch, kVentricularBeat},         {1, kChangedForm, kFurtherFormMatch, kNormalBeat}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    PacemakerFlag = c.pacemaker;
    CurrentForm = c.form;
    CurrentComplex().MatchStatus = c.status;
    SetClasses({kVentricularBeat});
    EXPECT_EQ(RetestArtefact(), c.beat_class == kVentricularBeat ? Stage::kRefineClass : Stage::kLearnFromBeat);
    EXPECT_EQ(BeatClasses[CurrentBeat], c.beat_class);
  }
}

TEST(ArtefactRetest, IntervalThatIsTooShortMakesAnArtefactButNotInAnEarlyPair) {
  StartSteadyRhythm();
  SetClasses({kVentricularBeat});
  // 27 samples are the shortest interval that is still believed.
  CurrentComplex().RR = 27;
  RetestArtefact();
  EXPECT_EQ(BeatClasses[CurrentBeat], kVentricularBeat);

  CurrentComplex().RR = 26;
  CurrentComplex().EarlyPairFlag = 1;
  // The early pair sends the same short beat to another stage. The three calls share one beat, so
  // the last result also shows that the calls before it left a class that can still be refined.
  EXPECT_EQ(RetestArtefact(), Stage::kStoreLeadActivity);
  CurrentComplex().EarlyPairFlag = 0;
  EXPECT_EQ(RetestArtefact(), Stage::kRefineClass);
  EXPECT_EQ(BeatClasses[CurrentBeat], kArtefactBeat);
}

TEST(ArtefactRetest, WithdrawsWhatTheRhythmDoesNotNeed) {
  // The swing is compared with the 100 of the main form: 74 is smaller, 33 small and 9 tiny. The
  // smaller the beat, the less the intervals have to speak against it: 74 is withdrawn when both
  // intervals together make 200 but not at 280, 33 even at 280, and 9 on time. Likeness to the
  // next complex saves a beat of 74, but not one whose margin is -801.
  const struct {
    const char* what;
    int rr, next_rr, swing, qrs, margin, like_next, previous_class;
    bool withdrawn;
  } cases[]{{"far from all forms", 100, 100, 100, 20, -801, 1, kNormalBeat, true},
            {"not far enough", 100, 100, 100, 20, -800, 0, kNormalBeat, false},
            {"smaller, in one interval", 100, 100, 74, 20, 0, 0, kNormalBeat, true},
            {"but like the next complex", 100, 100, 74, 20, 0, 1, kNormalBeat, false},
            {"smaller, in a long interval", 140, 140, 74, 20, 0, 0, kNormalBeat, false},
            {"small, in a long interval", 140, 140, 33, 20, 0, 0, kNormalBeat, true},
            {"smaller and wide, close to a beat", 70, 300, 74, 31, -1, 0, kNormalBeat, true},
            {"tiny", 200, 200, 9, 20, 0, 0, kNormalBeat, true},
            {"tiny, after an artefact", 200, 200, 9, 20, 0, 0, kArtefactBeat, false}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    SetIntervals({200, 200, c.rr, c.next_rr, 200});
    SetClasses({c.previous_class, kArtefactBeat});
    CurrentComplex().MatchStatus = kNoFormMatch;
    // Fills all elements, so the whole shape shrinks with the swing.
    CurrentComplex().SetA.Fill(c.swing);
    CurrentComplex().Measures[kQrsMeasure] = c.qrs;
    ComplexScoreMargins[kCurrentComplex] = c.margin;
    LatestComplex().SameAsPrevious = c.like_next;
    EXPECT_EQ(RetestArtefact() == Stage::kWithdrawCurrentBeat, c.withdrawn) << c.what;
  }
}

TEST(ClassRefinement, BeatOfAMainFormIsNoVentricularOneWithTwoConductions) {
  // Once two conductions are known, a beat on time is matched by width against forms of 20 and 30.
  // With the changed form present, 28 is near enough to its 30 to be normal, while 20 is the width
  // of the main form and means a conduction beat. An interval of 130 is early, so conduction alone
  // doesn't explain the beat.
  const struct {
    int established, form, rr, qrs, beat_class;
  } cases[]{{0, kMainForm, 200, 30, kVentricularBeat},   {1, kMainForm, 200, 30, kConductionBeat},
            {1, kMainForm, 130, 30, kVentricularBeat},   {1, kChangedForm, 200, 28, kNormalBeat},
            {1, kChangedForm, 200, 20, kConductionBeat}, {1, kChangedForm, 130, 20, kSupraventricularBeat}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    ConductionChangeEstablished = c.established;
    CurrentForm = c.form;
    FormTable[kChangedForm].Measures[kQrsMeasure] = 30;
    SetIntervals({200, 200, c.rr, 200, 200});
    SetClasses({kVentricularBeat});
    CurrentComplex().MatchStatus = kOtherMainFormMatch;
    CurrentComplex().Measures[kQrsMeasure] = c.qrs;
    RefineClass();
    EXPECT_EQ(BeatClasses[CurrentBeat], c.beat_class) << c.form << " " << c.rr;
  }
}

TEST(ClassRefinement, LikeWideBeatsOnTimeAreConductedWhenTheirFormIsNearTheChangedOne) {
  for (const int foreign_leads : {7, 8}) {
    StartSteadyRhythm();
    ConductionChangeEstablished = 1;
    ConductionCode = kLeftBundleBranchBlock;
    SetClasses({kVentricularBeat, kVentricularBeat});
    CurrentComplex().MatchStatus = kFurtherFormMatch;
    CurrentComplex().SameAsPrevious = CurrentComplex().BestFurtherForm = 1;
    // Counts in form 1, the further form that both beats resemble. With 7 of 12 leads it is still
    // near the changed form; with 8 it is foreign and the beats stay ventricular.
    for (int lead = 1; lead <= foreign_leads; ++lead) FormTable[1].LeadComplexCounts[lead] = 1;

    RefineClass();
    // The decision is made at the second beat but covers the pair, so the class and the mark of
    // the earlier one are rewritten too.
    for (const int beat : {int{PreviousBeat}, int{CurrentBeat}}) {
      EXPECT_EQ(BeatClasses[beat], foreign_leads == 7 ? kConductionBeat : kVentricularBeat);
      EXPECT_EQ(EctopyMarks[beat], foreign_leads == 7 ? kLeftBundleBranchBlock : kNoMark);
    }
  }
}

TEST(ClassRefinement, SupraventricularBeatIsWeighedByItsIntervals) {
  constexpr int kVariant = kSupraventricularVariantBeat;
  // The beat enters as supraventricular and has to earn that class. 140 + 250 = 390 is nearly two
  // intervals of 200, so the pause confirms it, whereas 100 + 110 = 210 is one interval split by
  // the beat before. An own interval of 175 followed by 180 and 180 looks like a new rate and
  // becomes a variant; with zeros for the outer intervals there is no such proof, and the class
  // stays.
  const struct {
    const char* what;
    FiveIntervals rr;
    int reference, previous_class, p_type, beat_class;
  } cases[]{{"early, with a pause", {200, 200, 140, 250, 200}, 200, kNormalBeat, kSinusP, kSupraventricularBeat},
            {"after an artefact", {200, 200, 140, 250, 200}, 200, kArtefactBeat, kSinusP, kVariant},
            {"after an interpolated beat", {200, 100, 110, 200, 200}, 200, kVentricularBeat, kSinusP, kNormalBeat},
            {"hardly early", {200, 200, 176, 205, 200}, 200, kNormalBeat, kSinusP, kNormalBeat},
            {"slow rhythm", {300, 300, 230, 300, 300}, 300, kNormalBeat, kSinusP, kVariant},
            {"slow, without P", {300, 300, 230, 300, 300}, 300, kNormalBeat, kNoPWave, kSupraventricularBeat},
            {"the rate stays so", {200, 220, 175, 180, 180}, 200, kNormalBeat, kSinusP, kVariant},
            {"intervals of 0", {0, 0, 175, 180, 0}, 200, kNormalBeat, kSinusP, kSupraventricularBeat}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    ReferenceRR = MeanRR = c.reference;
    SetIntervals(c.rr);
    SetClasses({c.previous_class, kSupraventricularBeat});
    PWaveTypes[CurrentBeat] = c.p_type;
    RefineClass();
    EXPECT_EQ(BeatClasses[CurrentBeat], c.beat_class) << c.what;
  }
}

TEST(ClassRefinement, ClearlyEarlyBeatIsDoubtedOnlyAfterAWeakArtefact) {
  // An interval of 130 is early enough to stand even after an artefact. Doubt arises when that
  // artefact is low, 39 against the usual 100, in at least 8 of the 12 leads.
  for (const int weak_leads : {7, 8}) {
    StartSteadyRhythm();
    SetIntervals({200, 200, 130, 250, 200});
    SetClasses({kArtefactBeat, kSupraventricularBeat});
    TimingGrade = kCompensatedGrade;
    for (int lead = 1; lead <= weak_leads; ++lead) PreviousComplex().SetA[lead][kSwingElement] = 39;
    RefineClass();
    EXPECT_EQ(BeatClasses[CurrentBeat], weak_leads == 8 ? kSupraventricularVariantBeat : kSupraventricularBeat);
  }
}

TEST(EarlyOnset, PeaksOnTimeInEnoughLeadsCastDoubtOnTheBeat) {
  // Four leads are enough for doubt, three are not. A ventricular beat becomes uncertain, while a
  // normal one becomes an artefact only with noise above 640.
  const struct {
    int beat_class, leads, noise, class_after;
  } cases[]{{kVentricularBeat, 3, 0, kVentricularBeat},
            {kVentricularBeat, 4, 0, kUncertainVentricularBeat},
            {kNormalBeat, 4, 640, kNormalBeat},
            {kNormalBeat, 4, 641, kArtefactBeat}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    SetIntervals({200, 200, 170, 230, 200});
    SetClasses({c.beat_class});
    CurrentComplex().ComplexTimingGrade = kEarlyGrade;
    CurrentComplex().ComplexNoiseTotalMid = c.noise;
    for (int lead = 1; lead <= c.leads; ++lead) {
      FormTable[kMainForm].SetA[lead][kTopElement] = 80;
      PreviousComplex().WavePoints[lead][kTopPoint] = PreviousComplex().Onset + 10;
      // The onset comes after 170 samples but the peak after 200, from +10 to +210. The beat is
      // thus on time by its peaks, and only its onset was found 30 samples early.
      CurrentComplex().WavePoints[lead][kTopPoint] = PreviousComplex().Onset + 210;
    }
    DoubtEarlyOnset();
    EXPECT_EQ(BeatClasses[CurrentBeat], c.class_after);
    EXPECT_EQ(CurrentComplex().ComplexTimingGrade, c.leads > 3 ? kOnTimeGrade : kEarlyGrade);
  }
}

TEST(BeatLearning, BeatWithAForeignRepolarizationHasNoStValues) {
  // Both classes lose the ST value, but the beat after a missed stimulus keeps its QT of 90 and
  // its spread. For the ventricular beat these are overwritten with 0 and -200.
  for (const int beat_class : {kVentricularBeat, kMissedStimulusBeat}) {
    StartSteadyRhythm();
    SetClasses({beat_class});
    BeatStDeviation[CurrentBeat][4] = kStLeadChosen;
    BeatQtSpread[CurrentBeat] = 7;
    LearnFromBeat();
    EXPECT_EQ(BeatStDeviation[CurrentBeat][4], kNoStValue);
    EXPECT_EQ(BeatQt[CurrentBeat], beat_class == kVentricularBeat ? 0 : 90);
    EXPECT_EQ(BeatQtSpread[CurrentBeat], beat_class == kVentricularBeat ? -200 : 7);
  }
}

TEST(BeatLearning, BeatTeachesTheFormThatItBelongsTo) {
  // An index that the loop below doesn't visit, so such a case expects a count of 0 in both main
  // forms.
  constexpr int kNeither = 1;
  // A normal beat teaches the present form unless a pacemaker is at work. A conduction beat
  // teaches the other main form. The width limits the learning: against a main form of 20, a
  // supraventricular beat may have 22 but not 23, and a conduction beat 20 but not 21.
  const struct {
    int pacemaker, present_form, beat_class, qrs, taught_form;
  } cases[]{{0, kChangedForm, kNormalBeat, 20, kChangedForm},     {1, kChangedForm, kNormalBeat, 20, kNeither},
            {0, kMainForm, kSupraventricularBeat, 22, kMainForm}, {0, kMainForm, kSupraventricularBeat, 23, kNeither},
            {0, kMainForm, kConductionBeat, 30, kChangedForm},    {0, kChangedForm, kConductionBeat, 20, kMainForm},
            {0, kChangedForm, kConductionBeat, 21, kNeither}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    PacemakerFlag = c.pacemaker;
    ConductionChangeEstablished = 1;
    CurrentForm = c.present_form;
    SetClasses({c.beat_class});
    CurrentComplex().MatchStatus = kOtherMainFormMatch;
    CurrentComplex().Measures[kQrsMeasure] = c.qrs;
    LearnFromBeat();
    for (const int form : {kChangedForm, kMainForm}) {
      EXPECT_EQ(FormTable[form].ComplexCount, form == c.taught_form) << "case " << &c - cases;
    }
  }
}

// ---- By the P waves

TEST(PWaveCorrections, PWaveDecidesADoubtfulBeat) {
  constexpr int kSure = kSupraventricularBeat;
  constexpr int kVariant = kSupraventricularVariantBeat;
  // A sinus P wave takes back an early beat when the rate goes on rising, as in 190, 165, 165, but
  // not when a pause follows, as in 150, 240. An inverted or unusual P wave works the other way
  // and makes a normal beat supraventricular, provided that it is early: 187 is, 188 is not.
  const struct {
    const char* what;
    FiveIntervals rr;
    int earlier_classes, beat_class, p_type, recurrence, class_after;
  } cases[]{
      {"the sinus node speeds up", {200, 200, 190, 165, 165}, kNormalBeat, kSure, kSinusP, kLikeRecentP, kNormalBeat},
      {"early, with a pause", {200, 200, 150, 240, 200}, kNormalBeat, kSure, kSinusP, kLikeRecentP, kSure},
      {"end of a run", {110, 110, 160, 200, 200}, kSure, kSure, kSinusP, 0, kNormalBeat},
      {"inverted P", {200, 200, 187, 213, 200}, kNormalBeat, kNormalBeat, kLowAtrialP, 0, kSure},
      {"inverted P on time", {200, 200, 188, 213, 200}, kNormalBeat, kNormalBeat, kLowAtrialP, 0, kNormalBeat},
      {"unusual P", {200, 200, 187, 213, 200}, kNormalBeat, kNormalBeat, kSinusP, kUnlikeRecentP, kSure},
      {"step of the rate", {200, 200, 160, 160, 160}, kNormalBeat, kSure, kSinusP, 0, kVariant}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    SetIntervals(c.rr);
    SetClasses({c.earlier_classes, c.earlier_classes, c.beat_class});
    PWaveTypes[CurrentBeat] = c.p_type;
    BeatPRecurrence[CurrentBeat] = c.recurrence;
    CorrectByPWaves();
    EXPECT_EQ(BeatClasses[CurrentBeat], c.class_after) << c.what;
  }
}

TEST(PWaveCorrections, PreviousBeatWithInvertedPIsJudgedByEvidenceAndNoise) {
  // The previous beat comes after 149 samples. An interval of 200 before it shows clearly that it
  // is early, 165 less so. Weaker evidence or noise of 120 lowers the result by one step, both
  // together by two, and noise of 160 alone leaves the beat normal.
  const struct {
    int interval_before, noise, beat_class;
  } cases[]{{200, 0, kSupraventricularBeat},
            {200, 120, kSupraventricularVariantBeat},
            {165, 0, kSupraventricularVariantBeat},
            {165, 120, kNormalBeat},
            {200, 160, kNormalBeat}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    SetIntervals({c.interval_before, 149, 200, 200, 200});
    PWaveTypes[PreviousBeat] = kLowAtrialP;
    PreviousComplex().ComplexNoiseTotalNear = c.noise;
    CorrectByPWaves();
    EXPECT_EQ(BeatClasses[PreviousBeat], c.beat_class) << c.interval_before << " " << c.noise;
  }
}

TEST(PWaveCorrections, WideBeatWithAClearPIsAberrantOnlyInAWholeRecording) {
  // Mode 2 is monitoring, as set by StartSteadyRhythm. The same wide beat with a clear P wave
  // stays ventricular there.
  for (const int mode : {0, 2}) {
    StartSteadyRhythm();
    OnlineMode = mode;
    TimingGrade = kCompensatedGrade;
    SetClasses({kVentricularBeat});
    CurrentComplex().Measures[kQrsMeasure] = 35;
    BeatPAmplitudeSum[CurrentBeat] = 100;
    BeatLeadPValid[CurrentBeat].Fill(1);
    BeatLeadPPositive[CurrentBeat].Fill(10);
    CorrectByPWaves();
    EXPECT_EQ(BeatClasses[CurrentBeat], mode == 0 ? kAberrantBeat : kVentricularBeat);
  }
}

TEST(PWaveCorrections, DelaysAreSummedByPacingState) {
  StartSteadyRhythm();
  PWaveTypes[CurrentBeat] = kSinusP;
  BeatPQ[CurrentBeat] = 40;
  CorrectByPWaves();
  PacemakerFlag = 1;
  // The second call has a pacemaker and must add nothing, so the sum stays at the 40 of the first.
  CorrectByPWaves();
  EXPECT_EQ(PacingStatistics.IntrinsicPqSum, 40);

  SetClasses({kPacedBeat});
  AtrialState = BeatSubtype[CurrentBeat] = kDualPacing;
  // The sums build up over the four calls. Delays of 26 to 89 samples are accepted and both ends
  // are included, so 25 and 90 are left out and 26 + 89 = 115 remains, from two beats.
  for (const int delay : {25, 26, 89, 90}) {
    CurrentComplex().PCandidateDistance[kAtrialSpike] = delay;
    CorrectByPWaves();
  }
  EXPECT_EQ(PacingStatistics.AvDelaySum, 26 + 89);
  EXPECT_EQ(PacingStatistics.AvDelayCount, 2);
  EXPECT_EQ(PacingStatistics.PacedPqCount, 0);
}

}  // namespace
}  // namespace ecg::driver::analysed_beat
