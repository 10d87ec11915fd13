#include "record_passes/alarms/rhythm_minutes.h"

#include <algorithm>
#include <cstdint>

#include "record_passes/alarms/rule_events.h"
#include "record_passes/pass_position.h"
#include "record_passes/trends/rhythm_events.h"

namespace ecg {
namespace {

/// The last beat, up to `end`, that doesn't lie behind the position; beat 1 if all do.
int LastBeatUpTo(int position, int end) {
  int beat = end;
  while (beat > 1 && BeatOnset[beat] > position) --beat;
  return beat;
}

/// The time from one beat to another, less the intervals that end at artefacts.
int CleanSamplesBetween(int first, int end) {
  int samples = BeatOnset[end] - BeatOnset[first];
  if (samples < 2) return 0;
  for (int beat = first + 1; beat < end; ++beat) {
    if (HasClass(beat, kArtefactBeat)) samples -= BeatOnset[beat] - BeatOnset[beat - 1];
  }
  return std::max(samples, 0);
}

}  // namespace

RhythmTime EpisodeMinutesInWindow(float minutes, CodeSet rhythms) {
  const int window_start = OnsetOfBeat(BeatCursor) - SamplesOfMinutes(minutes);
  RhythmTime time;
  std::int64_t samples = 0;
  int end = BeatCursor;
  for (int event = RhythmEventList.count; event > 0; --event) {
    const int start = RhythmEventList.beats[event];
    const bool began_in_window = BeatOnset[start] > window_start;
    if (rhythms.Has(RhythmEventList.codes[event]) && end >= 1) {
      time.first_beat = began_in_window ? start : LastBeatUpTo(window_start, end);
      samples += CleanSamplesBetween(time.first_beat, end);
    }
    if (!began_in_window) break;
    end = start;
  }
  time.minutes = static_cast<float>(static_cast<double>(samples) / PortionLength2);
  return time;
}

}  // namespace ecg
