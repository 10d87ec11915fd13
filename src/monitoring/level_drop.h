#pragma once

#include <algorithm>
#include <cstdint>

#include "monitoring/window_samples.h"

namespace ecg {

/// How far the sample `to` lies below the sample `from`; 0 when it doesn't. Unlike their difference this always fits
/// 16 bits, so that a loop over a SignalStretch can take eight samples at a time.
inline std::uint16_t LevelDrop(std::int16_t from, std::int16_t to) {
  const std::int16_t lower = to < from ? to : from;
  return static_cast<std::uint16_t>(from - lower);
}

/// The drop from a sample to the lowest of the next three, which the stretch must hold.
inline std::uint16_t DropWithinThree(const SignalStretch& samples, int index) {
  const std::int16_t lower = std::min<std::int16_t>(samples[index + 1], samples[index + 2]);
  return LevelDrop(samples[index], std::min<std::int16_t>(lower, samples[index + 3]));
}

}  // namespace ecg
