#pragma once

namespace ecg {

/// Writes the trends of the blocks of the pass to the working directory: TrendTable to "tre.tmp", StSlopeClassTrend to
/// "tre_ug_st.tmp", RepolMeanTrend to "tre_s_st.tmp" and StMinuteTrend to "tre_sr_st.tmp".
///
/// Record b - 1 of a file holds the six steps of block b as 16-bit numbers, for twelve leads. A pass from the first
/// block makes the files anew; blocks that a file lacks before the pass are entered as kNoTrend. Raises an Error when a
/// file can't be written.
void WriteTrendFiles();

}  // namespace ecg
