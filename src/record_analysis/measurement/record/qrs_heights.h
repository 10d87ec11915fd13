#pragma once

#include <algorithm>

#include "recording/ecg_result.h"

namespace ecg::measurement {

/// The waves of a QRS complex in the unit of EcgResult, all as positive numbers.
struct QrsHeights {
  /// From a table by EcgParameter.
  explicit QrsHeights(const auto& parameters)
      : q(parameters[EcgParameter::kQ]),
        first_r(parameters[EcgParameter::kFirstR]),
        second_r(parameters[EcgParameter::kSecondR]),
        r(parameters[EcgParameter::kR]),
        first_s(parameters[EcgParameter::kFirstS]),
        second_s(parameters[EcgParameter::kSecondS]),
        s(parameters[EcgParameter::kS]) {}

  float PeakToPeak() const { return r + std::max({s, q, first_s}); }

  float q, first_r, second_r, r, first_s, second_s, s;
};

/// The complex of a lead as EcgResult has it.
inline QrsHeights QrsOf(int lead) { return QrsHeights(EcgResult.Parameters[lead]); }

}  // namespace ecg::measurement
