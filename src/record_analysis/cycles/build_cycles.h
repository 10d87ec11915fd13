#pragma once

namespace ecg {

/// Cuts the record into cycles: fills the cycle tables of every pass with the R peaks and QRS points of each lead, the
/// intervals between the cycles and their rhythm, and derives the heart rates. Sets AbortFlag when the record has too
/// few usable cycles.
void BuildCycles();

}  // namespace ecg
