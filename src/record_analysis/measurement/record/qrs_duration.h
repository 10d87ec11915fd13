#pragma once

namespace ecg {

/// Chooses the QRS duration of the record in EcgResult from those of the leads, 0 = none gives one. The rhythm and the
/// atrial waves of the leads (MeasureInterference) are known before.
void ComputeQrsDuration();

}  // namespace ecg
