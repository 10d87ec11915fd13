#include "monitoring/p_waves/leads/limb_waves.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/window_samples.h"

namespace ecg::atrial {
namespace {

/// Up to this size a wave can be a P wave, whichever leads show it.
constexpr int kLargestHarmlessWave = 20;

/// `polarity` is 1 for a wave that points up in the source lead, -1 for one that points down.
LimbMatch EstimateLimbWave(const LimbPattern& pattern, int number, int polarity) {
  if (number == 0) return {};
  const LeadWave& wave = LeadWaveLists[pattern.source_lead][number];
  const int size = polarity * wave.WaveAmplitude;
  if (size <= kLargestHarmlessWave) return {};

  LimbMatch match{.LimbWaveStart = wave.WaveOnset, .LimbWavePeak = wave.WavePeak, .LimbWaveEnd = wave.WaveEnd};
  const int partner_size = polarity * pattern.partner_sign * ThreePointAmplitude(pattern.partner_lead, match);
  const bool partner_shows_it = 0.7 * size < partner_size && partner_size < 1.25 * size;
  if (!partner_shows_it) return match;

  const int mean_size = RoundHalfEven(0.5 * (size + partner_size));
  match.LimbMeanAmplitude = polarity * mean_size;
  const bool third_lead_is_quiet = 2 * std::abs(ThreePointAmplitude(pattern.quiet_lead, match)) < mean_size;
  if (third_lead_is_quiet) match.LimbConfirmedAmplitude = std::min(size, partner_size);
  return match;
}

}  // namespace

int ThreePointAmplitude(int lead, const LimbMatch& wave) {
  const WindowLead signal(lead);
  return RoundHalfEven(0.5 * (2 * signal[wave.LimbWavePeak] - signal[wave.LimbWaveStart] - signal[wave.LimbWaveEnd]));
}

LimbMatch EstimatePositiveLimbWave(const LimbPattern& pattern, int wave) { return EstimateLimbWave(pattern, wave, 1); }

LimbMatch EstimateNegativeLimbWave(const LimbPattern& pattern, int wave) { return EstimateLimbWave(pattern, wave, -1); }

}  // namespace ecg::atrial
