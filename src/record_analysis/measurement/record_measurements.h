#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// This room fills EcgResult with what can be measured; InterpretRecord calls its steps, and between them those that
// judge P waves, rhythm and ectopic beats. In the order of time:
//  - leads/: the averaged cycle of each lead is delineated and gives the lead its first row and codes
//    (averaged_cycle_delineation.h); the representative cycle and the votes of the single cycles settle them
//    (lead_results.h);
//  - record/: QT (record_qt.h) and, once the rhythm is known, everything else about the whole record (record_values.h);
//  - leads/ again: atrial waves and tremor are taken out of the rows (interference_correction.h).
// result_codes.h names the values of the codes.
//
// Below: what the steps know of the record as a whole, beside EcgResult.

/// Measured QT in seconds, 0 = no lead gives one.
RECORDED(Single) RecordQt;
/// In a record of one lead the mean noise of its cycles (CycleNoise) above 20, each cycle counting for 80 at most. The
/// higher it is, the less the P waves are trusted.
RECORDED(Integer) SingleLeadPeakLevel;
/// 1 = the results of the leads come from their representative cycles instead of the averaged ones, and those just
/// outside NormalValueTables are moved to the edge of the normal values. Nothing sets it.
RECORDED(Byte) NormCheckSwitch;

}  // namespace ecg
