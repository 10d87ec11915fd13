#pragma once

namespace ecg {

/// Gives ectopic cycles of one form the same CycleType. Cycles of changed conduction join the ventricular or the
/// aberrant ones that they look like when those are more; what then looks like the prevailing kind of changed
/// conduction joins that.
void UnifyEctopicTypes();

}  // namespace ecg
