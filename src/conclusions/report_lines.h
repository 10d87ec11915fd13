#pragma once

#include <string>
#include <string_view>

#include "base/table.h"
#include "recording/conclusion_text.h"

namespace ecg {

// Everything that the conclusion rules write goes into the report on one ECG.

/// Goes on with the last line.
inline void ReportText(std::string_view text) { TConclLogger::ConclWrite(ONEECG, text); }
/// Goes on with the last line and ends it.
inline void ReportLine(std::string_view text = {}) { TConclLogger::ConclWriteLn(ONEECG, text); }

/// An entry of a table of texts; empty when the table has no such entry.
template <int First, int Last>
std::string TextOf(const Table<std::string_view, First, Last>& texts, int index) {
  return index >= First && index <= Last ? std::string(texts[index]) : std::string();
}

}  // namespace ecg
