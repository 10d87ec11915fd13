#pragma once

#include "record_analysis/measurement/leads/measured_lead.h"

namespace ecg::measurement {

/// Decides the lead's codes for atrial waves, delta wave, syndrome and split QRS by how many of its cycles have them.
/// Where the cycles leave it open, the code of the averaged cycle stays.
void DecideCodesByMajority(const MeasuredLead& lead);

}  // namespace ecg::measurement
