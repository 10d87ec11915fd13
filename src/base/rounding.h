#pragma once

#include <cstdint>

namespace ecg {

/// The whole number nearest to `value`; a fraction of exactly one half goes to the even neighbour. Not-a-number
/// gives 0, a result outside 32 bits raises a RangeError.
///
/// Every conversion of a computed value to samples, amplitudes or scores goes through this function, so that ties
/// fall the same way everywhere.
int RoundHalfEven(double value);

/// The rounded mean of `count` values with this sum; 0 when there are none.
int RoundedMean(std::int64_t sum, int count);

}  // namespace ecg
