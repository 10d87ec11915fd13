#pragma once

#include <algorithm>

#include "monitoring/window_samples.h"

namespace ecg {

/// The first position from `first` on, and short of `end`, that lies more than `drop` above a sample of the `reach`
/// behind it. When there is none: `end`, or `first` if that is further on.
///
/// The scans for steep falls see most samples of every lead. This takes them over the gentle stretches with two reads
/// for a position.
inline int FirstFallWithin(const WindowLead signal, int first, int end, int reach, int drop) {
  int position = first;
  while (position < end) {
    int lowest = signal[position];
    for (int distance = 1; distance <= reach; ++distance) lowest = std::min(lowest, signal[position + distance]);
    if (signal[position] - lowest > drop) break;

    // From here on `lowest` may be a sample that was passed, so a fall to it has to be looked at anew.
    while (++position < end) {
      lowest = std::min(lowest, signal[position + reach]);
      if (signal[position] - lowest > drop) break;
    }
  }
  return position;
}

}  // namespace ecg
