#pragma once

#include <string>
#include <vector>

#include "record_passes/st_episodes/episode_report.h"
#include "support/test_host.h"

namespace ecg {

// No call of the host starts the passes over the stored beats. These functions do it for a recording that a TestHost
// plays, and read what they leave. Times are seconds of the host's signal.

/// Runs the passes once over all that the monitoring has stored. This gives episodes, durations, trends and the
/// variability of the heart rate, but no lines.
void RunPassesOverRecording();

struct TimedLine {
  /// When the part that it concludes had been delivered.
  double time;
  std::string text;
};

/// Has the passes run behind every block of 30 seconds that the host delivers from now on. Only in this way do they
/// word their lines, and keep the ST episodes in a file. The host and `lines` must not move.
void RunPassesInParts(TestHost& host, std::vector<TimedLine>& lines);

/// A stretch from one rhythm mark to the next, or to the last beat.
struct MarkedRhythm {
  int rhythm;
  int first_beat;
  int last_beat;
  double from;
  double to;
};

/// All beats by their rhythm. Before the first mark that is sinus rhythm.
std::vector<MarkedRhythm> MarkedRhythms(const TestHost& host);

/// The records of "ep_st.tmp".
std::vector<Ep_st_> StoredStEpisodes(const WorkingDirectory& directory);

}  // namespace ecg
