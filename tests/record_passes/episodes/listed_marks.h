/*
 * Writes beat marks from a sorted list into a table and reads them back up to BeatCount; negative
 * entries mean no mark, zero is one.
 */
#pragma once

#include <map>

#include "support/hand_filled_beats.h"

namespace ecg {

/// Codes by their beat.
using ListedMarks = std::map<int, int>;

inline void SetMarks(const ListedMarks& marks, auto& table) {
  for (const auto& [beat, code] : marks) table[beat] = code;
}

inline ListedMarks MarksIn(const auto& table) {
  ListedMarks marks;
  for (int beat = 1; beat <= BeatCount; ++beat) {
    if (table[beat] >= 0) marks[beat] = table[beat];
  }
  return marks;
}

}  // namespace ecg
