// The steps that compare the delineated cycles of a record.

#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/comparison/cycle_deviation.h"
#include "record_analysis/delineation/comparison/p_waves_on_t.h"
#include "record_analysis/delineation/comparison/reference_lead.h"
#include "record_analysis/delineation/comparison/representative_cycle.h"
#include "record_analysis/delineation/comparison/representative_parameters.h"
#include "record_analysis/delineation/comparison/typical_offsets.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/landmarks/landmark_record.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "support/pulses.h"

namespace ecg {
namespace {

/// Cycle n begins at 200 n. All are alike: R of 10 mm 8 samples behind the onset, T of 3 mm that ends after 90.
void StartDelineatedRecord(int leads, int cycles) {
  StartFlatRecord(leads);
  Cikl[1] = cycles;
  RecordMeanRR = RegularMeanRR = 200;
  RRInterval.Fill(200);
  for (int cycle = 1; cycle <= cycles; ++cycle) {
    const int onset = 200 * cycle;
    CycleQrsOnset[1][cycle] = CommonQrsOnset[1][cycle] = onset;
    CyclePoint[Landmark::kJPoint][1][cycle] = onset + 22;
    CyclePoint[Landmark::kTEnd][1][cycle] = CycleTEnd[1][cycle] = onset + 90;
    for (int lead = 1; lead <= leads; ++lead) {
      auto& landmarks = CycleLandmarkTable[lead][cycle];
      landmarks[Landmark::kQrsOnset] = onset;
      landmarks[Landmark::kRApex] = QrsPointTable[kRPeak][lead][cycle] = onset + 8;
      landmarks[Landmark::kTEnd] = landmarks[Landmark::kUEnd] = onset + 90;
      auto& parameters = CycleParameters[lead][cycle];
      parameters[EcgParameter::kR] = parameters[EcgParameter::kFirstR] = 10.0F;
      parameters[EcgParameter::kPositiveT] = 3.0F;
      parameters[EcgParameter::kQrs] = 0.08F;
      // The representative of the lead starts out equal to its cycles, so a comparison finds no
      // deviation until a test changes a cycle.
      CycleParameters[lead][kRepresentativeCycle] = parameters;
    }
  }
}

// The middle delay wins: cycle 2 of 20, 21 and 23, and of equal delays the first. With 8, 14 and
// 20 the cycles lie too far apart, so the result is 0 until the relaxed tolerance lets the middle
// one through.
TEST(ChooseRepresentativeCycle, WidensItsToleranceUntilEnoughCyclesAgree) {
  struct Case {
    std::vector<int> delays;
    bool relaxed;
    int cycle;
  };
  for (const Case& c : {Case{{20, 21, 23}, false, 2}, Case{{8, 8, 8}, false, 1}, Case{{0, 8, 8}, false, 2},
                        Case{{8, 14, 20}, false, 0}, Case{{8, 14, 20}, true, 2}}) {
    StartDelineatedRecord(1, 3);
    int usable = 0;
    for (int cycle = 1; cycle <= 3; ++cycle) {
      CycleLandmarkTable[1][cycle][Landmark::kRApex] = 200 * cycle + c.delays[cycle - 1];
      // A delay of 0 puts the R apex on the onset and stands for a cycle without the wave, so it
      // isn't counted as usable.
      usable += c.delays[cycle - 1] > 0;
    }
    EXPECT_EQ(ChooseRepresentativeCycle(1, 1, Landmark::kRApex, usable, c.relaxed), c.cycle);
  }
}

// Lead 2 has a small Q in front of its R, lead 1 begins with an R of 10, and lead 3 has no
// accepted cycle. Lead 2 wins, and its Q apex, 3 samples behind the onset, becomes the landmark.
// Cycle 4 has a Q of 3 instead of 1 and so isn't of the reference form.
TEST(ChooseReferenceLead, PrefersASmallFirstWaveAndMarksTheCyclesOfItsForm) {
  StartDelineatedRecord(3, 6);
  for (int cycle = 1; cycle <= 6; ++cycle) {
    CycleLandmarkTable[2][cycle][Landmark::kQApex] = 200 * cycle + 3;
    CycleParameters[2][cycle][EcgParameter::kQ] = cycle == 4 ? 3.0F : 1.0F;
    CycleParameters[2][cycle][EcgParameter::kFirstR] = 15.0F;
    CycleRejected[3][cycle] = kCycleRejected;
  }

  ASSERT_TRUE(ChooseReferenceLead(1));

  EXPECT_EQ(PassReferenceLead[1], 2);
  EXPECT_EQ(ReferenceLandmark[1], Landmark::kQApex);
  EXPECT_EQ(ReferenceLandmarkOffset, 3);
  EXPECT_EQ(ReferenceFormMatch[1][3], 1);
  EXPECT_EQ(ReferenceFormMatch[1][4], 0);
  EXPECT_EQ(CycleQrsDuration[1][4], 22);
  EXPECT_EQ(CycleRejected[3][kRepresentativeCycle], kCycleRejected);
}

TEST(ChooseReferenceLead, MakesDoWithTwoNotchedCyclesButNotWithOne) {
  StartDelineatedRecord(1, 2);
  for (const int cycle : {1, 2}) CycleFormCodes[1][cycle][EcgLeadCode::kRs] = WaveCode::kNotchedQrs;
  EXPECT_TRUE(ChooseReferenceLead(1));
  EXPECT_EQ(ReferenceLandmark[1], Landmark::kRApex);

  CycleRejected[1][2] = kCycleRejected;
  EXPECT_FALSE(ChooseReferenceLead(1));
}

TEST(SetRepresentativeParameters, TakesTheTwoMostCentralCyclesThatShowTheWave) {
  StartDelineatedRecord(1, 5);
  ASSERT_TRUE(ChooseReferenceLead(1));
  const auto set = [](int parameter, std::array<float, 5> values) {
    for (int cycle = 1; cycle <= 5; ++cycle) CycleParameters[1][cycle][parameter] = values[cycle - 1];
  };
  set(EcgParameter::kS, {1, 30, 4, 5, 7});
  set(EcgParameter::kPq, {0, 0, 0, 0.25F, 0.125F});
  set(EcgParameter::kPositiveT, {2, 4, 9, 9, 3.5F});
  set(EcgParameter::kTAboveSt, {1, 2, 9, 9, 3});
  // Makes cycle 5 an early one. Interval 4 lies between cycles 4 and 5, so cycle 4 loses its say
  // about T as well.
  RRPatternCode[1][5] = kEarlyPattern;
  RRInterval[1][4] = 140;
  CycleClass[1][3] = WideQrsKind::kLeftBundleBranchBlock;

  // S is the mean of 5 and 7, the central ones of 1, 5, 7 and 30. T is that of 4 and 3.5 in cycles
  // 2 and 5, as cycles 3 and 4 drop out; kTAboveSt isn't chosen by itself but follows those two
  // cycles: (2 + 3) / 2 = 2.5.
  SetRepresentativeParameters(1);

  const auto& representative = CycleParameters[1][kRepresentativeCycle];
  EXPECT_EQ(representative[EcgParameter::kS], 6.0F) << "without the wide cycle";
  EXPECT_EQ(representative[EcgParameter::kPq], 0.25F) << "without the early cycle and those that have none";
  EXPECT_EQ(representative[EcgParameter::kPositiveT], 3.75F) << "without the cycle before the early one";
  EXPECT_EQ(representative[EcgParameter::kTAboveSt], 2.5F) << "from the same two cycles";
}

TEST(TypicalOffsets, GuideTheNextSweepAndTheAveraging) {
  StartDelineatedRecord(1, 6);
  for (int cycle = 1; cycle <= 6; ++cycle) CyclePoint[Landmark::kPOnset][1][cycle] = 200 * cycle - 40;
  CyclePoint[Landmark::kTEnd][1][1] += 30;
  // Offsets are counted back from the QRS onset, so those of landmarks behind it are negative: -50
  // with an onset of 400 means 450.
  TypicalOffset[Landmark::kTOnset] = -50;

  SetTypicalOffsets(1);
  CurrentQrsOnset = 400;
  DelineationSweep = 2;
  // Lies just before the QRS at 1200 and would mislead cycle 2 at 400, so it has to be cleared.
  ExpectedLandmark[Landmark::kPEnd] = 1185;
  ExpectLandmarks(1, 2);
  SetAveragedCycleWindow();

  EXPECT_EQ(CycleTEnd[1][0], 150);
  EXPECT_EQ(ExpectedLandmark[Landmark::kPOnset], 360);
  EXPECT_EQ(ExpectedLandmark[Landmark::kPEnd], 0) << "that of another cycle";
  EXPECT_EQ(ExpectedLandmark[Landmark::kTOnset], 450) << "no cycle has one: the earlier offset stays";
  EXPECT_EQ(ExpectedLandmark[Landmark::kTEnd], 490);
  EXPECT_EQ(ExpectedLandmark[Landmark::kUEnd], 0);
  EXPECT_EQ(AveragedCyclePreOnset, 55);

  TypicalOffset[Landmark::kTEnd] = 0;
  // T now ends 170 samples behind the onset. With 200 between beats, 30 remain before the next
  // QRS, and the part of the window before the onset shrinks from 55 to that.
  for (int cycle = 1; cycle <= 6; ++cycle) CycleTEnd[1][cycle] += 80;
  EXPECT_TRUE(CompleteTypicalTEnd(1));
  SetAveragedCycleWindow();
  EXPECT_EQ(AveragedCyclePreOnset, 30) << "a long QT needs the room";

  CycleType.Fill(kOtherFormCycle);
  EXPECT_FALSE(CompleteTypicalTEnd(1));
}

TEST(FindPWavesOnT, NeedsThreeOfTwelveLeadsAndCutsTOnlyBehindItsUsualEnd) {
  struct Case {
    int leads, onset;
    int position, t_end;
  };
  // The usual T end of cycle 3 is 600 + 90 = 690; here it is moved to 720. A P onset at 690 cuts T
  // there, one at 670 lies before the usual end and leaves 720. The position is that of lead 3,
  // which has the largest amplitude: 690 + 10 + 6 = 706.
  for (const Case& c : {Case{2, 690, 0, 720}, Case{3, 690, 706, 690}, Case{3, 670, 686, 720}}) {
    StartDelineatedRecord(12, 6);
    CycleTEnd[1][3] = CycleLandmarkTable[1][3][Landmark::kUEnd] = 720;
    for (int lead = 1; lead <= c.leads; ++lead) {
      CycleTSecondPoint[lead][3] = c.onset;
      CycleTPoint[lead][3] = c.onset + 10 + 2 * lead;
      CycleTAmplitude[lead][3] = 5 + lead;
    }

    FindPWavesOnT();

    EXPECT_EQ(TWavePPosition[1][3], c.position);
    EXPECT_EQ(CycleTEnd[1][3], c.t_end);
    EXPECT_EQ(CycleLandmarkTable[1][3][Landmark::kUEnd], c.t_end);
  }
}

TEST(FindPWavesOnT, MarksAPWaveThatSetsInOnT) {
  StartDelineatedRecord(1, 4);
  // T of the previous cycle ends at 290, 490 and 690. The first P begins 70 samples behind it and
  // is clear of T; the second begins 5 samples behind it, which still counts as on T.
  for (const auto& [cycle, onset] : {std::array{2, 360}, std::array{3, 495}, std::array{4, 695}}) {
    CycleLandmarkTable[1][cycle][Landmark::kPOnset] = onset;
    CycleLandmarkTable[1][cycle][Landmark::kPEnd] = onset + 25;
    CycleParameters[1][cycle][EcgParameter::kP] = 1.0F;
  }
  // The signal is flat elsewhere, so of the P waves that begin close to T this one alone sets in
  // on a step.
  RecordSignal[1][695] = 4;

  FindPWavesOnT();

  EXPECT_EQ(CyclePOnT[1][2], 0);
  EXPECT_EQ(CyclePOnT[1][3], 1);
  EXPECT_EQ(CyclePOnTStep[1][3], 0);
  EXPECT_EQ(CyclePOnTStep[1][4], 1);
}

TEST(CompareCycleWithRepresentative, GradesAmplitudeWavesTAndWidth) {
  struct Case {
    float r, s, t, width;
    std::array<int, 4> grades;
  };
  // The representative has R 10, T 3 and QRS 0.08. R of 6 with S of 7.5 makes 13.5 in all, as in
  // the first case, so the amplitude passes while the new S gets grade 3. Without R and S the
  // cycle isn't comparable, and even a T of -4 stays at 0.
  for (const Case& c : {
           Case{13.5F, 0, 5, 0.1F, {0, 0, 0, 0}},
           Case{14.5F, 0, 5.5F, 0.105F, {1, 1, 1, 1}},
           Case{17, 0, 7.5F, 0.12F, {2, 2, 2, 2}},
           Case{21, 6, -4, 0.14F, {3, 3, 3, 3}},
           Case{6, 7.5F, 3, 0.04F, {0, 3, 0, 0}},
           Case{0, 0, -4, 0.14F, {DeviationGrades::kNotComparable, 0, 0, 0}},
       }) {
    StartDelineatedRecord(1, 1);
    auto& parameters = CycleParameters[1][1];
    parameters[EcgParameter::kR] = c.r;
    parameters[EcgParameter::kS] = c.s;
    // PositiveT stays at 3, so NegativeT carries the rest: a T of -4 needs 7, since 3 - 7 = -4.
    parameters[EcgParameter::kNegativeT] = parameters[EcgParameter::kPositiveT] - c.t;
    parameters[EcgParameter::kQrs] = c.width;

    const DeviationGrades grades = CompareCycleWithRepresentative(1, 1);

    EXPECT_EQ((std::array{grades.amplitude, grades.wave, grades.t, grades.width}), c.grades) << c.r;
  }
}

TEST(MarkDeviantCycles, AsksForLessOfAnEarlyCycle) {
  struct Case {
    const char* what;
    int tall_leads, wide_leads, before, after;
    int type, status;
  };
  // Two tall leads of three make another form; one is enough if the cycle comes early, with 150
  // before and 250 behind it. Two intervals of 100 fill one regular interval of 200, and a cycle
  // there that is merely wide is excluded rather than called another form.
  for (const Case& c : {
           Case{"two leads", 2, 0, 200, 200, kOtherFormCycle, 0},
           Case{"one lead", 1, 0, 200, 200, kOrdinaryCycle, kLeadFormDeviates},
           Case{"one lead, early", 1, 0, 150, 250, kOtherFormCycle, 0},
           Case{"only wide, within one interval", 0, 1, 100, 100, kExcludedCycle, kLeadFormDeviates},
       }) {
    StartDelineatedRecord(3, 3);
    for (int lead = 1; lead <= c.tall_leads; ++lead) CycleParameters[lead][2][EcgParameter::kR] = 25.0F;
    for (int lead = 1; lead <= c.wide_leads; ++lead) CycleParameters[lead][2][EcgParameter::kQrs] = 0.16F;
    RRInterval[1][1] = c.before;
    RRInterval[1][2] = c.after;

    MarkDeviantCycles();

    EXPECT_EQ(CycleType[1][2], c.type) << c.what;
    EXPECT_EQ(CycleLeadStatus[1][2], c.status) << c.what;
    EXPECT_EQ(EctopyState, c.type == kOtherFormCycle) << c.what;
  }
}

}  // namespace
}  // namespace ecg
