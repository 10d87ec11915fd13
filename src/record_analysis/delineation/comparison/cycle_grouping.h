#pragma once

namespace ecg {

/// Looks in every pass for a group of cycles whose QRS is clearly wider than that of the others and has the form of a
/// bundle branch block or of pre-excitation. Sets WideQrsGroupKind and CycleClass. The cycles are delineated and
/// ReferenceFormMatch is marked before.
///
/// Where the widths differ that much, earlier verdicts are revised: narrow cycles gain ReferenceFormMatch, cycles of
/// another form become ordinary, and a lead that is left without a cycle of the main group gets rejected ones back. To
/// have those delineated it sets DelineationSweep from 2 back to 1.
void GroupSimilarCycles();

}  // namespace ecg
