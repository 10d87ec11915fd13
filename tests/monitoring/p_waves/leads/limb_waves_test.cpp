/*
 * Checks how a wave in one limb lead is confirmed by a partner lead and refuted by a third one,
 * for both polarities and for partners of the same or the opposite sign.
 */
#include "monitoring/p_waves/leads/limb_waves.h"

#include <gtest/gtest.h>

#include "monitoring/p_waves/lead_waves.h"
#include "recording/signal_window.h"

namespace ecg::atrial {
namespace {

TEST(LimbWaveEstimate, NeedsTheWaveInTwoLeadsAndNotInTheThird) {
  const struct {
    int source, partner, third, partner_sign;
    int mean, confirmed;
  } cases[]{
      {20, 20, 0, 1, 0, 0},       {30, 21, 0, 1, 0, 0},   {30, 22, 0, 1, 26, 22},    {30, 38, 0, 1, 0, 0},
      {40, 30, -17, 1, 35, 30},   {40, 30, 18, 1, 35, 0}, {40, 41, 0, 1, 40, 40},    {30, -37, 0, -1, 34, 30},
      {-40, -45, 20, 1, -42, 40}, {-40, 45, 0, 1, 0, 0},  {-21, 21, 0, -1, -21, 21},
  };
  for (const auto& c : cases) {
    ResetRecordedData();
    LeadWave& wave = LeadWaveLists[1][2];
    wave.WaveOnset = 10;
    wave.WavePeak = 20;
    wave.WaveEnd = 30;
    wave.WaveAmplitude = c.source;
    // The partner's baseline rises under the wave.
    PortionSignalWindow[2][20] = c.partner + 5;
    PortionSignalWindow[2][30] = 10;
    PortionSignalWindow[3][20] = c.third;

    const LimbPattern pattern{1, 2, 3, c.partner_sign};
    const LimbMatch match = c.source > 0 ? EstimatePositiveLimbWave(pattern, 2) : EstimateNegativeLimbWave(pattern, 2);
    EXPECT_EQ(match.LimbMeanAmplitude, c.mean) << c.source << " and " << c.partner;
    EXPECT_EQ(match.LimbConfirmedAmplitude, c.confirmed) << c.source << " and " << c.partner;
  }
  EXPECT_EQ(EstimatePositiveLimbWave({1, 2, 3, 1}, 0).LimbConfirmedAmplitude, 0);
}

}  // namespace
}  // namespace ecg::atrial
