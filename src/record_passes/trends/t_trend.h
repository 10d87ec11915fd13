#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "record_passes/trends/pass_findings.h"

namespace ecg {

// The T value of a lead from step to step: minus the depth of its negative T wave, in tenths of a millimetre.

/// The latest beat at which the conduction changed, 0 = none yet. Only kept with TextLogOn.
RECORDED(Integer) ConductionMarkBeat;

/// Ends PassStep, at BeatCursor in `block`, for a lead (position in LeadList): keeps its lowest T value, and with
/// TextLogOn enters the value and looks whether the T wave has deepened within the last minute.
void EndTStep(int lead, int block, const ValueSum& t_depth, int heart_rate, TDrop& drop);

}  // namespace ecg
