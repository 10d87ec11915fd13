#pragma once

namespace ecg {

/// Measures the QRS complexes of a cycle again, now that the leads can be compared: within the onset and end that they
/// have in common, and against the isoline.
void RemeasureCycle(int pass, int cycle);

/// Does so with every cycle of a pass. Cycles that turn out far too large for a lead are excluded, and spurious ones
/// deleted.
void RemeasureCycles(int pass);

}  // namespace ecg
