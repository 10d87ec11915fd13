#pragma once

namespace ecg::ectopy {

/// A parasystolic focus in a ventricle fires at its own rate: its beats have one form but no fixed distance from the
/// beat before, and the intervals between them are multiples of one interval. Sets EcgRecordCode::kVentricularOrigin
/// when the ventricular cycles of the pass show that.
///
/// The pass has been graded up to its forms. `has_fusion_beats` tells of cycles of kShortPqCycle, as they arise when
/// such a focus meets a conducted beat.
void LookForParasystole(int pass, bool has_fusion_beats);

}  // namespace ecg::ectopy
