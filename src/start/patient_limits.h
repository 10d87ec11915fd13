#pragma once

namespace ecg::start_pass {

/// Sets what follows from the description of the patient alone: the chambers that a pacemaker stimulates, and the
/// widest QRS and the highest heart rate that are normal at the patient's age.
void SetPatientLimits();

}  // namespace ecg::start_pass
