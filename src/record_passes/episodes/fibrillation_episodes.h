#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// Episodes of atrial fibrillation. Every block of the pass is graded (monitoring/fibrillation); a run of blocks that
// look like fibrillation is an episode, whose bounds are then settled beat by beat (fibrillation_bounds.h).

/// Grades the blocks PassStartBlock..PassEndBlock and marks in RhythmMarks where each episode begins, and which rhythm
/// follows it. An episode that lasts to the last block gets no end; with TextLogOn the next part goes on with it
/// (OpenAfEpisodeStart).
void ScanDataBlocks();

/// The beat at which the latest episode ended: the next one begins no earlier.
RECORDED(Integer) LastAfEnd;
/// Number of episodes that were opened with TextLogOn.
RECORDED(SmallInt) ContinuationAfEpisodes;

}  // namespace ecg
