#pragma once

namespace ecg {

/// The RR interval that the rhythm of a pass is measured by: that of its regular beats, however many early beats and
/// pauses there are. RecordMeanRR is the estimate so far and the result when the pass gives no better one.
int FindTypicalInterval(int pass);

}  // namespace ecg
