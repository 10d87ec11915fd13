#pragma once

namespace ecg {

// This room makes one list of validated cycles out of the R peaks of the leads. The cycles are listed and compared with
// reference cycles; then they are measured again against the baseline, and compared once more. At last the leads are
// ranked, the intervals are sorted into patterns, pauses are searched for missed beats, and the heart rates follow.

/// Cuts the record into cycles: fills the cycle tables of every pass with the R peaks and QRS points of each lead, the
/// intervals between the cycles and their rhythm, and derives the heart rates. Sets AbortFlag when the record has too
/// few usable cycles.
void BuildCycles();

}  // namespace ecg
