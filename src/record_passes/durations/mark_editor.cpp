/*
 * Writes rhythm marks and searches back and ahead for the nearest one, each search resuming from
 * the stretch the last one covered, which Set cuts short or outdates.
 */
#include "record_passes/durations/mark_editor.h"

#include <algorithm>

#include "record_passes/durations/ectopic_runs.h"

namespace ecg::durations {
namespace {

bool IsPaced(int beat) { return BeatClasses[beat] >= kPacedBeat; }

}  // namespace

void MarkEditor::Set(int beat, int rhythm) {
  RhythmMarks[beat] = rhythm;
  latest_mark_ = std::max(latest_mark_, beat);
  if (beat > unmarked_.from) unmarked_.to = std::min(unmarked_.to, beat - 1);
}

int MarkEditor::MarkedBeatBefore(int beat) {
  int marked = beat - 1;
  while (marked > 1 && !IsMarkedBeat(marked)) {
    // After a search from 100 that ended at 40, one from 120 tests 119 to 100, then jumps from 99
    // to 40.
    const bool is_known = marked > unmarked_.from && marked <= unmarked_.to;
    marked = is_known ? unmarked_.from : marked - 1;
  }
  unmarked_ = {marked, beat - 1};
  return marked;
}

bool MarkEditor::IsMostlyPacedFrom(int beat) {
  // A mark set behind this beat may split the counted stretch, so counting restarts.
  if (beat < counted_.from || beat > counted_.to || beat < latest_mark_) {
    counted_ = {beat, beat};
    paced_beats_ = 0;
  }
  for (; counted_.from < beat; ++counted_.from) paced_beats_ -= IsPaced(counted_.from);
  for (; counted_.to < BeatCount && RhythmMarks[counted_.to + 1] < 0; ++counted_.to)
    paced_beats_ += IsPaced(counted_.to);
  // An empty stretch gives 0 >= 0, hence true.
  return paced_beats_ >= 0.6 * (counted_.to - counted_.from);
}

}  // namespace ecg::durations
