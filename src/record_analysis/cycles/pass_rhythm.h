#pragma once

namespace ecg {

/// The longest and the shortest interval of the record, in samples.
struct IntervalExtremes {
  int longest = 0;
  int shortest = 1'000;  ///< 4 seconds are no part of a rhythm
};

/// Judges the rhythm of a pass by the intervals between its cycles. Leaves the RR interval that the rest is measured by
/// in RecordMeanRR, says for each cycle in RRPatternCode whether it comes early or late, and sets IrregularRRFlag and
/// PassMeanRR. Longer and shorter intervals than those of earlier passes become the extremes.
void ClassifyPassRhythm(int pass, IntervalExtremes& extremes);

}  // namespace ecg
