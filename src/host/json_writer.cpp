#include "host/json_writer.h"

#include <algorithm>

namespace ecg {
namespace {

bool NeedsEscape(char c) { return static_cast<unsigned char>(c) < 0x20 || c == '"' || c == '\\'; }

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
  if (std::ranges::any_of(text, NeedsEscape)) {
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
