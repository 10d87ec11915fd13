#pragma once

#include "monitoring/p_waves/lead_search/searched_lead.h"

namespace ecg::atrial::lead_search {

/// Scans backwards from the end of the segment, at most to just behind the previous QRS, for peaks that stand out by
/// `margin` signal units. Sets WaveCount, and adds to SegmentWaveCount. The bounds of a wave are only the nearest
/// places where the signal has left the level of its peak.
void ListWaves(const SearchedLead& searched, int margin);

}  // namespace ecg::atrial::lead_search
