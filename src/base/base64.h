#pragma once

#include <string>
#include <string_view>

namespace ecg {

/// The bytes of a text in standard Base64, padded and without line breaks.
std::string StringToBase64(std::string_view text);

}  // namespace ecg
