#pragma once

namespace ecg {

/// Replaces PassMeanRR of the pass by the mean of its regular intervals: a premature beat, the pause behind it and long
/// pauses would distort the yardstick by which intervals are judged. The mean so far tells which intervals are
/// regular; with fewer than two of them it stays.
void RefinePassMeanRR(int pass);

}  // namespace ecg
