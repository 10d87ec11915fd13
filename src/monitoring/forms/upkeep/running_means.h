#pragma once

#include "base/numbers.h"

// The ways in which a mean follows a new value: by the part 1 / `divisor` of the way.
namespace ecg::qrs_forms {

/// Rounded, so that it comes to rest near the value.
void FollowRounded(SmallInt& mean, int value, int divisor);

/// By at least one unit, so that it reaches the value.
void FollowStepped(SmallInt& mean, int value, int divisor);

/// The same, but a value that is just one unit higher doesn't raise it.
void FollowSteppedWithDeadBand(SmallInt& mean, int value, int divisor);

/// In steps of less than a unit, which `unrounded` keeps. An empty mean takes the value whole; after that values of 0
/// and below are no measurements.
void FollowSlowly(SmallInt& mean, Single& unrounded, int value, int divisor);

}  // namespace ecg::qrs_forms
