#pragma once

#include <optional>

#include "record_passes/durations/ectopic_runs.h"
#include "record_passes/durations/mark_editor.h"

namespace ecg::durations {

/// What a run has turned out to be.
struct RunEpisode {
  int rhythm;
  /// Mean interval and heart rate of the run.
  int mean_rr;
  int heart_rate;
  /// The rhythm mark that has ended the run. 0 = none; a mark of an undetermined rhythm counts as none.
  int closing_mark = 0;
};

/// 0 (slow) to 3 (very fast), by the limits of that rhythm.
int EpisodeRateGrade(int rhythm, int heart_rate);

/// Gives the run's first beat the mark of its rhythm and the beat behind it that of the rhythm that follows, clears the
/// marks between them, and adds the episode to RhythmDurations. The bounds of `run` become those of the episode.
///
/// Returns the rhythm that follows. None when with TextLogOn the episode reaches the end of the stored beats: it then
/// stays open (OpenSvEpisodeStart, OpenVEpisodeStart), without an end mark, and is not counted yet.
std::optional<int> MarkRhythmEpisode(const RunEpisode& episode, EctopicRun& run, MarkEditor& marks);

}  // namespace ecg::durations
