/*
 * Holds the factor, 180 / pi, that turns radians into degrees.
 */
#pragma once

namespace ecg {

inline constexpr double kDegreesPerRadian = 57.29577951308232;

}  // namespace ecg
