#pragma once

#include "monitoring/beat_classes.h"

namespace ecg {

/// Rhythms that make a tachycardia of narrow complexes.
inline constexpr CodeSet kNarrowTachycardias{kFibrillationRhythm, kSupraventricularTachycardia, kSinusTachycardia,
                                             kAvRhythm};

struct RhythmTime {
  float minutes = 0;
  /// Where the oldest of the episodes begins, or enters the window; 0 = there is none.
  int first_beat = 0;
};

/// How long these rhythms (kWideRhythms, kNarrowTachycardias ...) lasted in the minutes before BeatCursor, by
/// RhythmEventList. The time of artefacts doesn't count.
RhythmTime EpisodeMinutesInWindow(float minutes, CodeSet rhythms);

}  // namespace ecg
