#pragma once

#include <bit>
#include <cfloat>
#include <cmath>
#include <cstdint>

#include "base/errors.h"

namespace ecg {

/// RoundHalfEven without its check, for a value that is known to fit an `int`. With no branch in it, a loop can take
/// several values at a time.
inline int RoundFitting(double value) {
  // This runs for most samples, and the device has no instruction for it. A double as large as this sum has no room for
  // a fraction: the addition rounds, and leaves the whole number in the lowest bits. A tie goes to the even neighbour
  // in the default rounding mode, which neither Java nor this library changes.
  static_assert(FLT_EVAL_METHOD == 0, "sums must not be formed in a wider type");
  return static_cast<std::int32_t>(std::bit_cast<std::int64_t>(value + 0x1.8p52));
}

/// The whole number nearest to `value`; a fraction of exactly one half goes to the even neighbour. Not-a-number
/// gives 0, a result outside 32 bits raises a RangeError.
///
/// Every conversion of a computed value to samples, amplitudes or scores goes through this function, so that ties
/// fall the same way everywhere.
inline int RoundHalfEven(double value) {
  const bool fits = value >= INT32_MIN - 0.5 && value < INT32_MAX + 0.5;
  if (!fits) [[unlikely]] {
    if (std::isnan(value)) return 0;
    RaiseRangeError();
  }
  return RoundFitting(value);
}

/// RoundHalfEven(0.5 * value) and RoundHalfEven(0.25 * value) in whole numbers. The shift rounds down; 1 is added
/// where it drops more than a half, or a half from an odd number.
inline int RoundedHalf(int value) { return (value >> 1) + (value & (value >> 1) & 1); }
inline int RoundedQuarter(int value) { return (value >> 2) + ((value >> 1) & (value | (value >> 2)) & 1); }

/// The rounded mean of `count` values with this sum; 0 when there are none.
inline int RoundedMean(std::int64_t sum, int count) {
  return count > 0 ? RoundHalfEven(static_cast<double>(sum) / count) : 0;
}

}  // namespace ecg
