#pragma once

#include <string>

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/beat_tables.h"

namespace ecg {

// Runs of extrasystoles that are rhythms of their own, and how long these last.
//
// One walk over the stored beats follows a supraventricular and a ventricular run side by side (ectopic_runs.h). When a
// supraventricular one ends, its P waves and intervals are tallied (run_evidence.h) and name its rhythm (run_rhythm.h);
// a ventricular one is compared with the normal beats around it (ventricular_run.h). An episode gets its marks in
// RhythmMarks (episode_marking.h), a fibrillation after it was widened to both sides (fibrillation_bounds.h).

/// By rhythm: how long its episodes lasted, and their number. Minutes, at least 1; with TextLogOn seconds.
RECORDED(Table<Integer, 0, kSinusArrhythmia>) RhythmDurations;
RECORDED(Table<Integer, 0, kSinusArrhythmia>) RhythmEpisodeCounts;

/// Finds the episodes from PassStartBeat on. Rewrites rhythm marks, and classes and marks of the beats of ventricular
/// runs; AtrialState follows the marks of paced rhythm.
void RhythmDurationsSummary();

/// Minutes and episodes of a rhythm in words.
std::string RhythmDurationLine(int rhythm);

}  // namespace ecg
