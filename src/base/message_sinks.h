#pragma once

#include <string_view>

namespace ecg {

/// Where the analysis hands a message meant for a person in front of the device. There is none: it is dropped.
inline void ShowMessageStub(std::string_view) {}

}  // namespace ecg
