#pragma once

#include <cstdint>
#include <initializer_list>
#include <string_view>

namespace ecg::fuzz {

/// Reads an input of the fuzzer as a row of choices. Any bytes will do, and zeros follow the last one. A zero always
/// makes the most harmless choice.
class Input {
 public:
  explicit Input(std::string_view bytes) : rest_(bytes) {}

  bool AtEnd() const { return rest_.empty(); }

  std::string_view Bytes(std::size_t count) {
    const std::string_view bytes = rest_.substr(0, count);
    rest_.remove_prefix(bytes.size());
    return bytes;
  }
  std::string_view Rest() { return Bytes(rest_.size()); }

  /// From 0 to count - 1, for counts up to 2^24.
  int Below(int count) {
    int value = 0;
    for (const char byte : Bytes(count <= 0x100 ? 1 : count <= 0x10000 ? 2 : 3)) {
      value = value << 8 | static_cast<std::uint8_t>(byte);
    }
    return value % count;
  }
  int Between(int first, int last) { return first + Below(last - first + 1); }
  bool OneIn(int count) { return Below(count) == count - 1; }

  template <class T>
  T OneOf(std::initializer_list<T> choices) {
    return choices.begin()[Below(static_cast<int>(choices.size()))];
  }

 private:
  std::string_view rest_;
};

}  // namespace ecg::fuzz
