/*
 * Weighs the measured P wave of a lead against the lead's other waves and clears LeadPValid when
 * it may be noise. A first pass examines the waves back to almost one atrial cycle before the P
 * wave, and a second adds the early ones except the largest. Means are then formed from these
 * counts, and the P wave is given up if it neither stands out nor matches a known type while the
 * lead is noisy. MeasureMainWaves must have succeeded before, because MainWaveFirst, MainPolarity
 * and MainWaveEnd are used throughout.
 */
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/p_waves/lead_search/lead_search.h"
#include "monitoring/p_waves/lead_search/wave_statistics.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/p_waves/p_wave_analysis.h"
#include "recording/beat_tables.h"

namespace ecg::atrial::lead_search {
namespace {

/// From one P wave to the next. It is shorter than the RR interval when not every one is conducted.
int AtrialCycle() {
  // The nearer beat goes first. An interval of 0, or one not shorter than the RR interval, is
  // passed over.
  for (const int beat : {int{PreviousBeat}, int{SecondPreviousBeat}}) {
    if (beat >= 1 && BeatAtrialInterval[beat] > 0 && BeatAtrialInterval[beat] < ReferenceRR) {
      return BeatAtrialInterval[beat];
    }
  }
  return ReferenceRR;
}

int SizeOf(const LeadWave& wave) { return std::abs(wave.WaveAmplitude); }

/// Too sharp for the atria.
bool IsSharp(const LeadWave& wave) {
  return DurationOf(wave) <= 0 || static_cast<float>(SteepnessOf(SizeOf(wave), DurationOf(wave))) > 2.0F;
}

class NoiseCheck : SearchedLead {
 public:
  NoiseCheck(const SearchedLead& searched, const MainWaveCandidates& parts) : SearchedLead(searched), parts_(parts) {}

  void Run() {
    CountWavesOfAtrialCycle();
    // Has to wait for the end of the first pass, as only then is the largest early wave known.
    if (largest_early_wave_ > 0) CountEarlyWaves();
    SetMeans();
    if (!StandsOut() && !MatchesKnownPType() && IsNoisy()) LeadPValid[lead] = 0;
  }

 private:
  // ---- The other waves

  int DistanceFromP(const LeadWave& wave) const { return first_.WavePeak - wave.WavePeak; }

  void CountWavesOfAtrialCycle() {
    // What lies further back may be the P wave before this one.
    const int reach = AtrialCycle() - Dur100;
    for (int number = 1; number <= wave_count; ++number) {
      // Waves behind the P peak have a negative distance and so are always within reach.
      if (DistanceFromP(waves[number]) < reach) Examine(number);
    }
  }

  void Examine(int number) {
    const LeadWave& wave = waves[number];
    const int size = SizeOf(wave);
    // Within the segment a sharp wave is a spike at any duration, before it only below 75 ms.
    const bool is_spike = IsSharp(wave) && (number <= segment_wave_count || DurationOf(wave) < Dur75);
    if (is_spike) {
      AddWaveSize(lead, size);
      AddIfNearP(wave);
      // A sharp part spoils the P wave at once; the later tests can't restore the flag, they only
      // clear it.
      if (IsAmong(number, parts_) && size > 4) LeadPValid[lead] = 0;
      return;
    }
    if (IsAmong(number, parts_) || !IsShortWaveLikeP(wave)) return;
    // With an RR interval of 1000 ms and no shorter atrial cycle, the reach is 900 ms, so this
    // excuses longer waves from 800 ms on.
    const bool may_be_previous_p = DurationOf(wave) > Dur50 && DistanceFromP(wave) >= 0.8 * ReferenceRR;
    if (may_be_previous_p) return;

    if (wave.WaveOnset <= SegmentStart) {
      // Of equal sizes the first one met stays: with 6, 9 and 9 it is the second wave.
      if (size > (largest_early_wave_ > 0 ? SizeOf(waves[largest_early_wave_]) : 0)) largest_early_wave_ = number;
      return;
    }
    const bool may_be_u_wave = wave.WaveEnd - wave.WavePeak > Dur50 && wave.WaveOnset <= SegmentStart + Dur75;
    if (may_be_u_wave) return;
    CountWave(lead, size);
    AddIfNearP(wave);
  }

  static bool IsShortWaveLikeP(const LeadWave& wave) {
    return wave.WavePolarity == MainPolarity && DurationOf(wave) <= Dur75;
  }

  void AddIfNearP(const LeadWave& wave) const {
    if (wave.WavePeak > first_.WaveOnset - Dur100 && wave.WavePeak < MainWaveEnd + Dur100) {
      AddToPZone(lead, SizeOf(wave));
    }
  }

  /// Before the segment one wave is excused: it may be the T wave, or a P wave hidden in it.
  void CountEarlyWaves() const {
    for (int number = 1; number <= wave_count; ++number) {
      const LeadWave& wave = waves[number];
      if (number != largest_early_wave_ && wave.WaveOnset <= SegmentStart && IsShortWaveLikeP(wave)) {
        CountWave(lead, SizeOf(wave));
      }
    }
  }

  void SetMeans() const {
    if (const int count = WaveAmplitudeCount[lead]; count > 0) {
      MeanWaveAmplitude[lead] = RoundedMean(WaveAmplitudeSum[lead], count);
      // The waves divide the stretch between the two QRS into one gap more than their count: 3
      // waves in 200 samples are 50 apart.
      MeanWaveSpacing[lead] = RoundedMean(SegmentEnd - previous_qrs_end, count + 1);
    }
    LeadPExcess[lead] = p_amplitude_ - MeanWaveAmplitude[lead];
  }

  // ---- The P wave against them

  /// No other wave exceeds this P wave, or the upright ones that the lead usually shows.
  bool StandsOut() const {
    const auto usual = [&](int type) {
      return PReferenceTable[type].RefPositive[lead] + PReferenceTable[type].RefNegative[lead];
    };
    const int largest = MaxWaveAmplitude[lead];
    return largest <= p_amplitude_ || largest <= usual(kSinusP) || largest <= usual(kOtherAtrialP);
  }

  bool MatchesKnownPType() const {
    // Waves near the P wave that together reach its amplitude outweigh any fitting time.
    if (PZoneAmplitudeSum[lead] >= p_amplitude_) return false;
    const int upward_excess = LeadPPositiveAmplitude[lead] - LeadPNegativeAmplitude[lead];
    return (HasTimingOf(kSinusP, Dur60) && upward_excess > 0) ||
           (HasTimingOf(kLowAtrialP, Dur50) && upward_excess < 0) || HasTimingOf(kOtherAtrialP, Dur50);
  }

  bool HasTimingOf(int type, int duration_tolerance) const {
    const PReference& reference = PReferenceTable[type];
    // A RefPQ of 0 matches nothing. The PQ may fall short by more than it may exceed: a reference
    // of 160 ms admits values between 100 and 190 ms.
    return reference.RefPQ > 0 && LeadPQ[lead] > reference.RefPQ - Dur60 && LeadPQ[lead] < reference.RefPQ + Dur30 &&
           std::abs(LeadPDuration[lead] - reference.RefLeadPDuration[lead]) < duration_tolerance;
  }

  bool IsNoisy() const {
    const int mean = MeanWaveAmplitude[lead];
    const bool are_dense = WaveAmplitudeCount[lead] > 2 && MeanWaveSpacing[lead] < Dur125;
    // A mean of 6 is noisy against a P wave of 8, since 9 exceeds it, but not against one of 9.
    if (are_dense && (mean > 8 || (mean > 4 && 1.5 * mean > p_amplitude_))) return true;

    const int near_p = PZoneAmplitudeSum[lead];
    if (WaveAmplitudeSum[lead] > 40 || near_p > 15) return true;
    const bool rival_p = (near_p > 10 && 1.6 * near_p > p_amplitude_) || (near_p > 5 && near_p > p_amplitude_);
    // Many small waves are not enough, one must exceed half the P wave: a sum of 12 rivals a P
    // wave of 16 only if the largest is above 8.
    return rival_p && 2 * PZoneMaxAmplitude[lead] > p_amplitude_;
  }

  const MainWaveCandidates& parts_;
  const LeadWave& first_ = waves[MainWaveFirst[lead]];
  const int p_amplitude_ = LeadPAmplitude[lead];
  /// Among the short waves like P that begin before the segment; 0 = none.
  int largest_early_wave_ = 0;
};

}  // namespace

void CheckLeadWaveNoise(const SearchedLead& searched, const MainWaveCandidates& parts) {
  NoiseCheck(searched, parts).Run();
}

}  // namespace ecg::atrial::lead_search
