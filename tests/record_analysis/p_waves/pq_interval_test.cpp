/*
 * Checks how An_pq settles the PQ of each cycle and of the record, and how SummarizePP derives the
 * PP intervals and the P duration. Most PQ tests go through SettlePq, because An_pq needs the
 * characteristic P waves found before it. Distances are set in samples and results read in
 * seconds, at 4 ms a sample.
 */
#include "record_analysis/p_waves/pq_interval.h"

#include <gtest/gtest.h>

#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/pp_interval.h"
#include "record_analysis/rhythm/conduction_block.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/processing_options.h"
#include "support/measured_cycles.h"

namespace ecg {
namespace {

using namespace measured;

void SettlePq() {
  FindCharacteristicPWaves();
  An_pq();
}

void FlattenPWaves() {
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) SetPHeights(cycle, 0.1, 0);
}

TEST(RecordPq, ComesFromTheStrongLeadsWithTheLongestPq) {
  StartCycles(3, "000000");
  for (int cycle = 1; cycle <= 6; ++cycle) {
    CycleParameters[1][cycle][EcgParameter::kPq] = 0.148;
    CycleParameters[2][cycle][EcgParameter::kPq] = 0.168;
  }
  SettlePq();
  // Lead 1, with the shortest PQ, has no part in it: the value is the mean of 0.168 and 0.16
  // weighted by 1.08 and 1.4, about 0.1635. The PQ of a cycle is in whole samples, here 41, hence
  // 0.164.
  EXPECT_NEAR(dpq0, (0.168 * 1.08 + 0.16 * 1.4) / 2.48, 1e-6);
  EXPECT_NEAR(Dpq[1][3], 0.164, 0.0005);
}

TEST(RecordPq, RangeLeavesOutTheExtremeCycles) {
  StartCycles(3, "00000000");
  // The four cycles get PQs of 0.12, 0.132, 0.2 and 0.212 s. PqMin and PqMax keep the outermost,
  // but the reported range begins and ends one step further in.
  const int samples[] = {30, 33, 50, 53};
  for (int i = 0; i < 4; ++i) PlaceP(2 + i, samples[i]);
  SettlePq();
  EXPECT_FLOAT_EQ(PqMin, 0.12F);
  EXPECT_FLOAT_EQ(PqMax, 0.212F);
  EXPECT_FLOAT_EQ(EcgResult.Parameters[kRecordRow][EcgParameter::kShortestPq], 0.132F);
  EXPECT_FLOAT_EQ(EcgResult.Parameters[kRecordRow][EcgParameter::kLongestPq], 0.2F);
}

TEST(RecordPq, AStrongEarlierWaveReplacesAWeakPOnce) {
  StartCycles(3, "000000");
  SetPHeights(3, 0.1, 0);
  // Cycles 3 and 4 get the same earlier waves, but only cycle 3 has a weak P wave. Cycle 4 keeps
  // its 0.16 s, so the marks alone don't replace anything.
  for (const int cycle : {3, 4}) {
    CycleExtraPWave[1][cycle] = CycleQrsOnset[1][cycle] - 70;
    TWavePPosition[1][cycle - 1] = CycleQrsOnset[1][cycle] - 110;
    CycleExtraPWaveWeight[1][cycle] = 0.2;
    CycleTWaveMarkWeight[1][cycle - 1] = 9;
  }
  SettlePq();
  EXPECT_FLOAT_EQ(Dpq[1][3], 0.24F);
  EXPECT_FLOAT_EQ(Dpq[1][4], 0.16F);
}

TEST(RecordPq, IsDroppedWhenItFillsMostOfTheInterval) {
  StartCycles(3, "000000");
  // 65 samples of a mean interval of 120 are more than half of it.
  for (int cycle = 1; cycle <= 6; ++cycle) PlaceP(cycle, 65);
  RecordMeanRR = 120;
  SettlePq();
  EXPECT_EQ(dpq0, 0);
}

TEST(RecordPq, WithoutPWavesComesFromWavesInT) {
  StartCycles(12, "000000");
  FlattenPWaves();
  SettlePq();
  EXPECT_EQ(dpq0, 0);

  // The next complex begins 200 samples after this one, so a wave at 100 is 100 samples (0.4 s)
  // ahead of it. The one at 60 below would be 140 samples ahead.
  for (int cycle = 1; cycle <= 4; ++cycle) CycleTWaveMark[1][cycle] = CommonQrsOnset[1][cycle] + 100;
  CycleTWaveMarkWeight.Fill(2);
  SettlePq();
  EXPECT_FLOAT_EQ(dpq0, 0.4F);

  for (int cycle = 1; cycle <= 4; ++cycle) CycleTWaveMark[1][cycle] = CommonQrsOnset[1][cycle] + 60;
  // The 0.4 s of the run before must not be mistaken for a new result.
  dpq0 = 0;
  SettlePq();
  EXPECT_EQ(dpq0, 0) << "0.56 s are too long for a PQ";
}

TEST(RecordPq, NoisyRecordIsJudgedByAnAnalysedLead) {
  for (const int noisy_lead : {1, 2}) {
    StartCycles(2, "000000");
    LeadCount = RecordLeadCount = 1;
    // The only analysed lead is lead 2. Noise in lead 1 must not stop the analysis, although lead
    // 1 is the first in the tables.
    LeadList[1] = 2;
    FlattenPWaves();
    for (int cycle = 1; cycle <= 4; ++cycle) CycleLeadStatus[noisy_lead][cycle] = kLeadBaselineMoves;
    SettlePq();
    EXPECT_EQ(AbortFlag, noisy_lead == 2);
  }
}

TEST(SummarizePP, FindsTheTypicalAndTheShortestConfirmedInterval) {
  StartCycles(3, "00000000", {200, 160, 200, 163, 210, 100, 200});
  FindCharacteristicPWaves();
  SummarizePP();
  EXPECT_EQ(CyclePPosition[1][1], 100);
  EXPECT_EQ(P_P_mean, 200);
  // 160 and 163 confirm each other and give 162. The single 100 is shorter, but nothing supports
  // it.
  EXPECT_EQ(P_P_min, 162);
}

TEST(SummarizePP, TakesTheDurationFromTheClearestLeadOrFromAll) {
  struct Case {
    std::vector<double> heights;  // of P waves of 0.08, 0.1 and 0.12 s; the last lead is the noisiest
    float duration;
  };
  const Case cases[] = {{{1, 0.9, 2}, 0.1F}, {{1.5, 1, 0.5}, 0.08F}, {{0.5, 0.3, 0.5}, 0.1F}, {{0.3, 0.3, 0.3}, 0}};
  for (const Case& c : cases) {
    StartCycles(3, "00000");
    // Stands in for the search, which isn't run here: all five cycles count as characteristic in
    // each lead.
    LeadCharacteristicCount.Fill(CharacteristicCycleCount[1] = 5);
    AtrialActivityLevel[3] = 2;
    for (int lead = 1; lead <= 3; ++lead) {
      auto& result = EcgResult.Parameters[lead];
      MeanAp1[lead] = result[EcgParameter::kP] = result[EcgParameter::kPositiveP] = c.heights[lead - 1];
      result[EcgParameter::kPDuration] = 0.06 + 0.02 * lead;
    }
    SummarizePP();
    EXPECT_FLOAT_EQ(RecordPDuration, c.duration) << &c - cases;
  }
}

TEST(RecordPq, AnExtraWaveConfirmsALongPqOnlyWhereItHasAPosition) {
  for (const int position : {0, 10}) {
    StartCycles(3, "000000");
    CycleQrsOnset[1][1] = 80;
    // The P wave is put 75 samples (0.3 s) before the complex but has no height, so any weight it
    // gets must come from the extra wave.
    PlaceP(1, 75);
    SetPHeights(1, 0, 0);
    CyclePWavePosition[1][1] = position;
    CyclePWavePeak[1][1] = 20;
    SettlePq();
    EXPECT_FLOAT_EQ(wes[1][1], position > 0 ? 2 : 0);
  }
}

}  // namespace
}  // namespace ecg
