/*
 * Feeds the rhythm screens small hand-made cycle sequences and compares what they leave in the
 * shared global tables. StartCycleSequence comes first in each case, the inputs of that case go on
 * top of it, then the screens run and the flags, sums and findings are read back. Many cases lie
 * in pairs just either side of a limit, so a shifted limit shows up as a failure.
 */
#include "record_analysis/rhythm/rhythm_screens.h"

#include <gtest/gtest.h>

#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/conduction_block.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "support/cycle_sequence.h"

namespace ecg {
namespace {

using Findings = std::vector<int>;

// The digits stand one per cycle, so "010" marks the second. With intervals 160 and 220 a
// migration value of 1 holds the mark back and 2 lets it through. Both marking steps run before
// the check, so a case shows their joint result.
TEST(RhythmScreens, MarksPrematureCycles) {
  const struct {
    int before;
    int after;
    const char* patterns;
    int migration;
    const char* types;
  } cases[] = {
      {130, 200, "010", 0, "010"}, {160, 240, "010", 0, "010"}, {160, 220, "010", 1, "000"},
      {160, 220, "010", 2, "010"}, {190, 200, "070", 0, "010"}, {130, 270, "000", 2, "000"},
  };
  for (const auto& c : cases) {
    StartCycleSequence({200, c.before, c.after});
    SetCycleDigits(RRPatternCode, c.patterns);
    Mig10[1][2] = c.migration;
    MarkPrematureByIntervals();
    MarkPrematureByPWaves();
    EXPECT_EQ(CycleTypeDigits(), c.types) << c.before << " " << c.after;
  }
}

// Half of the 124 samples between P waves is 62: a wave at 71 still counts as halfway, one at 72
// doesn't. Flutter doubles the rate, 120 to 240.
TEST(RhythmScreens, WavesHalfwayBetweenFastPWavesSuggestFlutter) {
  const struct {
    int rate;
    int offset;
    bool flutter;
    float other_p_waves;
  } cases[] = {{120, 71, true, 0}, {120, 72, false, 0}, {110, 71, false, 1.5F}};
  for (const auto& c : cases) {
    StartCycleSequence(std::vector(10, 124), 124, 1);
    RecordHeartRate = c.rate;
    EcgResult.Parameters[1][EcgParameter::kPositiveP] = CycleParameters[1][0][EcgParameter::kP] = 1.5F;
    for (int cycle = 1; cycle <= 6; ++cycle) {
      CycleParameters[1][cycle][EcgParameter::kPositiveP] = 1.5F;
      CycleLandmarkTable[1][cycle][Landmark::kPApex] = 124 * cycle;
      CycleTPoint[1][cycle] = 124 * cycle + c.offset;
      CycleTAmplitude[1][cycle] = 10;
    }
    ScreenFlutterWaves();
    EXPECT_EQ(RhythmFindings[RhythmFinding::kDoubtfulFlutter], c.flutter);
    EXPECT_EQ(AtrialWaveAmplitudeSum, c.flutter ? 15 : 0);
    EXPECT_EQ(AtrialWaveRate, c.flutter ? 240 : 0);
    EXPECT_EQ(NonFlutterPAmplitudeSum, c.other_p_waves);
  }
}

TEST(RhythmScreens, LonePWavesAtASlowRateNameABlock) {
  const struct {
    int rate;
    int blocked;
    int irregular;
    int pq_change;
    Findings findings;
  } cases[] = {
      {54, 4, 0, PqChange::kNone, {RhythmFinding::kMobitz2}},          {64, 4, 0, PqChange::kNone, {}},
      {64, 4, 0, PqChange::kLarge, {RhythmFinding::kCompleteAvBlock}}, {65, 4, 0, PqChange::kLarge, {}},
      {50, 1, 1, PqChange::kLengthening, {RhythmFinding::kMobitz1}},   {50, 1, 1, PqChange::kNone, {}},
      {50, 3, 0, PqChange::kNone, {RhythmFinding::kMobitz2}},
  };
  for (const auto& c : cases) {
    // The only lead isn't lead I; its tall P waves can be trusted.
    StartCycleSequence(std::vector(8, 300), 300, 1);
    LeadList[1] = kLeadII;
    EcgResult.Parameters[kLeadII][EcgParameter::kPositiveP] = 2.5F;
    RecordHeartRate = c.rate;
    IrregularRRFlag = c.irregular;
    IzmPq = c.pq_change;
    // Cycle 2 gets its extra wave at sample 410, cycle 3 at 710; four blocked waves fill cycles 2
    // to 5.
    for (int cycle = 2; cycle < 2 + c.blocked; ++cycle) CycleExtraPWave[1][cycle] = 300 * cycle - 190;
    ScreenConductionBlocks();
    EXPECT_EQ(RaisedFindings(), c.findings) << c.rate << " " << c.blocked;
  }
}

}  // namespace
}  // namespace ecg
