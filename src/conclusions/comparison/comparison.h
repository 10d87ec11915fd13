#pragma once

#include "recording/ecg_result.h"

namespace ecg {

// The comparison of the ECG under analysis with a previous one of the patient (compared_ecgs.h). It adds to the report:
//
//   interval_changes        how far the main intervals have moved
//   change_table            statements that have appeared or disappeared
//   change_adjustments      findings that have grown or shrunk; and which statements of the comparison stand together
//   comparison_statements   these statements, which a second set of rules makes
//
// It leaves DynamicsUrgency and the ratings of comparison_results.h, and may change UrgencyLevel.

bool HasPacemakerDiagnosis(const EcgResultRecord& result);

/// The statements of the ECG under analysis have been listed. The rules of the comparison stay in force afterwards.
/// When one of the ECGs is paced, only the heart rate is compared.
void ComposeDynamics();

}  // namespace ecg
