#pragma once

namespace ecg {

/// Revises CycleType in the light of the rhythm, right after AnalyzeRhythm. Early cycles amid ectopic ones become
/// premature, and under a complete AV block those that aren't early enough become ordinary. Where a wide QRS, a fast
/// rate or the rhythm make aberrant conduction likely, the cycles of another form are decided anew.
///
/// Leaves OrdinaryQrsMean, RepresentativeMatch and SupraventricularState for ClassifyEctopy.
void RetypeCyclesAfterRhythm();

}  // namespace ecg
