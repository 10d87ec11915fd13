#pragma once

namespace ecg {

/// Judges the rhythm of a pass by the intervals between its cycles. Leaves the RR interval that the rest is measured by
/// in RecordMeanRR, says for each cycle in RRPatternCode whether it comes early or late, and sets IrregularRRFlag, the
/// longest and the shortest interval (LowestHeartRate, HighestHeartRate) and PassMeanRR.
void ClassifyPassRhythm(int pass);

}  // namespace ecg
