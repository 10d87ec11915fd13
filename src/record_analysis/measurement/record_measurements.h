#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// What the steps of InterpretRecord know of the record as a whole, beside EcgResult.

/// Measured QT in seconds, 0 = no lead gives one.
RECORDED(Single) RecordQt;
/// In a record of one lead the mean noise of its cycles (CycleNoise) above 20, each cycle counting for 80 at most. The
/// higher it is, the less the P waves are trusted.
RECORDED(Integer) SingleLeadPeakLevel;
/// 1 = the results of the leads come from their representative cycles instead of the averaged ones, and those just
/// outside NormalValueTables are moved to the edge of the normal values. Nothing sets it.
RECORDED(Byte) NormCheckSwitch;

}  // namespace ecg
