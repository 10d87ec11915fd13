#pragma once

#include "record_analysis/measurement/leads/measured_lead.h"

namespace ecg::measurement {

/// Decides the lead's codes for the ST segment and the T wave. Its QRS waves are settled before.
void DecideStAndTCodes(const MeasuredLead& lead);

/// The WaveShape of an upright T wave: kFlat when it is small and too low for the lead's R wave. `lateral_ratio` is how
/// many times higher R may be in the leads that face the left ventricle.
int ShapeOfUprightT(const MeasuredLead& lead, int lateral_ratio);

}  // namespace ecg::measurement
