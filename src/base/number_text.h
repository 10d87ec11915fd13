#pragma once

#include <string>

namespace ecg {

// Numbers as texts that don't depend on the locale of the host.

/// Appends a whole number to a text.
void AppendNumber(std::string& text, int value);

/// A number with a fixed count of decimals, rounded to the nearest text and never "-0.0".
std::string FixedText(double value, int decimals);

}  // namespace ecg
