#pragma once

#include "monitoring/qrs_descriptor.h"
#include "monitoring/window_samples.h"

namespace ecg::atrial::lead_search {

/// A walk along the flank of a wave, away from its peak.
struct FlankWalk {
  int start;
  /// For so many samples it goes on even where the signal stands still.
  int span;
  /// 1 = towards the end of the wave, -1 = towards its onset.
  int step;
  /// Where it has to stop.
  int bound;
  /// A sample on the level that the flank should lead to. Beyond that level the walk has less patience.
  int level_position = kNoPosition;
};

/// The foot of the flank of a positive wave. While it is still above its level, the walk may pass the bound by two
/// samples. `peak` may be kNoPosition.
int FollowRisingWave(WindowLead signal, const FlankWalk& walk, int peak);

/// The foot of the flank of a negative wave.
int FollowFallingWave(WindowLead signal, const FlankWalk& walk);

}  // namespace ecg::atrial::lead_search
