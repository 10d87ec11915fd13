#pragma once

namespace ecg {

/// Sets CycleParameters of kRepresentativeCycle in the leads of a pass. Each parameter is taken by itself, from the two
/// cycles of the main group whose values lie nearest to those of all cycles; one that no cycle has keeps its value.
/// PassReferenceLead and CycleClass are set before.
void SetRepresentativeParameters(int pass);

}  // namespace ecg
