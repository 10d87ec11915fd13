/*
 * Checks what is done with a beat once it has a class: late corrections, event counts, references,
 * stored records and the values of the answer. Tests build a steady rhythm, overwrite intervals,
 * classes or measurements near the current beat, call one step and read the global tables back. In
 * a full list for SetIntervals the third value belongs to the current beat, with two older beats
 * before it and two younger behind; in a list for SetClasses the last value does. Where a step is
 * called twice, the second call works on what the first left.
 */
#include "monitoring/classification/pauses.h"
#include "monitoring/current_beat.h"
#include "monitoring/driver/analysed_beat.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/recent_beats.h"
#include "recording/answer_state.h"
#include "recording/monitoring_result.h"
#include "support/working_directory.h"

namespace ecg::driver::analysed_beat {
namespace {

TEST(LateCorrections, NeighboursCastDoubtOnEarlierBeats) {
  // A ventricular beat between two artefacts becomes uncertain at an interval of 150, and an
  // artefact at 124 or with an activity of 1601; a normal beat before it is enough to keep its
  // class. A variant after a conduction beat becomes normal at 180 but not at 170.
  const struct {
    int before, beat_class, behind, previous_rr, activity, class_after;
  } cases[]{{kArtefactBeat, kVentricularBeat, kArtefactBeat, 150, 0, kUncertainVentricularBeat},
            {kArtefactBeat, kVentricularBeat, kArtefactBeat, 124, 0, kArtefactBeat},
            {kArtefactBeat, kVentricularBeat, kArtefactBeat, 150, 1601, kArtefactBeat},
            {kNormalBeat, kVentricularBeat, kArtefactBeat, 124, 1601, kVentricularBeat},
            {kArtefactBeat, kSupraventricularBeat, kArtefactBeat, 150, 0, kSupraventricularVariantBeat},
            {kConductionBeat, kSupraventricularVariantBeat, kNormalBeat, 180, 0, kNormalBeat},
            {kConductionBeat, kSupraventricularVariantBeat, kNormalBeat, 170, 0, kSupraventricularVariantBeat}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    ComplexInserted = 1;  // no search for a missed complex
    SetIntervals({200, c.previous_rr, 200, 200, 200});
    SetClasses({c.before, c.beat_class, c.behind});
    PreviousComplex().MatchStatus = kNoFormMatch;
    ActivityTotal = c.activity;
    CorrectRecentClasses();
    EXPECT_EQ(BeatClasses[PreviousBeat], c.class_after) << c.beat_class << " " << c.previous_rr;
  }

  StartSteadyRhythm();
  // The conduction beat is the second previous one and stands between artefacts, so it becomes an
  // artefact too.
  SetClasses({kArtefactBeat, kArtefactBeat, kConductionBeat, kArtefactBeat, kNormalBeat});
  CorrectRecentClasses();
  EXPECT_EQ(BeatClasses[SecondPreviousBeat], kArtefactBeat);
}

TEST(LateCorrections, MarkOfTheRecorderTakesOneBeat) {
  StartSteadyRhythm(3);
  // Both marks lie at or before the onset and go to the same beat. The second call finds none
  // left, so the restored class stays.
  HolHeader.HeaderMarks[1] = kOnset - 1;
  HolHeader.HeaderMarks[2] = kOnset;
  CorrectRecentClasses();
  EXPECT_EQ(BeatClasses[CurrentBeat], kArtefactBeat);
  SetClasses({kNormalBeat});
  CorrectRecentClasses();
  EXPECT_EQ(BeatClasses[CurrentBeat], kNormalBeat);
}

TEST(LateCorrections, PauseWithoutABeginningIsAnArtefactButCountsInTheRun) {
  StartSteadyRhythm();
  SetClasses({kPauseBeat});
  // This is the largest signed 16-bit value, and a further pause has to leave the run there.
  LongRrRun = 32'767;
  CorrectRecentClasses();
  EXPECT_EQ(LongRrRun, 32'767);

  LongRrRun = 4;
  // Without the onset of the complex before, the pause has no beginning. The beat loses its class,
  // yet the run still grows from 4 to 5.
  PreviousComplex().Onset = kNoPosition;
  CorrectRecentClasses();
  EXPECT_EQ(BeatClasses[CurrentBeat], kArtefactBeat);
  EXPECT_EQ(LongRrRun, 5);
}

TEST(EventCounting, EachKindHasItsCounter) {
  const struct {
    int beat_class;
    Integer EventCounters::*count;
    EventList EventLists::*positions;
  } cases[]{{kVentricularBeat, &EventCounters::ventricular, &EventLists::ventricular},
            {kUncertainVentricularBeat, &EventCounters::class5, &EventLists::class5},
            {kSupraventricularVariantBeat, &EventCounters::supraventricular, &EventLists::supraventricular},
            {kPauseBeat, &EventCounters::pauses, &EventLists::pauses}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    SetClasses({c.beat_class});
    // Nothing is counted in mode 0; the count of 1 and the first position come from the call in
    // mode 2.
    OnlineMode = 0;
    CountEvents();
    OnlineMode = 2;
    CountEvents();
    EXPECT_EQ(EventCounts.*c.count, 1);
    EXPECT_EQ((EventPositions.*c.positions)[1], kOnset);
    EXPECT_EQ(ConclusionLines[1], c.beat_class == kPauseBeat ? " - Пауза " : "");

    EventCounts.*c.count = 65'535;
    CountEvents();
    EXPECT_EQ(EventCounts.*c.count, 65'536);
  }
}

TEST(EventCounting, VentricularBeatGetsFormSubtypeAndPhrase) {
  for (const int rr : {95, 96}) {
    StartSteadyRhythm();
    SetIntervals({200, 130, rr, 300, 200});
    SetClasses({kVentricularBeat, kVentricularBeat});
    EctopyMarks[CurrentBeat] = kPairMark;
    TimingGrade = kCompensatedGrade;
    CurrentComplex().BestForm = 3;
    CountEvents();
    EXPECT_EQ(BeatForm[CurrentBeat], 3);
    EXPECT_EQ(BeatSubtype[CurrentBeat], rr == 95 ? kOnTWaveSubtype : kPrematureSubtype);
    EXPECT_EQ(ConclusionLines[1], " - парная желудочковая экстрасистолия ");
  }
}

TEST(EventCounting, BeatThatSplitsOneIntervalIsInterpolated) {
  // The extrasystole is the previous beat, since the interval after it is needed. 100 + 120 = 220
  // is close to one interval of 200 and counts as interpolated; 130 + 270 = 400 makes two
  // intervals, and 220 is too long against 150.
  const struct {
    FiveIntervals rr;
    int mark;
  } cases[]{{{200, 100, 120, 200, 200}, kInterpolatedMark},
            {{200, 100, 120, 100, 120}, kInterpolatedMark},
            {{200, 130, 270, 200, 200}, kNoMark},
            {{150, 100, 120, 200, 200}, kNoMark}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    SetIntervals(c.rr);
    SetClasses({kAberrantBeat, kNormalBeat});
    CountEvents();
    EXPECT_EQ(EctopyMarks[PreviousBeat], c.mark);
    EXPECT_EQ(BeatClasses[PreviousBeat], c.mark == kNoMark ? kAberrantBeat : kVentricularBeat);
  }
}

TEST(BeatRecords, LongIntervalsMoveTheReferenceFromTheTenthOn) {
  StartSteadyRhythm();
  SetIntervals({340, 340, 340, 340, 340});
  PauseExamined = 1;
  LongRrRun = 9;
  UpdateReferences();
  EXPECT_EQ(ReferenceRR, 200);
  LongRrRun = 10;
  UpdateReferences();
  EXPECT_GT(ReferenceRR, 200);
}

TEST(BeatRecords, ExtrasystoleBeforeARestoredComplexGoesIntoAFormItself) {
  StartSteadyRhythm();
  SetClasses({kVentricularBeat, kArtefactBeat});
  ComplexInserted = 1;
  // When a complex has been restored, the one of the previous beat sits a place further back in
  // the window. Its form is therefore set on the second previous complex and arrives at
  // PreviousBeat.
  MonitoringResult.FormsInUse = SecondPreviousComplex().BestFurtherForm = 2;
  SecondPreviousComplex().LeadCodes.Fill(kNoisyLead);  // it can only join its best form
  UpdateReferences();
  EXPECT_EQ(BeatForm[PreviousBeat], 2);
}

TEST(BeatRecords, FirstBeatOnlyExtendsTheTrend) {
  StartSteadyRhythm(1);
  EXPECT_EQ(StoreBeatRecords(), Stage::kAdvanceWindow);
  EXPECT_EQ(RrTrend[1], 200);
  EXPECT_EQ(RrTrend[2], 0);
  EXPECT_EQ(RrTrendIndex, 5);
  // The ring isn't touched: from slot 10 the first record goes to slot 1, as the next test shows.
  EXPECT_EQ(RecentBeatSlot, 10);
}

TEST(BeatRecords, KeepTheBestMatchAndTheDifferenceFromTheBeatBefore) {
  StartSteadyRhythm();
  QrsComplex& complex = CurrentComplex();
  MonitoringResult.FormsInUse = complex.BestFurtherForm = 2;
  complex.FormMatches[2].Similarity = 50;
  // A score is similarity minus difference. This one falls far below the stored range and is held
  // at -32,000.
  complex.FormMatches[kMainForm].Difference = 40'000;
  // Grades count by their size: -1.5 and 2 give 4, while a signed sum would let them cancel.
  complex.FormMatches[kMainForm].AmplitudeGrades[1][kRElement] = -1.5F;
  complex.FormMatches[kMainForm].AmplitudeGrades[12][kNotchElement] = 2;
  complex.LeadCodes[3] = kJumpingLead;
  PreviousComplexMatch.LeadDifference.Fill(60);
  // A similarity of 400 brings the difference of lead 1 down from 60 to 30; lead 2 keeps its 60.
  PreviousComplexMatch.LeadSimilarity[1] = 400;

  StoreBeatRecords();
  EXPECT_EQ(BeatForm[CurrentBeat], 2);
  EXPECT_EQ(BeatBestScore[CurrentBeat], 50);
  EXPECT_EQ(BeatScoreMainForm[CurrentBeat], -32'000);
  EXPECT_EQ(BeatDeviationMain1[CurrentBeat], 4);
  EXPECT_EQ(RecentBeatRing[1], 9);
  EXPECT_EQ(RecentBeatValues[1][1], 30);
  EXPECT_EQ(RecentBeatValues[1][2], 60);
  EXPECT_EQ(RecentBeatValues[1][3], kNotComparable);

  SetClasses({kArtefactBeat});
  StoreBeatRecords();
  EXPECT_EQ(RecentBeatValues[2][1], kComparedWithArtefact);
  EXPECT_EQ(EctopyMarks[CurrentBeat], kSignalFaultMark);
}

TEST(WorkingRecords, AreAppendedOnlyForAWholeRecording) {
  const WorkingDirectory directory;
  StartSteadyRhythm();
  WorkDirectory = directory.Path();
  TextLogOn = 1;
  WriteWorkingRecords();
  EXPECT_FALSE(directory.Has("Param.tmp"));

  OnlineMode = 0;
  CurrentForm = kChangedForm;
  CurrentComplex().WavePoints[1][kOnsetPoint] = -7499;
  WriteWorkingRecords();
  ComplexInserted = 1;
  WriteWorkingRecords();

  const std::string records = directory.Read("Param.tmp");
  ASSERT_EQ(records.size(), 2 * 1560U);
  EXPECT_EQ(records.substr(1558, 2), "\xFF\xFF");
  const std::string traces = directory.Read("Fdeb2.tmp");
  ASSERT_EQ(traces.size(), 2 * 185U);
  // The length is given because a string built from the literal alone would end at its first zero
  // byte.
  EXPECT_EQ(traces.substr(0, 9), std::string("\0\0\0\0\1\1\0\0\0", 9));
  EXPECT_EQ(traces[185 + 2], 12);

  WorkDirectory = directory.Path() + "gone/";
  EXPECT_THROW(WriteWorkingRecords(), Error);
}

TEST(AnswerValues, RhythmIsToldByThePWaves) {
  // The change code is read two beats back, so the beats after it can overrule it: three beats
  // without a P wave make an AV rhythm although the code is 12, while two leave it at the lower
  // atrial rhythm.
  const struct {
    int beats_without_p, change_code;
    const char* phrase;
  } cases[]{{2, 0, ""},
            {3, 12, " - АВ-ритм "},
            {2, 12, " - нижнепредсердный ритм "},
            {0, 31, " - восстановился синусовый ритм "},
            {0, 13, " - исключить предсердный ритм"}};
  for (const auto& c : cases) {
    StartSteadyRhythm();
    HeartRate = HeartRateReference = 75;
    for (int i = 0; i < c.beats_without_p; ++i) PWaveTypes[CurrentBeat - i] = kNoPWave;
    PTypeChangeCodes[SecondPreviousBeat] = c.change_code;
    UpdateAnswerValues();
    EXPECT_EQ(ConclusionLines[1], c.phrase);
  }
}

TEST(AnswerValues, AvRhythmTakesOneLine) {
  StartSteadyRhythm();
  HeartRate = HeartRateReference = 75;
  for (int i = 0; i < 3; ++i) PWaveTypes[CurrentBeat - i] = kNoPWave;
  for (int beat = 0; beat < 3; ++beat) {
    UpdateAnswerValues();
    // The pause phrase comes in between, so comparing with the last line alone wouldn't keep the
    // AV rhythm from being told again. One line for it and three pauses make four.
    AddConclusionPhrase(" - Пауза ");
  }
  EXPECT_EQ(ConclusionLineCount, 1 + 3);
}

TEST(AnswerValues, StStepsCatchUpOneWithEachBeat) {
  StartSteadyRhythm();
  HeartRate = HeartRateReference = 75;
  // The time advances by 1250 with a call, however far it is behind, and stays at 5000 once it has
  // caught up.
  for (const int due : {1250, 2500, 3750, 5000, 5000}) {
    UpdateAnswerValues();
    EXPECT_EQ(StNextTime, due);
  }
}

}  // namespace
}  // namespace ecg::driver::analysed_beat
