#pragma once

#include <algorithm>
#include <cstdint>

namespace ecg {

/// Finds the first of the smallest sizes below a limit. Size and index are compared as one number, so that there is no
/// branch for a noisy signal to decide.
class FirstSmallest {
 public:
  explicit FirstSmallest(std::uint32_t limit) : best_(std::uint64_t{limit} << 32) {}

  /// Indices count from 0.
  void Offer(std::uint32_t size, int index) {
    best_ = std::min(best_, std::uint64_t{size} << 32 | static_cast<std::uint32_t>(index + 1));
  }
  /// -1 = none.
  int Index() const { return static_cast<int>(static_cast<std::uint32_t>(best_)) - 1; }

 private:
  /// The size in the upper half, index + 1 in the lower one: the limit, with 0 there, wins against its equal.
  std::uint64_t best_;
};

}  // namespace ecg
