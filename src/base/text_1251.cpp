/*
 * Converts texts between UTF-8 and code page 1251, and takes length-prefixed texts out of raw
 * bytes. Both conversions share one table: Cp1251ToUtf8 indexes it by byte, while Utf8ToCp1251
 * searches it for each character that TakeCharacter has decoded, so an entry's position must stay
 * its byte minus 128. Malformed UTF-8 doesn't stop a conversion but yields question marks; a bad
 * length prefix raises a RangeError.
 */
#include "base/text_1251.h"

#include <array>
#include <cstdint>

namespace ecg {
namespace {

/// The Unicode characters of the bytes 128 to 255.
constexpr std::array<std::uint16_t, 128> kUpperHalf{
    0x0402, 0x0403, 0x201A, 0x0453, 0x201E, 0x2026, 0x2020, 0x2021, 0x20AC, 0x2030, 0x0409, 0x2039, 0x040A,
    0x040C, 0x040B, 0x040F, 0x0452, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014, 0x0098, 0x2122,
    0x0459, 0x203A, 0x045A, 0x045C, 0x045B, 0x045F, 0x00A0, 0x040E, 0x045E, 0x0408, 0x00A4, 0x0490, 0x00A6,
    0x00A7, 0x0401, 0x00A9, 0x0404, 0x00AB, 0x00AC, 0x00AD, 0x00AE, 0x0407, 0x00B0, 0x00B1, 0x0406, 0x0456,
    0x0491, 0x00B5, 0x00B6, 0x00B7, 0x0451, 0x2116, 0x0454, 0x00BB, 0x0458, 0x0405, 0x0455, 0x0457, 0x0410,
    0x0411, 0x0412, 0x0413, 0x0414, 0x0415, 0x0416, 0x0417, 0x0418, 0x0419, 0x041A, 0x041B, 0x041C, 0x041D,
    0x041E, 0x041F, 0x0420, 0x0421, 0x0422, 0x0423, 0x0424, 0x0425, 0x0426, 0x0427, 0x0428, 0x0429, 0x042A,
    0x042B, 0x042C, 0x042D, 0x042E, 0x042F, 0x0430, 0x0431, 0x0432, 0x0433, 0x0434, 0x0435, 0x0436, 0x0437,
    0x0438, 0x0439, 0x043A, 0x043B, 0x043C, 0x043D, 0x043E, 0x043F, 0x0440, 0x0441, 0x0442, 0x0443, 0x0444,
    0x0445, 0x0446, 0x0447, 0x0448, 0x0449, 0x044A, 0x044B, 0x044C, 0x044D, 0x044E, 0x044F};

/// Takes the next character off a UTF-8 text. A byte that starts no character counts as one that no code page has.
char32_t TakeCharacter(std::string_view& text) {
  constexpr char32_t kInvalid = 0xFFFD;
  const auto first = static_cast<unsigned char>(text.front());
  text.remove_prefix(1);
  if (first < 0x80) return first;
  // Number of continuation bytes still due. A stray continuation byte (0x80 to 0xBF) gives 0 and
  // is invalid, as is a character cut off by the end of the text.
  const std::size_t more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : first >= 0xC0 ? 1 : 0;
  if (more == 0 || more > text.size()) return kInvalid;
  // Example: 0xD0 0x90 leaves 0x10 from the first byte; shifted by 6 and joined with 0x10 it gives
  // 0x0410.
  char32_t character = first & (0x3FU >> more);
  for (std::size_t i = 0; i < more; ++i) {
    const auto next = static_cast<unsigned char>(text[i]);
    // Only the first byte has been removed so far, so decoding resumes right behind it and a good
    // character after a broken one survives.
    if ((next & 0xC0U) != 0x80) return kInvalid;
    character = character << 6 | (next & 0x3FU);
  }
  text.remove_prefix(more);
  return character;
}

}  // namespace

std::string Utf8ToCp1251(std::string_view text) {
  std::string bytes;
  while (!text.empty()) {
    const char32_t character = TakeCharacter(text);
    if (character < 0x80) {
      bytes += static_cast<char>(character);
      continue;
    }
    const auto* const found = std::find(kUpperHalf.begin(), kUpperHalf.end(), character);
    // 0x0410 stands at position 64 and so becomes byte 192.
    bytes += found == kUpperHalf.end() ? '?' : static_cast<char>(128 + (found - kUpperHalf.begin()));
  }
  return bytes;
}

std::string Cp1251ToUtf8(std::string_view bytes) {
  std::string text;
  for (const char byte : bytes) {
    const auto code = static_cast<unsigned char>(byte);
    const unsigned character = code < 0x80 ? code : kUpperHalf[code - 0x80U];
    if (character < 0x80) {
      text += static_cast<char>(character);
    } else if (character < 0x800) {
      text += static_cast<char>(0xC0U | character >> 6);
      text += static_cast<char>(0x80U | (character & 0x3FU));
    } else {
      // No table entry exceeds 16 bits, so three bytes are enough: 0x2116 becomes E2 84 96.
      text += static_cast<char>(0xE0U | character >> 12);
      text += static_cast<char>(0x80U | (character >> 6 & 0x3FU));
      text += static_cast<char>(0x80U | (character & 0x3FU));
    }
  }
  return text;
}

std::string BytesToString(std::string_view bytes, bool has_length, bool /*utf8*/) {
  if (!has_length) return std::string(bytes);
  if (bytes.empty()) RaiseRangeError();
  const std::size_t length = static_cast<unsigned char>(bytes.front());
  // The length byte is itself part of size(): a length of 3 needs at least 4 bytes.
  if (length >= bytes.size()) RaiseRangeError();
  return std::string(bytes.substr(1, length));
}

}  // namespace ecg
