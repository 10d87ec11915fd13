#pragma once

#include <string>
#include <string_view>

namespace ecg {

/// Writes a JSON document in the form that hosts know it: { "name" : "text", "object" : { ... }, "empty" : {} }.
/// Every value is a text, also numbers.
class JsonWriter {
 public:
  JsonWriter() { text_.reserve(16 * 1024); }

  /// Opens the outermost object, or one that is a member of the open object.
  void Open() { text_ += '{'; }
  void Open(std::string_view name);
  void Close();
  /// Adds a member to the open object.
  void Add(std::string_view name, std::string_view text);
  void Add(std::string_view name, int number);

  const std::string& Text() const { return text_; }

 private:
  void AddName(std::string_view name);

  std::string text_;
};

}  // namespace ecg
