/*
 * Checks how pauses and P waves without a QRS complex are turned into findings of conduction
 * block. The tests set intervals and wave positions in samples, where a cycle's interval ends at
 * its QRS onset, and then call the counting, the judging or the wave search directly. Fibrillation
 * is raised by hand where it should hold a finding back.
 */
#include "record_analysis/rhythm/conduction_block.h"

#include <gtest/gtest.h>

#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/p_waves/pp_interval.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "support/cycle_sequence.h"

namespace ecg {
namespace {

using Findings = std::vector<int>;

TEST(ConductionBlock, APauseOfTwoIntervalsIsASinoatrialBlock) {
  // With a mean and a preceding interval of 200, a pause of 376 is a block and 374 is not. A
  // premature cycle before the pause ("01") prevents the finding.
  const struct {
    int mean;
    int before;
    int pause;
    const char* types;
    bool block;
  } cases[] = {{200, 200, 400, "", true},   {200, 200, 376, "", true},      {200, 200, 374, "", false},
               {250, 300, 400, "", false},  {180, 250, 360, "0004", false}, {180, 250, 376, "0004", true},
               {200, 200, 400, "01", false}};
  for (const auto& c : cases) {
    StartCycleSequence({200, c.before, c.pause, 200}, c.mean);
    SetCycleDigits(CycleType, c.types);
    CheckConductionBlock(1, 3);
    EXPECT_EQ(RaisedFindings(), c.block ? Findings{RhythmFinding::kSinoatrialBlock} : Findings{}) << &c - cases;
  }
}

TEST(ConductionBlock, ALonePWaveIsJudgedByItsTime) {
  // The last P wave lies at 370 and the usual P-P interval is 200. A lone wave 170 samples later
  // is in time for a second-degree block, 169 is too early. Within the T wave, 120 isn't accepted
  // as a P wave and the pause is judged as if there were none.
  const struct {
    int behind_p;
    bool in_t_wave;
    int finding;
  } cases[] = {{170, false, RhythmFinding::kMobitz2},
               {169, false, RhythmFinding::kBlockedExtrasystole},
               {190, true, RhythmFinding::kMobitz2},
               {120, true, RhythmFinding::kSinoatrialBlock}};
  for (const auto& c : cases) {
    StartCycleSequence({200, 200, 400, 200});
    P_P_mean = 200;
    CyclePPosition[1][2] = 370;
    CyclePPosition[1][3] = 770;
    (c.in_t_wave ? TWavePPosition[1][2] : CycleExtraPWave[1][3]) = 370 + c.behind_p;
    // A code for a delta wave on the cycle behind the pause, which must disappear when a lone P
    // wave is found there.
    CycleFormCodes[kLeadI][3][EcgLeadCode::kWpw] = WaveCode::kDeltaWave;
    const bool lone_p = c.finding != RhythmFinding::kSinoatrialBlock;

    EXPECT_EQ(CountBlockedCycles(1), lone_p);
    // Counting must raise nothing by itself; the finding comes from the check that follows.
    EXPECT_EQ(RaisedFindings(), Findings{});
    CheckConductionBlock(1, 3);
    EXPECT_EQ(RaisedFindings(), Findings{c.finding}) << c.behind_p;
    EXPECT_EQ(CycleFormCodes[kLeadI][3][EcgLeadCode::kWpw] == 0, lone_p);
  }
}

TEST(ConductionBlock, ALengtheningPqIsMobitz1UnlessTheAtriaFibrillate) {
  for (const bool fibrillation : {false, true}) {
    StartCycleSequence({200, 200, 200, 360});
    for (int cycle = 1; cycle <= 3; ++cycle) {
      // PQ grows from 0.17 through 0.22 to 0.27 s. The record gets the value of the first cycle,
      // 0.17.
      Dpq[1][cycle] = 0.12F + 0.05F * cycle;
      wes[1][cycle] = 3;
    }
    RhythmFindings[RhythmFinding::kFibrillation] = fibrillation;
    CycleFormCodes[kLeadV1][4][EcgLeadCode::kFibrillation] = WaveCode::kMarkedWaves;
    CheckConductionBlock(1, 4);
    EXPECT_EQ(RhythmFindings[RhythmFinding::kMobitz1], !fibrillation);
    EXPECT_EQ(IzmPq, fibrillation ? PqChange::kNone : PqChange::kLengthening);
    EXPECT_FLOAT_EQ(EcgResult.Parameters[kRecordRow][EcgParameter::kPq], fibrillation ? 0 : 0.17F);
  }
}

TEST(ConductionBlock, FindsASmallWaveBetweenTheCycles) {
  // The height is reported without its sign and less the atrial activity: -20 with an activity of
  // 2 gives 18. A wave of 40, or one with its apex at 11 or 270, is not taken.
  const struct {
    int apex;
    int height;
    int activity;
    int found_height;
  } cases[] = {{200, 20, 0, 20}, {200, -20, 2, 18}, {200, 20, 12, 0}, {200, 20, 30, -10},
               {200, 40, 0, 0},  {270, 20, 0, 0},   {11, 20, 0, 0}};
  for (const auto& c : cases) {
    StartCycleSequence({400});
    // Puts the end of the T wave at the very start, so that almost the whole interval is open to
    // the search.
    CycleTEnd[1][0] = 1;
    AtrialActivityLevel[1] = c.activity;
    AddWave(RecordSignal[1], c.apex, c.height, 10);
    FindInterCycleWave(1, 1, 1);
    EXPECT_EQ(CyclePWavePosition[1][1], c.found_height != 0 ? c.apex : 0) << &c - cases;
    EXPECT_EQ(CyclePWavePeak[1][1], c.found_height) << &c - cases;
  }
}

TEST(ConductionBlock, InFibrillationOnlyAPWaveThatHasAPositionOutweighsTheWaves) {
  for (const int position : {0, 570}) {
    StartCycleSequence({200, 200, 400, 200});
    RhythmFindings[RhythmFinding::kFibrillation] = 1;
    CycleFormCodes[kLeadV1][3][EcgLeadCode::kFibrillation] = WaveCode::kSmallWaves;
    // The extra P wave is there in both runs, so the outcome depends on the position entered next.
    CycleExtraPWave[1][3] = 570;
    CyclePWavePosition[kLeadII][3] = position;
    CyclePWavePeak[kLeadII][3] = 12;  // without a position it is left from an earlier search
    EXPECT_EQ(CountBlockedCycles(1), position > 0);
  }
}

}  // namespace
}  // namespace ecg
