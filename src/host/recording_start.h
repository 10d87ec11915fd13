#pragma once

#include <string>
#include <string_view>

namespace ecg {

/// Starts a new recording. `path` is its working directory, `data` its initial signal (see raw_signal.h).
///
/// Result: the start answer for the host, or an empty text when the path has a zero byte, the description or the header
/// of the recording can't be read or the ECG at rest can't be saved. Other failures leave as errors. Portions are
/// accepted (MonitoringReady) only after an answer whose "exitcode" is "0".
std::string InitializeRecording(const std::string& path, std::string_view data);

}  // namespace ecg
