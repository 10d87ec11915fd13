#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <vector>

#include "base/errors.h"
#include "monitoring/window_samples.h"

// How the scan for waves reads the signal. Between the beats it is noise that puts a sample above or below its
// neighbour, and a processor can't guess that. So the loops that see the most samples make no decisions on their way.
namespace ecg::atrial::lead_search {

/// A sample and its neighbours, by their distance from it: below 0 before it.
class Surroundings {
 public:
  /// More than 70 ms at either sampling rate: as far as the flanks of a wave are followed.
  static constexpr int kReach = 18;
  static constexpr int kSize = 2 * kReach + 1;

  explicit Surroundings(std::span<const SmallInt, kSize> samples) : samples_(samples) {}

  int operator[](int distance) const {
    if (distance < -kReach || distance > kReach) RaiseRangeError();
    return samples_[kReach + distance];
  }

  /// By how much the lowest sample from 3 to `furthest` (at most kReach) samples away lies below this one; 0 when there
  /// is none. `side` is kBackwards or kForwards.
  template <int side>
  int Drop(int furthest) const {
    return furthest < kNearest ? 0 : (*this)[0] - Lowest<side>(std::min(furthest - kNearest + 1, kRow));
  }

 private:
  static constexpr int kNearest = 3;
  static constexpr int kRow = kReach - kNearest + 1;

  /// A row that hides every sample, one that hides none, and again one that hides every sample.
  static constexpr auto kFloors = [] {
    std::array<std::int16_t, 3 * kRow> floors{};
    for (int place = 0; place < 3 * kRow; ++place) floors[place] = place / kRow == 1 ? INT16_MIN : INT16_MAX;
    return floors;
  }();

  /// The lowest of the `count` (1..kRow) nearest samples. The loop always takes the whole row, and lifts the others out
  /// of the way: kFloors is cut so that the floors which hide nothing lie under the nearest samples. Inlined, it would
  /// be unrolled instead of taking several samples at a time.
  template <int side>
  [[gnu::noinline]] int Lowest(int count) const {
    const auto row = samples_.subspan<(side == kForwards ? kReach + kNearest : 0), kRow>();
    const auto floors = std::span(kFloors).subspan(side == kForwards ? 2 * kRow - count : count, kRow);
    std::int16_t lowest = INT16_MAX;
    for (int place = 0; place < kRow; ++place) {
      const std::int16_t sample = row[place];
      const std::int16_t floor = floors[place];
      const std::int16_t lifted = sample > floor ? sample : floor;
      lowest = lifted < lowest ? lifted : lowest;
    }
    return lowest;
  }

  std::span<const SmallInt, kSize> samples_;
};

/// The signal from `stop` to `last`, and its turns: the positions that lie above the two samples before them, or below
/// the four. Only there can a scan that goes backwards come upon a peak; it relies on that and doesn't ask again.
class ScannedStretch {
 public:
  ScannedStretch(WindowLead signal, int stop, int last)
      : first_(stop - kBorder),
        samples_(signal.Stretch(first_, std::max(stop, last) + kBorder)),
        is_turn_(samples_.size()) {
    const std::span<const SmallInt> samples(samples_.begin(), samples_.end());
    const std::span<std::uint8_t> is_turn(is_turn_);
    // The mark of `stop` ends every search.
    is_turn[kBorder] = 1;
    for (std::size_t place = kBorder + 1; place < samples.size() - kBorder; ++place) {
      const auto before = [&](int distance) -> std::int16_t { return samples[place - distance]; };
      const bool is_above = before(0) > std::max(before(1), before(2));
      const bool is_below = before(0) < std::min(std::min(before(1), before(2)), std::min(before(3), before(4)));
      is_turn[place] = is_above | is_below;
    }
  }

  /// The next turn from a position (at most `last`) backwards, itself included; at most `stop` when there is none:
  ///
  ///     while (position > stop && !is_turn(position)) --position;
  int TurnFrom(int position) const {
    int place = position - first_;
    if (place <= kBorder) return position;
    if (place >= samples_.size()) RaiseRangeError();
    for (;; place -= 8) {
      // Eight marks at a time, the latest one in the highest byte. The border keeps the last eight within the marks.
      static_assert(std::endian::native == std::endian::little && kBorder >= 7);
      std::uint64_t marks;
      std::memcpy(&marks, &is_turn_[place - 7], sizeof marks);
      if (marks != 0) return first_ + place - (std::countl_zero(marks) >> 3);
    }
  }

  /// For a position that is at most Surroundings::kReach outside the stretch.
  Surroundings Around(int position) const {
    const int place = position - Surroundings::kReach - first_;
    if (place < 0 || place > samples_.size() - Surroundings::kSize) RaiseRangeError();
    return Surroundings(std::span<const SmallInt, Surroundings::kSize>(samples_.begin() + place, Surroundings::kSize));
  }

 private:
  /// Room for the surroundings of a peak that lies outside the stretch.
  static constexpr int kBorder = 2 * Surroundings::kReach;

  /// The position of the first sample and of the first mark.
  const int first_;
  const SignalStretch samples_;
  std::vector<std::uint8_t> is_turn_;
};

}  // namespace ecg::atrial::lead_search
