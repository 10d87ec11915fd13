#include "base/rounding.h"

#include <cmath>
#include <limits>

#include "base/errors.h"

namespace ecg {

int RoundHalfEven(double value) {
  if (std::isnan(value)) return 0;
  // A tie goes to the even neighbour in the default rounding mode, which neither Java nor this library changes.
  const double nearest = std::nearbyint(value);
  if (nearest < std::numeric_limits<int>::min() || nearest > std::numeric_limits<int>::max()) RaiseRangeError();
  return static_cast<int>(nearest);
}

int RoundedMean(std::int64_t sum, int count) { return count > 0 ? RoundHalfEven(static_cast<double>(sum) / count) : 0; }

}  // namespace ecg
