#pragma once

#include <algorithm>

namespace ecg {

/// The nearest value that a SmallInt can hold: for measures that only an artefact drives that far.
constexpr int Saturated16(int value) { return std::clamp(value, -32'768, 32'767); }

}  // namespace ecg
