#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

/// Heart rate of the latest ventricular episode that had enough clean intervals; 0 = none in this pass.
RECORDED(Integer) VentricularEpisodeRate;

/// Tests the rules on ventricular rhythm, if the minute before BeatCursor holds more than 13 seconds of it. Renews
/// PolymorphicEctopyFlag then.
void TestVentricularRules(int block);

}  // namespace ecg
