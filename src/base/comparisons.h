#pragma once

#include <algorithm>
#include <initializer_list>

namespace ecg {

inline bool IsAmong(int value, std::initializer_list<int> values) {
  return std::ranges::find(values, value) != values.end();
}

/// Tells whether `value` lies strictly between two multiples of `base`.
inline bool IsBetween(double value, double low, double high, int base = 1) {
  return low * base < value && value < high * base;
}

/// Keeps the larger one of the two in `value`.
void RaiseTo(auto& value, int least) {
  if (least > value) value = least;
}

}  // namespace ecg
