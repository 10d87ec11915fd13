#pragma once

#include <string>

#include "conclusions/report_lines.h"
#include "recording/text_tables.h"

namespace ecg::statement_notes {

/// Entries of InfarctTexts: what the line of a statement says beside its text.
enum Note : int {
  kRuleOut = 1,
  kFocalChanges = 2,
  kAroundInfarction = 3,
  kExtensiveAnteroinferior = 4,
  kAnterolateral = 5,
  kCircularApical = 6,
  kExtensiveAnterior = 7,
  kRegion = 8,
  kPerMinute = 9,
  kAtrialRate = 10,
  kWithHeartRate = 11,
  kGivenTheHistory = 12,
  kLasting = 13,
  kLongestPause = 14,
  kAndOfT = 15,
};
inline std::string NoteText(Note note) { return TextOf(InfarctTexts, note); }

}  // namespace ecg::statement_notes
