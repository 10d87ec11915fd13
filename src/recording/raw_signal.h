#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace ecg {

// Signal as hosts deliver it: signed 16-bit little-endian samples in microvolts, 250 a second for each lead, the leads
// of a frame one after another.

/// Number of samples in all leads; half a sample at the end is none.
inline std::size_t RawSampleCount(std::string_view signal) { return signal.size() / sizeof(std::int16_t); }

/// Sample `index` (0 to RawSampleCount - 1) in the unit of all analysis: tenths of a millimetre (10 microvolts).
inline int ReadRawSample(std::string_view signal, std::size_t index) {
  constexpr int kMicrovoltsPerUnit = 10;
  std::int16_t sample = 0;
  std::memcpy(&sample, signal.data() + index * sizeof sample, sizeof sample);
  return sample / kMicrovoltsPerUnit;
}

}  // namespace ecg
