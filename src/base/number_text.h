#pragma once

#include <charconv>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>

namespace ecg {

// Numbers in texts, whatever the locale of the host.

/// The number that a text consists of, with or without a sign; none when there is anything else in it or when it
/// doesn't fit the type.
template <class Number>
std::optional<Number> ParseNumber(std::string_view text) {
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  Number number{};
  const char* const end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, number);
  if (error != std::errc{} || stop != end) return std::nullopt;
  return number;
}

/// A number with a fixed count of decimals, rounded to the nearest text and never "-0.0".
std::string FixedText(double value, int decimals);

}  // namespace ecg
