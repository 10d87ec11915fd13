#include "monitoring/p_waves/lead_search/lead_search.h"
#include "monitoring/p_waves/lead_search/wave_scan.h"

namespace ecg::atrial::lead_search {

void CollectWaves(const SearchedLead& searched) {
  // Peaks of a single unit are noise, unless the segment has nothing better.
  ListWaves(searched, 2);
  if (searched.segment_wave_count == 0) ListWaves(searched, 1);
}

}  // namespace ecg::atrial::lead_search
