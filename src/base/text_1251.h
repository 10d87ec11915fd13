#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "base/numbers.h"
#include "base/table.h"

namespace ecg {

// Texts are UTF-8 everywhere but in the fixed-size buffers of records and files, which hold code page 1251.

/// A character that code page 1251 lacks becomes "?".
std::string Utf8ToCp1251(std::string_view text);
std::string Cp1251ToUtf8(std::string_view bytes);

/// Bytes from outside as a text. With `has_length` the first of them says how many belong to it; a count that is
/// missing or too high raises a RangeError. `utf8` = false stands for the process's own encoding, which on Linux is
/// UTF-8 too.
std::string BytesToString(std::string_view bytes, bool has_length, bool utf8);

/// A short text in a record: one length byte, then up to `Capacity` characters of code page 1251. What stands behind
/// the text is not part of it.
template <int Capacity>
struct TextBuffer {
  Byte length;
  Table<Byte, 1, Capacity> characters;
};

using TString20 = TextBuffer<20>;
using TString25 = TextBuffer<25>;
using TString100 = TextBuffer<100>;

/// Stores a text in a buffer, cut to its capacity and to 255 characters.
template <int Capacity>
void String_ToByteArray(std::string_view text, TextBuffer<Capacity>& buffer) {
  const std::string bytes = Utf8ToCp1251(text);
  const int length = static_cast<int>(std::min<std::size_t>(bytes.size(), std::min(Capacity, 255)));
  buffer.length = length;
  for (int i = 1; i <= length; ++i) buffer.characters[i] = static_cast<unsigned char>(bytes[i - 1]);
}

/// The text in a buffer. A length beyond the capacity (a damaged file) raises a RangeError.
template <int Capacity>
std::string BufferToString(const TextBuffer<Capacity>& buffer) {
  std::string bytes;
  for (int i = 1; i <= buffer.length; ++i) bytes += static_cast<char>(buffer.characters[i]);
  return Cp1251ToUtf8(bytes);
}

/// Copies a text between buffers of any capacities, cut to that of the destination.
template <int To, int From>
void CopyBuffer1251(TextBuffer<To>& destination, const TextBuffer<From>& source) {
  String_ToByteArray(BufferToString(source), destination);
}

}  // namespace ecg
