#pragma once

#include <limits>

namespace ecg::driver {

/// One interval against another. Against an interval of 0 it is not a number, and so neither above nor below any limit.
inline double RatioOrNan(int interval, int other) {
  return other != 0 ? static_cast<double>(interval) / other : std::numeric_limits<double>::quiet_NaN();
}

/// The same in single precision.
inline float SingleRatioOrNan(int interval, int other) { return static_cast<float>(RatioOrNan(interval, other)); }

}  // namespace ecg::driver
