/*
 * Runs synthetic records from the search for cycles to the waves of each lead. FindCycles loads a
 * record and builds its cycles, DelineateCycles finds the ends of T, and DelineateWaves then fills
 * the landmark tables and the representative cycle. The steps hand their results on through
 * globals, so they have to run in this order; a lead that can't be delineated shows in
 * CycleRejected and, if it is vital, in AbortFlag.
 */
#include "record_analysis/delineation/wave_delineation.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "record_analysis/cycles/build_cycles.h"
#include "record_analysis/delineation/cycle_delineation.h"
#include "record_analysis/delineation/lead/lead_delineation.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/landmarks/landmark_record.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/processing_options.h"
#include "recording/working_files.h"
#include "support/pulses.h"

namespace ecg {
namespace {

void FindCycles(const SyntheticEcg& ecg) {
  ResetRecordedData();
  UseAsRecord(ecg);
  WorkMode = kMonitoringMode;
  PatientAge = 50;
  SetupRecordAnalysis();
  BuildCycles();
  // ASSERT leaves just this function, so the calling test runs on after a failure here.
  ASSERT_EQ(AbortFlag, 0);
}

TEST(DelineateCycles, FindsTheEndsOfTAndForgetsOldTpStretches) {
  FindCycles({.beats = RegularBeats(10.0, 1.0)});
  CommonQrsOnset[1][4] = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) QrsPointTable[kRPeak][lead][4] = 0;
  TpLength[kLeadII][5] = TpSwing[kLeadII][5] = 500;

  DelineateCycles();

  EXPECT_NEAR(TypicalQt, 103, 8);
  EXPECT_NEAR(CycleTEnd[1][2] - CommonQrsOnset[1][2], TypicalQt, 2);
  // Slot 0 comes before the first cycle and gives it an end of T to start behind.
  EXPECT_EQ(CycleTEnd[1][0], 5);
  EXPECT_EQ(CycleType[1][4], kExcludedCycle);
  EXPECT_EQ(AtrialActivityLevel[kLeadII], 0);
}

TEST(DelineateWaves, FindsTheWavesOfAHealthyHeart) {
  struct Case {
    double interval;
    std::vector<int> leads;
  };
  for (const Case& c : {Case{0.8, kAllLeads}, Case{1.2, {2}}, Case{0.56, {2, 7, 11}}}) {
    const SyntheticEcg ecg{.beats = RegularBeats(10.0, c.interval), .leads = c.leads, .noise = 5.0};
    FindCycles(ecg);
    DelineateCycles();
    DelineateWaves();

    ASSERT_EQ(AbortFlag, 0) << c.interval;
    EXPECT_EQ(RecordCycleCount, Cikl[1]);
    // Beats count from 0 and cycles from 1, so beats[3] is cycle 4; times become samples at 250 a
    // second.
    const double r_peak = 250 * ecg.beats[3].time;
    const auto& landmarks = CycleLandmarkTable[kLeadII][4];
    EXPECT_NEAR(landmarks[Landmark::kPApex], r_peak - 40, 4) << c.interval;
    EXPECT_NEAR(CycleQrsOnset[1][4], r_peak - 11, 4) << c.interval;
    EXPECT_NEAR(landmarks[Landmark::kRApex], r_peak, 1) << c.interval;
    EXPECT_NEAR(landmarks[Landmark::kTApex], r_peak + 70 * std::sqrt(c.interval), 5) << c.interval;
    EXPECT_NEAR(CycleParameters[kLeadII][kRepresentativeCycle][EcgParameter::kR], 11.5, 1.0) << c.interval;
    EXPECT_NEAR(CycleParameters[kLeadII][kRepresentativeCycle][EcgParameter::kPq], 0.16, 0.03) << c.interval;
    EXPECT_NEAR(TypicalOffset[Landmark::kJPoint], -23, 5) << c.interval;
  }
}

TEST(DelineateWaves, StopsOnlyForALeadThatTheDiagnosisNeeds) {
  for (const int lost : {kLeadV1, kLeadV2}) {
    FindCycles({.beats = RegularBeats(10.0, 1.0), .leads = {kLeadII, kLeadV1, kLeadV2, kLeadV5}});
    DelineateCycles();
    // Set after DelineateCycles, so that it meets just the search for waves. Cycle 3 is lost in
    // either lead, but the loss of V2 stops the analysis and that of V1 doesn't.
    CycleLeadStatus[lost].Fill(kLeadBaselineMoves);

    DelineateWaves();

    EXPECT_EQ(CycleRejected[lost][3], kCycleNotDelineated);
    EXPECT_EQ(AbortFlag, lost == kLeadV2);
    EXPECT_EQ(RecordCycleCount == 0, lost == kLeadV2);
  }
}

TEST(DelineateLead, StoresNothingOfAnotherCycle) {
  StartFlatRecord(1);
  PacemakerFlag = 1;
  // 77, 12 and 3 play the leftovers of another cycle in the shared buffers; the flat lead isn't
  // delineated, so its entries have to be 0 instead.
  LandmarkVector.Fill(77);
  PacingStimulusDistance.Fill(12);
  PacingStimulusLeadValue.Fill(3);

  DelineateLead(1, 1, 1, true, 1);

  EXPECT_EQ(CycleRejected[1][1], kCycleNotDelineated);
  EXPECT_EQ(CycleLandmarkTable[1][1][Landmark::kRApex], 0);
  EXPECT_EQ(CyclePacingOffsets[1][1][kAtrialStimulus], 0);
  EXPECT_EQ(CyclePacingSpikeData[1][1][kVentricularStimulus], 0);
}

}  // namespace
}  // namespace ecg
