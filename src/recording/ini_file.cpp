/*
 * Reads and changes settings in the text of an INI file that is held whole in memory. The
 * constructor loads the text, and each reader or Write scans it anew with Find, so there is no
 * index to keep in step. Find returns views into that text, and Write turns them into offsets for
 * its edit. Views handed out by Text are no longer valid after a Write that changes something.
 */
#include "recording/ini_file.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <utility>

#include "base/errors.h"
#include "base/number_text.h"
#include "base/record_file.h"

namespace ecg {
namespace {

constexpr std::string_view kBlanks = " \t\r\n";
/// Some editors put it at the start of a file.
constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
/// Settings take a few hundred bytes. A larger file is something else, and may not even fit into memory.
constexpr std::int64_t kMaxFileSize = 1024 * 1024;

std::string_view Trimmed(std::string_view text) {
  // For text of blanks only, find_last_not_of returns npos, npos + 1 wraps to 0 and the whole text
  // goes. The min below then keeps npos from being removed as a length.
  text.remove_suffix(text.size() - (text.find_last_not_of(kBlanks) + 1));
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text;
}

bool SameName(std::string_view a, std::string_view b) {
  const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; };
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [&](char x, char y) { return lower(x) == lower(y); });
}

/// Where a key stands in the text of a file, and where it would have to be added.
struct Place {
  std::optional<std::string_view> value;
  std::optional<std::size_t> end_of_section;
};

Place Find(std::string_view text, std::string_view section, std::string_view key) {
  Place place;
  bool in_section = false;
  const std::size_t first_line = text.starts_with(kByteOrderMark) ? kByteOrderMark.size() : 0;
  for (std::size_t begin = first_line; begin < text.size();) {
    // The last line may lack its line feed: npos is then cut to size - 1, and end becomes the size
    // of the text.
    const std::size_t end = std::min(text.find('\n', begin), text.size() - 1) + 1;
    const std::string_view line = Trimmed(text.substr(begin, end - begin));
    begin = end;
    if (line.starts_with('[') && line.ends_with(']')) {
      if (in_section) break;
      in_section = SameName(Trimmed(line.substr(1, line.size() - 2)), section);
    }
    if (!in_section || line.empty()) continue;

    // Blank lines don't move this position, so a new key goes above those that separate two
    // sections. The header line does count, which gives a section without keys a place as well.
    place.end_of_section = end;
    const std::size_t equals = line.find('=');
    if (line.starts_with(';') || equals == std::string_view::npos) continue;
    if (SameName(Trimmed(line.substr(0, equals)), key)) {
      place.value = Trimmed(line.substr(equals + 1));
      break;
    }
  }
  return place;
}

}  // namespace

IniFile::IniFile(std::string path) : path_(std::move(path)) {
  if (!IsRegularFile(path_)) return;
  BinaryFile file;
  if (file.OpenForReading(path_) == IoResult::kOk) {
    const std::int64_t size = file.Size();
    if (size > kMaxFileSize) throw Error(path_ + " is too large");
    text_.resize(static_cast<std::size_t>(size));
    if (file.Read(text_.data(), text_.size()) == IoResult::kOk) return;
  }
  throw Error(path_ + " can't be read");
}

std::string_view IniFile::Text(std::string_view section, std::string_view key) const {
  return Find(text_, section, key).value.value_or("");
}

int IniFile::Integer(std::string_view section, std::string_view key, int otherwise) const {
  return ParseNumber<int>(Text(section, key)).value_or(otherwise);
}

bool IniFile::Boolean(std::string_view section, std::string_view key, bool otherwise) const {
  return Integer(section, key, otherwise ? 1 : 0) != 0;
}

void IniFile::Write(std::string_view section, std::string_view key, std::string_view value) {
  const Place place = Find(text_, section, key);
  // A missing key is nullopt and equals no value, so writing an empty value still adds its line.
  if (place.value == value) return;

  std::string text = text_;
  if (place.value) {
    // The view points into text_, but its offset also fits the copy, which is unchanged so far.
    text.replace(place.value->data() - text_.data(), place.value->size(), value);
  } else {
    const std::string_view line_end = text.find("\r\n") == std::string::npos ? "\n" : "\r\n";
    const std::size_t position = place.end_of_section.value_or(text.size());
    std::string lines;
    if (position > 0 && text[position - 1] != '\n') lines += line_end;
    if (!place.end_of_section) lines.append("[").append(section).append("]").append(line_end);
    lines.append(key).append("=").append(value).append(line_end);
    text.insert(position, lines);
  }
  if (ReplaceFile(path_, text) != IoResult::kOk) throw Error(path_ + " can't be written");
  // Comes after the file was replaced, so a failed write leaves the settings in memory as they
  // were.
  text_ = std::move(text);
}

}  // namespace ecg
