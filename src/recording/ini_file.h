#pragma once

#include <string>
#include <string_view>

namespace ecg {

/// A file of settings: sections "[Name]" with lines "Key=Value", and comment lines that start with ";". Names ignore
/// case, blanks around names and values don't count, and of several lines with one key the first counts.
class IniFile {
 public:
  /// Reads the file. One that is missing has no settings; one that can't be read, or has more than 1 MB, raises an
  /// Error.
  explicit IniFile(std::string path);

  /// The value of a key; empty when it is missing.
  std::string_view Text(std::string_view section, std::string_view key) const;
  /// The value, or `otherwise` when it is missing or no whole number.
  int Integer(std::string_view section, std::string_view key, int otherwise) const;
  /// Any number but 0 means true.
  bool Boolean(std::string_view section, std::string_view key, bool otherwise) const;

  /// Changes one value, also in the file, or adds its line; every other byte stays as it is. Raises an Error when the
  /// file can't be written; the old one is complete then.
  void Write(std::string_view section, std::string_view key, std::string_view value);

 private:
  std::string path_;
  std::string text_;
};

}  // namespace ecg
