/*
 * Encodes a text in groups of three bytes, each giving four digits of 6 bits. Missing bytes of the
 * last group count as zero, and '=' stands for digits without data.
 */
#include "base/base64.h"

#include <algorithm>

namespace ecg {

std::string StringToBase64(std::string_view text) {
  constexpr std::string_view kDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  std::string result;
  result.reserve((text.size() + 2) / 3 * 4);
  for (; !text.empty(); text.remove_prefix(std::min<std::size_t>(text.size(), 3))) {
    const auto byte = [text](std::size_t i) { return i < text.size() ? static_cast<unsigned char>(text[i]) : 0U; };
    // "M" is 0x4D, so the group is 0x4D0000 and the result "TQ==".
    const unsigned group = byte(0) << 16 | byte(1) << 8 | byte(2);
    result += kDigits[group >> 18];
    result += kDigits[group >> 12 & 63U];
    result += text.size() > 1 ? kDigits[group >> 6 & 63U] : '=';
    result += text.size() > 2 ? kDigits[group & 63U] : '=';
  }
  return result;
}

}  // namespace ecg
