#pragma once

#include <algorithm>

namespace ecg {

/// The nearest value that a SmallInt can hold: for measures that only an artefact drives that far.
constexpr int Saturated16(int value) { return std::clamp(value, -32'768, 32'767); }
/// The same for a height above or below a baseline, whose size must fit as well.
constexpr int SaturatedHeight(int height) { return std::clamp(height, -32'767, 32'767); }

}  // namespace ecg
