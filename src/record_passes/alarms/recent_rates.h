#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// The mean heart rates, per minute, of the last minutes of a pass; 0 = not known.
RECORDED(SmallInt) MeanRate2Min;
RECORDED(SmallInt) MeanRate10Min;
RECORDED(SmallInt) MeanRate15Min;
RECORDED(SmallInt) MeanRate30Min;
RECORDED(SmallInt) MeanRate60Min;

void ClearRecentRates();

/// Measures them up to BeatCursor, the last beat of PassEndBlock. A span that the recording hasn't reached yet, or of
/// which half is ventricular rhythm, has no rate, and neither have the longer ones.
void MeasureRecentRates();

}  // namespace ecg
