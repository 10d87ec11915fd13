#pragma once

namespace ecg {

// What a doctor asks about the extrasystoles of each origin: in which pattern they come, whether from one place or from
// several, in one form or in several, how early, and whether some are escape beats instead. The answers are record
// codes of EcgResult, which are only ever set here, never taken back. Escape beats go to CheckConductionBlock.
//
// Each function leaves the ExtrasystolePattern of the last pass in the state of its origin (beat_types.h).

/// kOtherFormCycle and kShortPqCycle; EctopyState.
void GradeVentricularExtrasystoles();
/// kAberrantCycle; AberrancyState.
void GradeAberrantExtrasystoles();
/// kPrematureCycle; SupraventricularState.
void GradeSupraventricularExtrasystoles();

}  // namespace ecg
