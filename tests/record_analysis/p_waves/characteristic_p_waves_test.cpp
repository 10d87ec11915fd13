/*
 * Runs the search for the cycles whose P wave is typical of the record, and the choice of similar
 * cycles that builds on it. StartCycles lays out regular cycles from a string with one type digit
 * per cycle and a list of RR intervals; a test then spoils single P waves, onsets or leads and
 * looks at the marks, the mean heights and weights, and the PQ in dpq0. SelectSimilarCycles is
 * called after FindCharacteristicPWaves, whose results it needs.
 */
#include "record_analysis/p_waves/characteristic_p_waves.h"

#include <gtest/gtest.h>

#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/p_waves/similar_cycles.h"
#include "recording/processing_options.h"
#include "support/measured_cycles.h"

namespace ecg {
namespace {

using namespace measured;

// Gives one digit per cycle of the first pass, cycle 1 first, so that a whole record can be
// compared with one string.
std::string Marks() {
  std::string marks;
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) marks += std::to_string(CharacteristicCycleMarks[1][cycle]);
  return marks;
}

TEST(FindCharacteristicPWaves, MarksTheCyclesWithTheUsualP) {
  StartCycles(3, "0004000000", {200, 200, 150, 150});
  SetPHeights(7, 0.5, 0);
  FindCharacteristicPWaves();

  // Left out are cycle 4 of type 4, cycle 5 right after it, and cycle 7 with its P wave of half
  // the height. That leaves seven, and the weight of a cycle is the sum over three leads of 1.4
  // each.
  EXPECT_EQ(Marks(), "1110010111");
  EXPECT_EQ(LeadCharacteristicCount[2], 7);
  EXPECT_FLOAT_EQ(Ap1_har[2], 1);
  EXPECT_FLOAT_EQ(wes_har[2], 1.4F);
  EXPECT_FLOAT_EQ(dpq0, 0.16F);
  EXPECT_FLOAT_EQ(wes[1][2], 3 * 1.4F);
}

// With the wave of 8 the mean height would be 1.9, without it about 1.2. Measured against the
// lifted mean, the ordinary waves of 1 would look too small.
TEST(FindCharacteristicPWaves, ASingleHugeWaveDoesNotLiftTheMean) {
  StartCycles(3, "0000000000");
  for (const int cycle : {1, 2, 3, 4}) SetPHeights(cycle, 1.5, 0);
  SetPHeights(9, 8, 0);
  FindCharacteristicPWaves();
  EXPECT_EQ(Marks(), "1111111111");
}

TEST(FindCharacteristicPWaves, AsksLessWhenTooFewCyclesAreLeft) {
  StartCycles(3, "000000");
  // Two premature cycles and two with low P waves leave only two ordinary ones of six, so the
  // stricter choice is given up and all six are marked.
  for (const int cycle : {1, 2}) RRPatternCode[1][cycle] = kPrematureWithPausePattern;
  for (const int cycle : {3, 4}) SetPHeights(cycle, 0.3, 0);
  FindCharacteristicPWaves();
  EXPECT_EQ(Marks(), "111111");
}

// Only one cycle here has type 0. The search gives up on it, except when the wide complexes come
// from pre-excitation.
TEST(FindCharacteristicPWaves, StopsAtASingleCycleUnlessTheConductionChanges) {
  for (const int kind : {WideQrsKind::kNone, WideQrsKind::kPreExcitation}) {
    StartCycles(3, "4043");
    WideQrsGroupKind = kind;
    FindCharacteristicPWaves();
    EXPECT_EQ(AbortFlag, kind == WideQrsKind::kNone);
  }
}

TEST(FindCharacteristicPWaves, TwoLeadsAreEnoughInThePassOfTheChestLeads) {
  for (const bool with_v6 : {true, false}) {
    StartCycles(12, "00000", std::vector(5, 190));  // too fast for V2 to V5
    RecordedLeadCount = 12;
    SplitIntoTwoPasses();
    // V6 decides whether the second pass has enough leads. Without it the abort flag is raised,
    // though the marks of the first pass stay as they are.
    CycleRejected[kLeadV6].Fill(with_v6 ? kCycleAccepted : kCycleRejected);
    FindCharacteristicPWaves();
    EXPECT_EQ(AbortFlag, !with_v6);
    EXPECT_EQ(CharacteristicCycleCount[2], with_v6 ? 5 : 0);
    EXPECT_EQ(Marks(), "11111");
  }
}

TEST(FindCharacteristicPWaves, TakesAMissingOnsetFromTheLeadsThatAgree) {
  StartCycles(3, "00000");
  CyclePoint[Landmark::kPOnset][1][3] = 0;
  // Lead 1 has by far the tallest P wave but stands alone with 0.24 s. The onset is set 40 samples
  // (0.16 s) before the QRS complex, as the other two leads have it: agreement counts for more
  // than height.
  CycleParameters[1][3][EcgParameter::kPq] = 0.24;
  CycleParameters[1][3][EcgParameter::kP] = 3;
  FindCharacteristicPWaves();
  EXPECT_EQ(CyclePoint[Landmark::kPOnset][1][3], CycleQrsOnset[1][3] - 40);
}

TEST(FindCharacteristicPWaves, DistrustsWidePWavesThatBeginAtTheTWave) {
  StartCycles(3, "00000000", std::vector(8, 170));
  // Five of eight cycles get an early, widened P wave, 68 samples (0.272 s) before the complex.
  // Though they are the majority, the PQ must come from the three others.
  for (const int cycle : {2, 3, 5, 6, 8}) {
    PlaceP(cycle, 68);
    CyclePoint[Landmark::kPEnd][1][cycle] += 28;
  }
  FindCharacteristicPWaves();
  EXPECT_FLOAT_EQ(NarrowPDuration, 0.1F);
  EXPECT_FLOAT_EQ(dpq0, 0.16F);
}

TEST(FindCharacteristicPWaves, RemovesWavesThatKeepToTheTWave) {
  for (const int tied_cycles : {4, 5}) {  // 4 and 6 pairs
    StartCycles(3, "000000000", {160, 240, 160, 240, 160});
    IrregularRRFlag = 1;
    for (int cycle = 2; cycle < 2 + tied_cycles; ++cycle) {
      // In lead 1 the wave follows the T wave of the cycle before at a fixed distance, however
      // long the interval is. Five such cycles are enough to delete the P wave, four are not, and
      // lead 2 keeps its own in both cases.
      CycleLandmarkTable[1][cycle][Landmark::kPOnset] = CycleTEnd[1][cycle - 1] + 10;
      CycleLandmarkTable[1][cycle][Landmark::kPApex] = CycleTEnd[1][cycle - 1] + 22;
    }
    FindCharacteristicPWaves();
    EXPECT_EQ(CycleParameters[1][3][EcgParameter::kP], tied_cycles == 5 ? 0 : 1);
    EXPECT_EQ(CycleParameters[2][3][EcgParameter::kP], 1);
  }
}

TEST(FindCharacteristicPWaves, CorrectsTheResultOfTheLeads) {
  StartCycles(3, "00000");
  // Three notched cycles of five make the lead notched, two don't.
  for (const int cycle : {1, 2, 3}) CycleFormCodes[1][cycle][EcgLeadCode::kNotchedP] = WaveCode::kTwoHumps;
  for (const int cycle : {1, 2}) CycleFormCodes[2][cycle][EcgLeadCode::kNotchedP] = WaveCode::kTwoHumps;
  for (int cycle = 1; cycle <= 5; ++cycle) CycleParameters[3][cycle][EcgParameter::kPq] = 0.12;
  for (const int lead : {1, 3}) {
    EcgResult.Parameters[lead][EcgParameter::kPositiveP] = 0.7;
    EcgResult.Parameters[lead][EcgParameter::kPq] = 0.2;
  }
  // Already higher than the mean of the chosen cycles, which is 1, so it must not be lowered.
  EcgResult.Parameters[2][EcgParameter::kPositiveP] = 1.5;
  FindCharacteristicPWaves();

  const auto& result = EcgResult.Parameters;
  EXPECT_FLOAT_EQ(result[1][EcgParameter::kPositiveP], 1);
  EXPECT_FLOAT_EQ(result[1][EcgParameter::kPq], 0.16F);
  EXPECT_EQ(EcgResult.LeadCodes[1][EcgLeadCode::kNotchedP], WaveCode::kTwoHumps);
  EXPECT_FLOAT_EQ(result[2][EcgParameter::kPositiveP], 1.5);
  EXPECT_EQ(EcgResult.LeadCodes[2][EcgLeadCode::kNotchedP], 0);
  // No cycle of this lead has the PQ of the others: only the heights are taken.
  EXPECT_FLOAT_EQ(result[3][EcgParameter::kPositiveP], 1);
  EXPECT_FLOAT_EQ(result[3][EcgParameter::kPq], 0.2F);
}

TEST(SelectSimilarCycles, AveragesTheBestTwoOnALevelBaseline) {
  for (const int reference_lead : {1, 0}) {
    StartCycles(3, "000000");
    PassReferenceLead[1] = reference_lead;
    ReferenceLandmark[1] = Landmark::kQrsOnset;
    AveragedCyclePreOnset = 60;
    SetPHeights(3, 1.2, 0);
    SetPHeights(5, 1.3, 0);
    // A sloping baseline under cycle 3, whose stretch begins at sample 470. Sample 480 holds 25 on
    // this line, so the 0 expected at index 10 of the average shows that the slope is taken out.
    // Index 70 falls on the two waves: (100 + 120) / 2 = 110.
    DrawLines(RecordSignal[2], {{470, 30}, {530, 0}});
    AddWave(RecordSignal[2], 540, 100, 5);
    AddWave(RecordSignal[2], 940, 120, 5);
    FindCharacteristicPWaves();
    SelectSimilarCycles();

    // Without a reference lead the cycles can't be lined up: none is averaged and the
    // representative cycle is rejected, but the mean P height is still found.
    const bool aligned = reference_lead != 0;
    EXPECT_FLOAT_EQ(Ap1_har[2], 1.25);
    EXPECT_EQ(SimilarCycleCount[2], aligned ? 2 : 0);
    EXPECT_EQ(CycleRejected[2][kRepresentativeCycle], !aligned);
    EXPECT_EQ(AveragedCycle[2][10], 0);
    EXPECT_EQ(AveragedCycle[2][70], aligned ? 110 : 0);
  }
}

TEST(SelectSimilarCycles, SurvivesMissingSamples) {
  StartCycles(3, "000000");
  PassReferenceLead[1] = 1;
  ReferenceLandmark[1] = Landmark::kQrsOnset;
  AveragedCyclePreOnset = 60;
  RecordSignal[2].Fill(kMissingSample);
  // Only the first sample of each stretch is real, so the averaging meets gaps everywhere else.
  for (int cycle = 1; cycle <= 6; ++cycle) RecordSignal[2][CycleQrsOnset[1][cycle] - 60] = 0;
  FindCharacteristicPWaves();
  EXPECT_NO_THROW(SelectSimilarCycles());
  EXPECT_EQ(SimilarCycleCount[2], 2);
}

}  // namespace
}  // namespace ecg
