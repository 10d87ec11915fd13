/*
 * Checks two steps that belong together: MeasureInterference finds the size of atrial waves and
 * tremor in a lead, and CorrectForAtrialWaves uses these sizes to reduce ST and T amplitudes and
 * to drop doubtful codes. Both work on EcgResult and the cycle tables, which StartCycles fills for
 * one lead with ten cycles. The tests of the correction enter the interference by hand, so they do
 * not depend on the measurement.
 */
#include "record_analysis/measurement/leads/interference.h"

#include <gtest/gtest.h>

#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/measurement/leads/interference_correction.h"
#include "record_analysis/measurement/result_codes.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/record_rhythm.h"
#include "support/pulses.h"

namespace ecg {
namespace {

Single& Value(int parameter) { return EcgResult.Parameters[1][parameter]; }

void StartCycles(int rhythm) {
  StartFlatRecord(1);
  Cikl[1] = 10;
  CycleQrsOnset.Fill(100);
  EcgResult.RecordCodes[EcgRecordCode::kRhythm] = rhythm;
  // The rhythm has to be set both as the record's code and as a finding; kNone sets no finding.
  RhythmFindings[rhythm] = rhythm != RhythmFinding::kNone;
}

TEST(MeasureInterference, TakesAtrialWavesFromTheirSearchOrElseFromTheCycles) {
  StartCycles(RhythmFinding::kFibrillation);
  CyclePWaveMean.Fill(10);
  // Two marked cycles out of ten are enough to give the lead a fibrillation amplitude.
  for (const int cycle : {2, 5}) CycleFormCodes[1][cycle][EcgLeadCode::kFibrillation] = WaveCode::kRegularLargeWaves;
  MeasureInterference();
  EXPECT_FLOAT_EQ(Value(EcgParameter::kFibrillation), 0.9F);

  // Once the search has an amplitude for the lead, it takes precedence over the cycles: 25 units
  // are 2.5 mm.
  LeadAtrialWaveAmplitude[1] = 25;
  MeasureInterference();
  EXPECT_FLOAT_EQ(Value(EcgParameter::kFibrillation), 2.5F);
}

TEST(MeasureInterference, TakesWavesBetweenTheBeatsOfASinusRhythmForTremor) {
  StartCycles(RhythmFinding::kNone);
  PassMeanRR[1] = 200;
  // Waves 12 units high and 6 samples wide to either side follow each other without a gap, so the
  // tremor should come out near 1.2 mm.
  for (int peak = 10; peak < 2400; peak += 12) AddWave(RecordSignal[1], peak, 12, 6);
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
    QrsPointTable[kQrsOnset][1][cycle] = 200 * cycle;
    QrsPointTable[kRPeak][1][cycle] = 200 * cycle + 10;
    // T ends 100 samples before the next QRS onset, which leaves a stretch free of beats in each
    // cycle.
    CycleTEnd[1][cycle] = 200 * cycle + 100;
  }
  MeasureInterference();
  EXPECT_EQ(Value(EcgParameter::kFibrillation), 0.0F);
  EXPECT_NEAR(Value(EcgParameter::kTremor), 1.2F, 0.2F);
}

// Without an atrial rhythm, waves of 0.6 move nothing at a tremor of 0.1 and move both values by
// 0.1 at a tremor of 0.2. Fibrillation moves them by 0.3, half its waves. Flutter takes ST no
// further than zero and also removes the notch code.
TEST(CorrectForAtrialWaves, MovesAmplitudesByTheInterferenceAtMost) {
  const struct {
    int rhythm;
    float waves, tremor;
    float st, negative_t;
    int split;
  } cases[] = {
      {RhythmFinding::kNone, 0.6F, 0.1F, -0.5F, 1.0F, WaveCode::kNotchedQrs},
      {RhythmFinding::kNone, 0.6F, 0.2F, -0.4F, 0.9F, WaveCode::kNotchedQrs},
      {RhythmFinding::kFibrillation, 0.6F, 0.0F, -0.2F, 0.7F, WaveCode::kNotchedQrs},
      {RhythmFinding::kRegularFlutter, 0.6F, 0.0F, 0.0F, 0.5F, 0},
  };
  for (const auto& c : cases) {
    StartCycles(c.rhythm);
    // With flutter the negative T ends at this value of the cycles, although 1.0 - 0.6 would be
    // 0.4.
    for (auto& cycle : CycleParameters[1]) cycle[EcgParameter::kNegativeT] = 0.5F;
    Value(EcgParameter::kFibrillation) = c.waves;
    Value(EcgParameter::kTremor) = c.tremor;
    Value(EcgParameter::kSt) = -0.5F;
    Value(EcgParameter::kNegativeT) = 1.0F;
    EcgResult.LeadCodes[1][EcgLeadCode::kRs] = WaveCode::kNotchedQrs;
    CorrectForAtrialWaves();
    SCOPED_TRACE(&c - cases);
    EXPECT_FLOAT_EQ(Value(EcgParameter::kSt), c.st);
    EXPECT_FLOAT_EQ(Value(EcgParameter::kNegativeT), c.negative_t);
    EXPECT_EQ(EcgResult.LeadCodes[1][EcgLeadCode::kRs], c.split);
  }
}

// The lead itself has no measured waves. Those of 30 units found elsewhere are enough to remove a
// negative phase of 0.5 mm, and the shape code must then follow the amplitudes.
TEST(CorrectForAtrialWaves, LargeWavesElsewhereExplainAShallowNegativeTPhase) {
  StartCycles(RhythmFinding::kNone);
  LargestAtrialWaveAmplitude = 30;
  Value(EcgParameter::kPositiveT) = 1.5F;
  Value(EcgParameter::kNegativeT) = 0.5F;
  EcgResult.LeadCodes[1][EcgLeadCode::kT] = WaveShape::kBiphasic;
  CorrectForAtrialWaves();
  EXPECT_EQ(Value(EcgParameter::kNegativeT), 0.0F);
  EXPECT_EQ(EcgResult.LeadCodes[1][EcgLeadCode::kT], WaveShape::kPositive);
}

}  // namespace
}  // namespace ecg
