#pragma once

namespace ecg {

/// Estimates for every lead how its baseline drifts from each cycle to the next one (IsolineSlope).
void MeasureBaselineSlopes();

}  // namespace ecg
