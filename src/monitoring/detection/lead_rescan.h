#pragma once

#include "monitoring/detection/steep_falls.h"

namespace ecg::detection {

/// Searches a lead once more where a complex is expected that the forward detection didn't deliver: from behind `begin`
/// to a little behind `limit`, but not up to the lead's next slot. What it finds is put among the slots, in the order
/// of the onsets. Returns the slot of the latest find, which may have been there before; 0 = none.
int RescanLead(int lead, int begin, int limit, RelaxedFallTest::Thresholds thresholds);

}  // namespace ecg::detection
