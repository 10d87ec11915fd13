#pragma once

namespace ecg {

/// Makes the first list of a pass's cycles: finds their R peaks, measures the intervals between them, and excludes
/// cycles that the record's edges cut and those that too many leads object to. Sets AbortFlag when the pass has too few
/// cycles or too small ones.
void ListCycles(int pass);

/// Sets AbortFlag and reports that the record has too few usable cycles.
void AbortForLackOfCycles();

}  // namespace ecg
