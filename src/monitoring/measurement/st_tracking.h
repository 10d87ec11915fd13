#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

/// Which ST changes become a phrase: 0 = none, 1 = small ones too, 2 = large ones only.
RECORDED(SmallInt) StLevelMode;

/// ST level of each lead (position in LeadList) at the previous step, in mm.
RECORDED(Table<Single, 1, kMaxLeads>) PrevSt;

/// Called every 5 seconds: lets StLevel follow the ST values of the latest beats, adds the step to StTrend, and tells
/// in a phrase when the level of a lead has risen or fallen for two steps.
void TrackStLevels();

}  // namespace ecg
