#pragma once

namespace ecg {

/// Finds the ventricular-looking cycles that a P wave precedes, in the open or hidden in the T wave before, and makes
/// them kAberrantCycle. AberrancyState is 2 afterwards when there were any, else 0.
///
/// Unless `search_only` is set, the aberrant cycles that look like a ventricular one then go back to kOtherFormCycle;
/// RevertState tells whether that happened.
void FindAberrantCycles(bool search_only);

}  // namespace ecg
