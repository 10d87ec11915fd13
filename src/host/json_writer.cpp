/*
 * Builds a JSON document by appending to one string, whose last character tells whether the open
 * object is still empty. No stack of objects is kept: callers must open the outermost object first
 * and pair each Open with a Close. Names are written as they are; only values are escaped.
 */
#include "host/json_writer.h"

namespace ecg {
namespace {

/// Hardly any text needs them, so the loop doesn't stop early and can take many characters at a time.
bool NeedsEscapes(std::string_view text) {
  unsigned char found = 0;
  // With a signed char, the bytes of non-ASCII letters would be negative and count as control
  // characters.
  for (const unsigned char c : text) found |= (c < 0x20) | (c == '"') | (c == '\\');
  return found != 0;
}

void AppendEscaped(std::string& json, std::string_view text) {
  constexpr std::string_view kHexDigits = "0123456789abcdef";
  for (const char c : text) {
    const auto code = static_cast<unsigned char>(c);
    if (code < 0x20) {
      json += "\\u00";
      json += kHexDigits[code >> 4];
      json += kHexDigits[code & 0xFU];
      continue;
    }
    if (c == '"' || c == '\\') json += '\\';
    json += c;
  }
}

}  // namespace

void JsonWriter::Open(std::string_view name) {
  AddName(name);
  Open();
}

void JsonWriter::Close() { text_ += text_.back() == '{' ? "}" : " }"; }

void JsonWriter::Add(std::string_view name, std::string_view text) {
  AddName(name);
  text_ += '"';
  if (NeedsEscapes(text)) {
    AppendEscaped(text_, text);
  } else {
    text_ += text;
  }
  text_ += '"';
}

void JsonWriter::Add(std::string_view name, int number) { Add(name, std::to_string(number)); }

void JsonWriter::AddName(std::string_view name) {
  text_ += text_.back() == '{' ? " \"" : ", \"";
  text_ += name;
  text_ += "\" : ";
}

}  // namespace ecg
