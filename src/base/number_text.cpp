/*
 * Formats a double through to_chars, independent of the locale, and removes the sign from a zero.
 */
#include "base/number_text.h"

#include <array>
#include <limits>

#include "base/errors.h"

namespace ecg {

std::string FixedText(double value, int decimals) {
  std::array<char, std::numeric_limits<double>::max_exponent10 + 40> digits;
  const auto [end, error] = std::to_chars(digits.begin(), digits.end(), value, std::chars_format::fixed, decimals);
  if (error != std::errc{}) RaiseRangeError();
  std::string text(digits.data(), end);
  // With one decimal, -0.04 arrives here as "-0.0" and leaves as "0.0".
  const bool is_zero = text.find_first_not_of("-0.") == std::string::npos;
  if (is_zero && text.front() == '-') text.erase(0, 1);
  return text;
}

}  // namespace ecg
