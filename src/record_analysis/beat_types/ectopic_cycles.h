#pragma once

namespace ecg {

/// Sorts the cycles of another form (kOtherFormCycle). Those that come early or as an escape beat keep their type; the
/// others were conducted differently (kRightBundleBranchCycle to kUnclearFormCycle) or are ordinary after all. A record
/// keeps only one kind of changed conduction. EctopyState is 2 afterwards when ventricular cycles are left, else 0.
///
/// Needs RepresentativeMatch, the PQ and P-P intervals and the grades of the migration.
void ClassifyEctopicCycles();

}  // namespace ecg
