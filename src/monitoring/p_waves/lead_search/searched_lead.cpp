#include "monitoring/p_waves/lead_search/searched_lead.h"

#include <algorithm>

namespace ecg::atrial::lead_search {
namespace {

/// The height and the two flags stay at their number.
void ReplaceWave(LeadWave& wave, const LeadWave& by) {
  wave.WavePolarity = by.WavePolarity;
  wave.WaveOnset = by.WaveOnset;
  wave.WaveEnd = by.WaveEnd;
  wave.WavePeak = by.WavePeak;
  wave.WaveAmplitude = by.WaveAmplitude;
  wave.WaveOnsetDistance = by.WaveOnsetDistance;
}

}  // namespace

void SearchedLead::RemoveLeadWaves(int first, int count) const {
  for (int number = first; number <= wave_count; ++number) {
    ReplaceWave(waves[number], number + count <= wave_count ? waves[number + count] : LeadWave{});
  }
  wave_count -= count;
  if (segment_wave_count >= first) segment_wave_count = std::max(first - 1, segment_wave_count - count);
}

}  // namespace ecg::atrial::lead_search
