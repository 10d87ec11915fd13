#pragma once

#include <string_view>

namespace ecg {

/// Where the analysis hands a message meant for a person in front of the device. There is none: it is dropped.
inline void ShowMessageStub(std::string_view) {}

/// Called inside long loops, so that a program with a window could stay responsive. This library has none.
inline void ProcessMessagesStub() {}

/// Where the analysis hands its debugging texts. They are dropped.
inline void TraceMessage(std::string_view) {}

}  // namespace ecg
