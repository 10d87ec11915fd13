#pragma once

#include "base/table.h"
#include "record_passes/st_episodes/st_episodes.h"

namespace ecg {

/// The farthest ST level to one side among some steps of a block, and its step; both 0 = none lay on that side.
struct StExtreme {
  int level = 0;
  int step = 0;
};

/// A right bundle branch block has ST levels of its own, which are followed apart from those of normal conduction.
/// With any other change of the conduction ST says nothing. Values of ConductionTrend.
inline constexpr int kLastStConduction = 1;
inline constexpr int kStSlopeClasses = 3;

/// [conduction][slope class]
using LeadStExtremes = Table<StExtreme, 0, kLastStConduction, 1, kStSlopeClasses>;
using StBlockExtremes = PerStShift<LeadStExtremes>;

/// Takes the episodes of all leads through a block whose steps are closed up to PassStep.
///
/// A shift that is almost large enough makes an episode suspected; a large one opens it; it closes when for a while no
/// step has kept it going. All shifts count both against the limits of the lead and against the minutes before them.
void DescribeStEpisodes(int block, const StBlockExtremes& extremes);

}  // namespace ecg
