/*
 * Closes the gap that deleted waves leave in a lead's list, working through references, so even a
 * const method changes the shared entries and counts.
 */
#include "monitoring/p_waves/lead_search/searched_lead.h"

#include <algorithm>

namespace ecg::atrial::lead_search {
namespace {

/// The height and the two flags stay at their number.
void ReplaceWave(LeadWave& wave, LeadWave by) {
  wave.WavePolarity = by.WavePolarity;
  wave.WaveOnset = by.WaveOnset;
  wave.WaveEnd = by.WaveEnd;
  wave.WavePeak = by.WavePeak;
  wave.WaveAmplitude = by.WaveAmplitude;
  wave.WaveOnsetDistance = by.WaveOnsetDistance;
}

}  // namespace

void SearchedLead::RemoveLeadWaves(int first, int count) const {
  const int last = wave_count;
  // Ascending, so that each entry is copied before it is overwritten.
  for (int number = first; number <= last - count; ++number) ReplaceWave(waves[number], waves[number + count]);
  for (int number = std::max(first, last - count + 1); number <= last; ++number) ReplaceWave(waves[number], {});
  wave_count -= count;
  // With `first` 2 and `count` 2, 5 becomes 3, but 2 becomes 1, not 0: wave 1 stays.
  if (segment_wave_count >= first) segment_wave_count = std::max(first - 1, segment_wave_count - count);
}

}  // namespace ecg::atrial::lead_search
