#pragma once

#include <optional>

namespace ecg::episodes {

// The grades of the blocks place an episode of fibrillation to half a minute. These searches place it to the beat
// (fibrillation_signs.h), and overrule the grades where the beats disagree with them.

struct AfStart {
  /// The first beat of the fibrillation, and the block where the search for it ended.
  int beat = 0;
  int block = 0;
};

/// Searches from two blocks before a run of blocks to its last one. None = their beats show no fibrillation.
std::optional<AfStart> FindAfStart(int first_block, int last_block);

struct AfEnd {
  /// The first beat of the rhythm that follows, and the block where the search for it ended.
  int beat = 0;
  int block = 0;
  /// That rhythm, as in RhythmMarks.
  int rhythm = 0;
  /// The last block that was taken for fibrillation at any time of the search: no other episode begins up to there.
  int run_end = 0;
};

/// Searches from the last block of the run, backwards and forwards.
AfEnd FindAfEnd(AfStart start, int last_block);

}  // namespace ecg::episodes
