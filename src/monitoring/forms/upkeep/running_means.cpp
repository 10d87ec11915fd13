/*
 * Moves an integer mean part of the way to a new value, with the fraction either rounded off or
 * kept in a float.
 */
#include "monitoring/forms/upkeep/running_means.h"

#include "base/rounding.h"

namespace ecg::qrs_forms {

void FollowRounded(SmallInt& mean, int value, int divisor) { mean += RoundedMean(value - mean, divisor); }

void FollowStepped(SmallInt& mean, int value, int divisor) {
  if (value == mean) return;
  const int step = RoundedMean(value - mean, divisor);
  const int least_step = value > mean ? 1 : -1;
  // From 10 towards 13 with divisor 8 the rounded step is 0, so the least step takes the mean to
  // 11.
  mean += step != 0 ? step : least_step;
}

void FollowSteppedWithDeadBand(SmallInt& mean, int value, int divisor) {
  if (value != mean + 1) FollowStepped(mean, value, divisor);
}

void FollowSlowly(SmallInt& mean, Single& unrounded, int value, int divisor) {
  // Whoever has cleared, moved or seeded the form has set only the rounded mean.
  if (RoundHalfEven(unrounded) != mean) unrounded = mean;

  if (unrounded == 0.0F) {
    unrounded = value;
  } else if (value > 0) {
    // From 10 towards 11 with divisor 8, `unrounded` becomes 10.125 while the mean stays 10.
    unrounded += (static_cast<float>(value) - unrounded) / static_cast<float>(divisor);
  }
  mean = RoundHalfEven(unrounded);
}

}  // namespace ecg::qrs_forms
