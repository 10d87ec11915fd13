#pragma once

#include <string>
#include <string_view>

namespace ecg {

// What the host gets: JSON documents, written from the state of the recording.

/// After the start of a recording.
std::string BuildStartAnswer();
/// After a portion of signal: what is known of the latest analysed beat and of the recording so far.
std::string BuildPortionAnswer();
/// For a portion that could not be taken: zeros, and the message in Base64.
std::string BuildErrorAnswer(std::string_view message);

}  // namespace ecg
