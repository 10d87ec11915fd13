#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace ecg::fuzz {

// Sees what the sanitizers don't: errors that a guard hides, and files outside the library's directories. The linker
// leads the library's calls here (--wrap in CMakeLists.txt).

/// `findings` gets the inputs that raise an error.
void StartWatching(const std::string& findings);
/// From now on the library may touch the files of these directories, and no others.
void AllowDirectories(const std::vector<std::string>& directories);
void WatchInput(std::string_view input);

/// Runs a call of the library inside a guard like the host's. Touching a file elsewhere ends the process. The first
/// error from each place is printed with its stack, and the input kept as "error-...". Result: whether it returned.
bool Watched(const char* what, const std::function<void()>& call);

/// The places that errors came from, with their counts.
void PrintErrorCounts();

}  // namespace ecg::fuzz
