#pragma once

#include <algorithm>
#include <cstdint>

#include "monitoring/window_samples.h"

namespace ecg {

/// The first position from `first` on, and short of `end`, that lies more than `drop` above a sample of the `reach`
/// behind it. When there is none: `end`, or `first` if that is further on.
///
/// Most of a signal is gentle. This takes a scan over such stretches with two reads for a position.
inline int FirstFallWithin(const WindowLead signal, int first, int end, int reach, int drop) {
  const SignalStretch samples = signal.Stretch(first, end - 1 + reach);
  const int count = end - first;
  int at = 0;
  while (at < count) {
    std::int16_t lowest = samples[at];
    for (int distance = 1; distance <= reach; ++distance) {
      lowest = std::min<std::int16_t>(lowest, samples[at + distance]);
    }
    if (samples[at] - lowest > drop) break;

    // From here on `lowest` may be a sample that was passed, so a fall to it has to be looked at anew.
    while (++at < count) {
      lowest = std::min<std::int16_t>(lowest, samples[at + reach]);
      if (samples[at] - lowest > drop) break;
    }
  }
  return first + at;
}

}  // namespace ecg
