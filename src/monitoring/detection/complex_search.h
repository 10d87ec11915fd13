#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// What the search for the next complex carries over from one complex to the next. What the leads have found waits in
// LeadWaveSlots.

/// Position in the signal window up to which the leads are searched: a heartbeat needs its T wave behind it.
RECORDED(Integer) PortionSearchLimit;
/// The lead that gave the latest complex its onset; 0 = none yet.
RECORDED(Byte) LastReferenceLead;

/// Where a lead shows a train of regular swings instead of single complexes, its slots are built from the swings. 1 =
/// the present choice works with such slots; 1 = such a train was found before; and the number of leads that show one
/// now.
RECORDED(SmallInt) SwingSlotMode;
RECORDED(SmallInt) SwingTrainSeen;
RECORDED(SmallInt) SwingLeadCount;

}  // namespace ecg
