#pragma once

namespace ecg {

/// Takes out of the results of every lead what its atrial waves and its tremor (MeasureInterference) can explain: a
/// shift of ST, Q and negative T waves that the cycles don't share, a split QRS. The shape of T is decided again.
void CorrectForAtrialWaves();

}  // namespace ecg
