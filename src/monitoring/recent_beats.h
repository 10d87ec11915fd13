#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// What the analysis keeps of the beats that it analysed last, in rings: a new beat takes the slot after RecentBeatSlot
// or RepolRingSlot, behind the last slot the first one again. Leads are positions in LeadList.

// Values of RecentBeatValues that are no difference.
inline constexpr int kNotComparable = -1;
inline constexpr int kComparedWithArtefact = -2;

/// The last ten beats, and how far each lead differed from the complexes before.
RECORDED(StartsAt<SmallInt, 10>) RecentBeatSlot;
RECORDED(Table<Integer, 1, 10>) RecentBeatRing;
RECORDED(Table<StartsAt<Integer, kNotComparable>, 1, 10, 1, kMaxLeads>) RecentBeatValues;

inline constexpr int kMaxRepolarizationLength = 150;

/// Signal behind the QRS, against the baseline, of the last six beats that were measured: [lead][slot]. Beat 0 = empty.
RECORDED(StartsAt<SmallInt, 5>) RepolRingSlot;
RECORDED(Table<Integer, 1, kMaxLeads, 0, 5>) RepolRingBeats;
RECORDED(Table<SmallInt, 1, kMaxLeads, 0, 5, 1, kMaxRepolarizationLength>) RepolRingCurves;
/// The ST value that the lead got last, as in BeatStDeviation.
RECORDED(Table<SmallInt, 1, kMaxLeads>) LastStValue;

}  // namespace ecg
