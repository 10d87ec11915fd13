#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/p_waves/lead_search/lead_search.h"

namespace ecg::atrial::lead_search {
namespace {

// The atria make no phases beyond 0.5 and -0.4 mV.
constexpr int kHighestPositivePhase = 50;
constexpr int kDeepestNegativePhase = 40;
/// What a byte of the per-beat tables holds.
constexpr int kLongestPDuration = 255;

/// The peak of a wave against the straight line from the P onset to just before the QRS.
int AmplitudeOverBaseline(const SearchedLead& searched, const LeadWave& wave) {
  const int p_onset = searched.waves[MainWaveFirst[searched.lead]].WaveOnset;
  const auto slope = static_cast<float>(searched.SlopePerSample(p_onset, searched.qrs_onset - 2));
  const float baseline =
      static_cast<float>(searched.signal[p_onset]) + slope * static_cast<float>(wave.WavePeak - p_onset);
  return RoundHalfEven(static_cast<float>(searched.signal[wave.WavePeak]) - baseline);
}

/// The phases of a P wave share a flank, so their amplitudes in the list would count it twice.
void MeasurePhases(const SearchedLead& searched, int positive, int negative) {
  const int depth = -AmplitudeOverBaseline(searched, searched.waves[negative]);
  if (depth <= 0) return;
  LeadPNegativeAmplitude[searched.lead] = depth;
  if (positive == 0) return;

  const LeadWave& hump = searched.waves[positive];
  const int outer_flank = positive < negative ? searched.Fall(hump) : searched.Rise(hump);
  LeadPPositiveAmplitude[searched.lead] = std::max(AmplitudeOverBaseline(searched, hump), outer_flank);
}

/// No amplitude can exceed the swing from peak to peak.
void LimitToSwing(const SearchedLead& searched, int positive, int negative) {
  const int swing =
      std::abs(searched.signal[searched.waves[positive].WavePeak] - searched.signal[searched.waves[negative].WavePeak]);
  for (PerLead* amplitudes : {&LeadPAmplitude, &LeadPPositiveAmplitude, &LeadPNegativeAmplitude}) {
    SmallInt& amplitude = (*amplitudes)[searched.lead];
    amplitude = std::min<int>(amplitude, swing);
  }
}

/// In doubt a P wave is upright.
int DominantPolarity(const LeadWave& first, const LeadWave& last) {
  const int first_size = std::abs(first.WaveAmplitude);
  const bool last_dominates =
      last.WaveAmplitude > 0 ? 1.5 * last.WaveAmplitude > first_size : -last.WaveAmplitude > 1.5 * first_size;
  return last_dominates ? last.WavePolarity : first.WavePolarity;
}

}  // namespace

bool MeasureMainWaves(const SearchedLead& searched, const MainWaveCandidates& parts) {
  const int lead = searched.lead;
  const int positive = parts.BestPositiveWave;
  const int negative = parts.BestNegativeWave;
  const bool has_waves = MainWaveFirst[lead] > 0;
  if (has_waves && negative > 0) MeasurePhases(searched, positive, negative);

  const int height = LeadPPositiveAmplitude[lead];
  const int depth = LeadPNegativeAmplitude[lead];
  if (!has_waves || height > kHighestPositivePhase || depth > kDeepestNegativePhase) {
    LeadPAmplitude[lead] = 0;
    LeadNonPWaveAmplitude[lead] = 0;
    LeadAtrialTrain[lead] = 0;
    return false;
  }
  LeadPAmplitude[lead] = height + depth;
  if (height > 0 && depth > 0 && positive > 0 && negative > 0) LimitToSwing(searched, positive, negative);

  const LeadWave& first = searched.waves[MainWaveFirst[lead]];
  const LeadWave& last = MainWaveLast[lead] > 0 ? searched.waves[MainWaveLast[lead]] : first;
  LeadPQ[lead] = first.WaveOnsetDistance;
  LeadPDuration[lead] = std::min(last.WaveEnd - first.WaveOnset, kLongestPDuration);
  MainPolarity = DominantPolarity(first, last);
  MainWaveEnd = first.WaveOnset + LeadPDuration[lead];
  return true;
}

}  // namespace ecg::atrial::lead_search
