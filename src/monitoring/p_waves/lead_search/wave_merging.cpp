#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/p_waves/lead_search/lead_search.h"
#include "monitoring/p_waves/lead_search/wave_statistics.h"
#include "monitoring/p_waves/p_reference.h"

namespace ecg::atrial::lead_search {
namespace {

/// The flanks of two humps of the same direction: the inner ones face each other. All are multiplied by the polarity,
/// those of the earlier hump after their sign was taken off. So the earlier of two minima has flanks below 0, and its
/// inner one passes for the lower one when it is the higher one.
struct PairFlanks {
  int earlier_outer;
  int earlier_inner;
  int later_inner;
  int later_outer;
};

bool IsNearlySymmetric(int flank, int other_flank) {
  const int difference = std::abs(flank - other_flank);
  return 2 * difference < std::min(std::abs(flank), std::abs(other_flank));
}

/// Tells whether the inner flank of a hump is only the side of a notch.
bool IsShallowNotch(int inner, int outer) { return inner < 10 && inner < 0.65 * outer; }

class WaveMerger : SearchedLead {
 public:
  explicit WaveMerger(const SearchedLead& searched) : SearchedLead(searched) {}

  void Run() {
    for (int number = 1; number <= wave_count;) {
      const int count_before = wave_count;
      Examine(number);
      // What now stands at this number may merge again.
      if (wave_count == count_before) ++number;
    }
  }

 private:
  void Examine(int number) {
    if (MayPair(number, number + 1)) {
      JudgePair(number, number + 1);
    } else if (MayPair(number, number + 2)) {
      JudgePair(number, number + 2);
    } else if (IsRipple(number)) {
      AddWaveAmplitude(*this, number, Fall(waves[number]));
      RemoveLeadWaves(number, 1);
      return;
    }
    Measure(waves[number]);
  }

  bool MayPair(int later, int earlier) const {
    if (earlier > wave_count) return false;
    const int onset = waves[earlier].WaveOnset;
    return onset > SegmentStart &&
           AllOf(waves[later].WavePolarity == waves[earlier].WavePolarity, waves[later].WaveEnd - onset < Dur250);
  }

  bool IsRipple(int number) const {
    const LeadWave& wave = waves[number];
    return number < wave_count &&
           AllOf(wave.WavePeak - waves[number + 1].WavePeak <= Dur20, wave.WaveEnd - wave.WavePeak <= Dur15);
  }

  // ---- Two humps, or one notched wave?

  void JudgePair(int later, int earlier) {
    const int polarity = waves[later].WavePolarity;
    const PairFlanks flanks{.earlier_outer = polarity * std::abs(Rise(waves[earlier])),
                            .earlier_inner = polarity * std::abs(Fall(waves[earlier])),
                            .later_inner = polarity * Rise(waves[later]),
                            .later_outer = polarity * Fall(waves[later])};
    const bool are_neighbours = earlier == later + 1;
    if (!HasShapeOfOneWave(waves[later], waves[earlier], flanks, are_neighbours)) return;
    if (!AreCloseEnough(waves[later], waves[earlier], flanks)) return;

    if (IsPartedByNotchOnly(flanks, are_neighbours)) {
      Merge(later, earlier, flanks);
    } else if (are_neighbours && AreRivalPWaves(waves[later], waves[earlier])) {
      LeadPValid[lead] = 0;
    }
  }

  bool HasShapeOfOneWave(const LeadWave& later, const LeadWave& earlier, const PairFlanks& flanks,
                         bool are_neighbours) const {
    // They have to be lopsided like mirror images: both inner flanks are the lower ones, or both the higher ones.
    const std::int64_t later_tilt = flanks.later_inner - flanks.later_outer;
    if (later_tilt * (flanks.earlier_inner - flanks.earlier_outer) <= 0) return false;

    const int end_level = signal[later.WaveEnd];
    const bool is_more_level_together =
        std::abs(end_level - signal[earlier.WaveOnset]) < std::abs(end_level - signal[later.WaveOnset]);
    const bool are_complete_waves = IsNearlySymmetric(flanks.later_inner, flanks.later_outer) &&
                                    IsNearlySymmetric(flanks.earlier_inner, flanks.earlier_outer);
    return is_more_level_together || (are_neighbours && !are_complete_waves);
  }

  bool AreCloseEnough(const LeadWave& later, const LeadWave& earlier, const PairFlanks& flanks) const {
    const int distance = later.WavePeak - earlier.WavePeak;
    if (distance <= Dur75) return true;
    const PReference& reference = CurrentPReference();
    const bool fill_place_of_p_wave = qrs_onset - earlier.WaveOnset < MaxReferencePQ + 3 &&
                                      qrs_onset - later.WavePeak > reference.RefPQ - reference.RefPDuration;
    if (distance <= Dur90 && fill_place_of_p_wave) return true;
    const bool hardly_dips =
        3 * flanks.later_inner < flanks.later_outer && 3 * flanks.earlier_inner < flanks.earlier_outer;
    return distance <= Dur150 && hardly_dips;
  }

  /// With a wave between them, the other hump has to be clearly lopsided too.
  static bool IsPartedByNotchOnly(const PairFlanks& flanks, bool are_neighbours) {
    const auto agrees = [&](int inner, int outer) { return are_neighbours || inner < 0.75 * outer; };
    return (IsShallowNotch(flanks.later_inner, flanks.later_outer) &&
            agrees(flanks.earlier_inner, flanks.earlier_outer)) ||
           (IsShallowNotch(flanks.earlier_inner, flanks.earlier_outer) &&
            agrees(flanks.later_inner, flanks.later_outer));
  }

  /// Two positive waves of some size, either of which could be the P wave.
  bool AreRivalPWaves(const LeadWave& later, const LeadWave& earlier) const {
    return qrs_onset - later.WavePeak < MaxReferencePQ && Fall(later) > 6 && std::abs(Rise(earlier)) > 6;
  }

  /// The merged wave has the number of the later hump and the peak of the higher one.
  void Merge(int later, int earlier, const PairFlanks& flanks) {
    // One notch is natural; further ones are noise.
    if (has_merged_) AddWaveAmplitude(*this, later, std::min(flanks.earlier_inner, flanks.later_inner));
    has_merged_ = true;

    LeadWave& merged = waves[later];
    if (merged.WavePolarity * (signal[waves[earlier].WavePeak] - signal[merged.WavePeak]) > 0) {
      const int end = merged.WaveEnd;
      RemoveLeadWaves(later, earlier - later);
      merged.WaveEnd = end;
    } else {
      merged.WaveOnset = waves[earlier].WaveOnset;
      RemoveLeadWaves(later + 1, earlier - later);
      merged.WaveOnsetDistance = qrs_onset - merged.WaveOnset;
    }
    merged.WaveMergedFlag = 1;
  }

  // ---- Measurement

  void Measure(LeadWave& wave) const {
    if (DurationOf(wave) <= 0) return;
    const auto slope = static_cast<float>(SlopePerSample(wave.WaveOnset, wave.WaveEnd));
    const int rise = Rise(wave);
    const int fall = Fall(wave);
    const int amplitude = rise - RoundHalfEven(static_cast<float>(wave.WavePeak - wave.WaveOnset) * slope);
    if (wave.WavePolarity * amplitude < 0) {
      wave.WaveAmplitude = 0;
      return;
    }
    // A step with a small overshoot is no large wave.
    const int limit = 2 * (std::abs(fall) < std::abs(rise) ? fall : rise);
    wave.WaveAmplitude = wave.WavePolarity > 0 ? std::min(amplitude, limit) : std::max(amplitude, limit);
    wave.WaveOnsetDistance = qrs_onset - wave.WaveOnset;
  }

  bool has_merged_ = false;
};

}  // namespace

void MergeAndMeasureWaves(const SearchedLead& searched) { WaveMerger(searched).Run(); }

}  // namespace ecg::atrial::lead_search
