#pragma once

#include <string_view>

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "base/text_1251.h"
#include "recording/answer_state.h"

namespace ecg {

// The lines of the conclusion on a pass. Their texts are ConclusionLines, which they share with the phrases of the
// monitoring; ConclusionLineCount only counts those.

// Values of Zakl_h::Importance; 0 = nothing worth keeping.
inline constexpr int kOrdinaryLine = 1;
inline constexpr int kUrgentLine = 2;

/// A record of "h_zakl.tmp".
struct Zakl_h {
  /// That of the most important line.
  Byte Importance;
  Packed<SmallInt> reserved;
  /// The beginnings of ConclusionLines when the record was last written.
  Table<TextBuffer<99>, 1, ConclusionPhraseCap> Lines;
  /// The beat that a line is about; 0 = none.
  Table<Packed<Integer>, 1, ConclusionPhraseCap> LineBeats;
  Packed<SmallInt> LineCount;
};
static_assert(sizeof(Zakl_h) == 629);

RECORDED(Zakl_h) ConclusionRecord;

void ClearConclusionRecord();

/// What finds no room isn't reported, and mustn't count as reported either: ask before moving any limit.
inline bool ConclusionHasRoom() { return ConclusionRecord.LineCount < ConclusionPhraseCap; }

/// Adds a line, for which there has to be room.
void AddConclusionLine(std::string_view text, int importance, int beat = 0);

/// Appends the record with its lines to "h_zakl.tmp". Raises an Error when that fails.
void AppendConclusionRecord();

}  // namespace ecg
