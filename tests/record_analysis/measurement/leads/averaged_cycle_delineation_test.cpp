/*
 * Checks the delineation of averaged cycles, which puts amplitudes, intervals and codes into
 * EcgResult for each lead. StartAveragedCycles draws one cycle and copies it to the first lead,
 * and the tests then run either the measurement of all waves or the P wave correction. The
 * delineation works on shared state, so the first test also checks that the record length is kept
 * and leftovers are cleared.
 */
#include "record_analysis/measurement/leads/averaged_cycle_delineation.h"

#include <gtest/gtest.h>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/lead/cycle_polyline.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/landmarks/landmark_record.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "support/pulses.h"

namespace ecg {
namespace {

float Value(int parameter) { return EcgResult.Parameters[1][parameter]; }

/// The first of two leads has P (1.5 mm), R (12 mm), S and T (4 mm), PQ 160 ms, QRS 80 ms and QT 380 ms; the second one
/// is flat.
void StartAveragedCycles() {
  StartFlatRecord(2);
  RecordMeanRR = 200;
  DelineationSweep = 2;
  AveragedCyclePreOnset = 65;
  // Offsets count back from the QRS onset at 65, so points behind it are negative: P starts at 65
  // - 40 = 25 and T ends at 65 + 95 = 160.
  TypicalOffset[Landmark::kPOnset] = 40;
  TypicalOffset[Landmark::kJPoint] = -20;
  TypicalOffset[Landmark::kTOnset] = -45;
  TypicalOffset[Landmark::kTEnd] = TypicalOffset[Landmark::kUEnd] = -95;
  LeadSignal& drawing = LeadWorkSignal;
  // Ten units are 1 mm and one sample is 4 ms. The 95 samples from 65 to 160 thus make the QT of
  // 380 ms.
  DrawLines(drawing,
            {{25, 0}, {37, 15}, {49, 0}, {65, 0}, {73, 120}, {80, -30}, {85, 0}, {110, 0}, {138, 40}, {160, 0}});
  for (int i = 1; i <= kAveragedCycleLength; ++i) AveragedCycle[1][i] = drawing[i];
}

TEST(DelineateAveragedCycles, MeasuresEachLeadAndLeavesTheRecordAsLongAsItWas) {
  StartAveragedCycles();
  // What the last cycle of the record has left must not count.
  OriginRise = 50;
  ExpectedLandmark[Landmark::kPEnd] = 2400;
  ExtraPApex = 2300;

  DelineateAveragedCycles(AveragedCycleUse::kAllWaves);
  EXPECT_NEAR(Value(EcgParameter::kPositiveP), 1.5, 0.3);
  EXPECT_NEAR(Value(EcgParameter::kR), 12.0, 0.3);
  EXPECT_NEAR(Value(EcgParameter::kS), 3.0, 0.3);
  EXPECT_NEAR(Value(EcgParameter::kPositiveT), 4.0, 0.3);
  EXPECT_NEAR(Value(EcgParameter::kPq), 0.16, 0.02);
  EXPECT_NEAR(Value(EcgParameter::kQrs), 0.08, 0.013);
  EXPECT_NEAR(Value(EcgParameter::kQt), 0.38, 0.02);
  EXPECT_EQ(EcgResult.LeadCodes[1][EcgLeadCode::kPShape], WaveCode::kUprightP);
  // The flat second lead has nothing to measure, and its representative cycle must be rejected.
  EXPECT_EQ(CycleRejected[2][kRepresentativeCycle], kCycleRejected);
  EXPECT_EQ(RecordLength, 2500);
  EXPECT_EQ(OriginRise, 0);
  EXPECT_EQ(ExpectedLandmark[Landmark::kPEnd], 0);
  EXPECT_EQ(ExtraPApex, 0);
}

// The drawn PQ is 0.16 s. A record PQ of 0.22 s or a characteristic height of only 0.5 prevents
// the correction.
TEST(DelineateAveragedCycles, CorrectsOnlyACharacteristicPWave) {
  const struct {
    float record_pq, characteristic_height;
    bool corrected;
  } cases[] = {{0.16F, 1.0F, true}, {0.22F, 1.0F, false}, {0.16F, 0.5F, false}};
  for (const auto& c : cases) {
    StartAveragedCycles();
    SimilarCycleCount[1] = 2;
    dpq0 = c.record_pq;
    MeanAp1[1] = c.characteristic_height;
    DelineateAveragedCycles(AveragedCycleUse::kPWaveCorrection);
    EXPECT_NEAR(Value(EcgParameter::kP), c.corrected ? 1.5 : 0.0, 0.3) << "case " << &c - cases;
    // This use may fill in P only; R stays at zero although the drawing has one of 12 mm.
    EXPECT_EQ(Value(EcgParameter::kR), 0.0F);
  }
}

}  // namespace
}  // namespace ecg
