#pragma once

namespace ecg {

/// Finds for every lead of the pass the isoline before a QRS complex: the longest stretch before CommonQrsOnset that
/// runs parallel to the baseline drift since the cycle before (IsolineSlope). Sets IsolinePoint and IsolineLength of
/// the cycle.
///
/// While the cycles are being built it looks at RecordSignal; later, `on_delineation_signal`, at DelineationSignal
/// from the end of the T wave on.
void FindIsoline(bool on_delineation_signal, int pass, int cycle);

/// Whether the lead has an isoline in the cycle that tells the level of the baseline beyond IsolinePoint too: one of
/// some length, whose drift is known.
bool HasIsoline(int lead, int cycle);

}  // namespace ecg
