#include "monitoring/detection/steep_falls.h"

#include <algorithm>
#include <cstdint>

#include "monitoring/level_drop.h"
#include "recording/recorder_constants.h"

namespace ecg::detection {
namespace {

/// The test of the forward detection. It runs for every sample of every lead: what it needs lies in plain numbers.
class SteepFallTest {
 public:
  explicit SteepFallTest(const DetectionThresholds& limits)
      : short_fall_(limits.SlopeThreshold1),
        main_fall_(limits.SlopeThreshold2),
        long_fall_(limits.SlopeThreshold3),
        low_fall_(std::min(short_fall_, 20)),
        short_(limits.SlopeDistance1),
        main_(limits.SlopeDistance2),
        long_(limits.SlopeDistance3) {}

  std::optional<Fall> FirstIn(const WindowLead signal, int first, int last) const {
    for (int block = first; block <= last; block += kBlock) {
      const int end = std::min(block + kBlock, last + 1);
      for (int position = block + GentleStartOfBlock(signal, block); position < end; ++position) {
        if (const int distance = DistanceOfFall(signal, position)) return Fall{position, position + distance};
      }
    }
    return {};
  }

 private:
  static constexpr int kStartOfLongFall = 15;
  static constexpr std::int16_t kBlock = 32;

  /// The number of positions in a row from `block` on, up to kBlock, at which DistanceOfFall is sure to be 0. Each of
  /// its clauses asks for a fall of `least_short` over the short distance or of `least_main` over the main one, or over
  /// up to two samples more. So no steep fall is skipped, as long as these numbers are in step with the clauses.
  /// Written in 16 bits and without branches, so that it takes several positions at a time.
  int GentleStartOfBlock(const WindowLead signal, int block) const {
    // Limits below 0 count as 0, which lets every position through: LevelDrop is never less.
    const auto least_short = static_cast<std::uint16_t>(std::max(short_fall_, 0));
    const auto least_main =
        static_cast<std::uint16_t>(std::max(std::min({main_fall_, low_fall_, kStartOfLongFall}), 0));

    const SignalStretch samples = signal.Stretch(block, block + kBlock - 1 + std::max(short_, main_) + 2);
    std::int16_t gentle = kBlock;
    std::int16_t index = 0;  // `at` in 16 bits
    for (int at = 0; at < kBlock; ++at, ++index) {
      const auto ahead = [&](int distance) { return static_cast<std::int16_t>(samples[at + distance]); };
      const auto largest_fall = [&](int distance) {
        return LevelDrop(ahead(0), std::min(ahead(distance), std::min(ahead(distance + 1), ahead(distance + 2))));
      };
      const bool has_short_fall = largest_fall(short_) >= least_short;
      const bool has_main_fall = largest_fall(main_) >= least_main;
      gentle = std::min(gentle, has_short_fall || has_main_fall ? index : std::int16_t{kBlock});
    }
    return gentle;
  }

  /// The distance of the steep fall that begins here; 0 = none does. A fall is steep when it reaches
  /// - short_fall_ over the short distance, or main_fall_ over the main one, or over up to two samples more;
  /// - long_fall_ over the long distance, and kStartOfLongFall over the main one;
  /// - only low_fall_ over the main distance and 10 over the short one, but from a peak or into a notch.
  /// GentleStartOfBlock must let all of these through.
  int DistanceOfFall(const WindowLead signal, int position) const {
    const int level = signal[position];
    const auto fall = [&](int distance) { return level - signal[position + distance]; };
    const auto falls_by = [&](int least, int distance) {
      return fall(distance) >= least || fall(distance + 1) >= least || fall(distance + 2) >= least;
    };
    if (falls_by(short_fall_, short_)) return short_;
    if (falls_by(main_fall_, main_)) return main_;
    if (fall(main_) >= kStartOfLongFall && fall(long_) >= long_fall_) return long_;
    if (fall(short_) < 10 || fall(main_) < low_fall_) return 0;

    // A moderate fall will do from a peak, or into a notch.
    const bool from_peak = fall(-short_) >= low_fall_ || fall(-main_) >= low_fall_;
    const bool into_notch =
        fall(main_) - fall(main_ + short_) >= low_fall_ || fall(main_) - fall(2 * main_) >= low_fall_;
    return from_peak || into_notch ? main_ : 0;
  }

  // Least falls, and the distances over which they are measured.
  int short_fall_;
  int main_fall_;
  int long_fall_;
  int low_fall_;
  int short_;
  int main_;
  int long_;
};

}  // namespace

std::optional<Fall> FindSteepFall(int lead, int first, int last) {
  return SteepFallTest(LeadDetectionThresholds[lead]).FirstIn(WindowLead(lead), first, last);
}

RelaxedFallTest::RelaxedFallTest(int lead, Thresholds thresholds) : signal_(lead) {
  SetLeadThresholds(lead);
  limits_ = LeadDetectionThresholds[lead];
  const bool lowest = thresholds == Thresholds::kLowest;
  limits_.SlopeThreshold1 = lowest ? 6 : limits_.SlopeThreshold1 - 5;
  limits_.SlopeThreshold2 = lowest ? 8 : limits_.SlopeThreshold2 - 6;
  limits_.SlopeThreshold3 = lowest ? 10 : limits_.SlopeThreshold3 - 7;
}

RelaxedFallTest::Finding RelaxedFallTest::At(int position, std::optional<int> next_onset) const {
  const int short_distance = limits_.SlopeDistance1;
  const int main_distance = limits_.SlopeDistance2;
  const int long_distance = limits_.SlopeDistance3;
  const int level = signal_[position];
  const auto fall = [&](int distance) { return level - signal_[position + distance]; };

  const int short_fall = fall(short_distance);
  if (short_fall >= limits_.SlopeThreshold1) return {short_distance};
  if (fall(short_distance + 1) >= limits_.SlopeThreshold1) return {short_distance, true};

  const int main_fall = fall(main_distance);
  if (short_fall >= 10 && main_fall >= limits_.SlopeThreshold2) return {main_distance};
  if (short_fall >= 10 && fall(main_distance + 1) >= limits_.SlopeThreshold2) return {main_distance, true};

  const bool has_room = !next_onset || position + long_distance < *next_onset;
  if (main_fall >= 15 && has_room && fall(long_distance) >= limits_.SlopeThreshold3) return {long_distance};
  if (short_fall < 15 && main_fall < limits_.SlopeThreshold1) return {};

  // A moderate fall will do from a peak, or into a notch.
  const bool from_peak = fall(-main_distance) >= 10 || fall(-main_distance - Dur20) >= 10;
  const bool into_notch =
      main_fall - fall(2 * main_distance) >= 10 || main_fall - fall(2 * main_distance + Dur20) >= 10;
  return {from_peak || into_notch ? main_distance : 0};
}

int SearchAroundFall(int lead, Fall fall, int left_limit, int base_level, WaveSearchMode mode) {
  SearchBegin = fall.begin;
  SearchEnd = fall.end;
  FindWaveComponents(lead, left_limit, base_level, mode);
  return std::max<int>(fall.end, SearchEnd);
}

}  // namespace ecg::detection
