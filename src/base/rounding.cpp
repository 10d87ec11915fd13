#include "base/rounding.h"

#include <cmath>
#include <limits>

#include "base/errors.h"

namespace ecg {

int RoundHalfEven(double value) {
  if (std::isnan(value)) return 0;
  const double whole = std::trunc(value);
  const double fraction = std::fabs(value - whole);
  const double away = std::copysign(1.0, value);
  const bool odd = std::fmod(whole, 2.0) != 0.0;
  const double nearest = (fraction > 0.5 || (fraction == 0.5 && odd)) ? whole + away : whole;
  if (nearest < std::numeric_limits<int>::min() || nearest > std::numeric_limits<int>::max()) RaiseRangeError();
  return static_cast<int>(nearest);
}

}  // namespace ecg
