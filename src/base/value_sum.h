#pragma once

#include <cstdint>

#include "base/rounding.h"

namespace ecg {

/// Values on their way to a mean.
struct ValueSum {
  std::int64_t sum = 0;
  int count = 0;

  void Add(int value) {
    sum += value;
    ++count;
  }
  void Add(const ValueSum& other) {
    sum += other.sum;
    count += other.count;
  }
  /// Rounded; 0 without values.
  int Mean() const { return RoundedMean(sum, count); }
  /// Needs at least one value.
  double ExactMean() const { return static_cast<double>(sum) / count; }
};

}  // namespace ecg
