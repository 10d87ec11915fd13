/*
 * Checks how extra P waves found in single leads are weighed against the other leads and turned
 * into one agreed wave per cycle. StartCycles prepares two cycles, the tests enter wave positions
 * by lead and cycle, and AgreeOnExtraPWaves writes the agreed position and weight.
 */
#include "record_analysis/measurement/agreed_p_waves.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/rhythm/conduction_block.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "support/pulses.h"

namespace ecg {
namespace {

void StartCycles(int lead_count) {
  StartFlatRecord(lead_count);
  Cikl[1] = 2;
  CyclePWavePeak.Fill(10);
  CycleTAmplitude.Fill(20);
}

// A wave 16 samples away in another lead still confirms, one 17 away does not. Leads with a clear
// P but no extra wave speak against it: one confirmation outweighs one such lead, but not two.
TEST(AgreeOnExtraPWaves, AcceptsAWaveThatOtherLeadsConfirmOrDoNotDeny) {
  const struct {
    const char* name;
    int lead_count, lead, in_v3;
    std::vector<int> leads_with_clear_p;
    int agreed;
  } cases[] = {
      {"alone among three", 3, 2, 0, {}, 500},
      {"denied among three", 3, 2, 0, {1}, 0},
      {"alone among twelve", 12, 7, 0, {}, 0},
      {"confirmed", 12, 7, 516, {1}, 500},
      {"too far to confirm", 12, 7, 517, {}, 0},
      {"confirmed once, denied twice", 12, 7, 510, {1, 2}, 0},
      {"only in leads with large T waves", 12, 8, 510, {}, 0},
  };
  for (const auto& c : cases) {
    StartCycles(c.lead_count);
    CyclePWavePosition[c.lead][2] = 500;
    CyclePWavePosition[9][2] = c.in_v3;
    for (const int lead : c.leads_with_clear_p) CycleParameters[lead][2][EcgParameter::kP] = 1.4F;
    AgreeOnExtraPWaves();
    EXPECT_EQ(CycleExtraPWave[1][2], c.agreed) << c.name;
  }
}

// The waves at 495 and 500 are taken for one, so both entries get the same weight of 3.
TEST(AgreeOnExtraPWaves, JoinsAWaveInTWithTheSameWaveBeforeTheNextCycle) {
  StartCycles(12);
  TWavePPosition[1][1] = 495;
  CycleTPoint[1][1] = 495;
  CycleTSecondPoint[1][1] = 485;
  CyclePWavePosition[2][2] = 500;
  AgreeOnExtraPWaves();
  EXPECT_EQ(CycleTWaveMark[1][1], 485);
  EXPECT_EQ(CycleTWaveMarkWeight[1][1], 3.0F);
  EXPECT_EQ(CycleExtraPWave[1][2], 500);
  EXPECT_EQ(CycleExtraPWaveWeight[1][2], 3.0F);
}

// Position 0 means no wave. Sample 13 is less than 16 from it, so empty leads would confirm the
// wave if their zeros were compared.
TEST(AgreeOnExtraPWaves, LeadsWithoutAWaveDoNotConfirmOneAtTheStartOfTheRecord) {
  StartCycles(12);
  CyclePWavePosition[1][1] = 13;
  AgreeOnExtraPWaves();
  EXPECT_EQ(CycleExtraPWave[1][1], 0);
}

}  // namespace
}  // namespace ecg
