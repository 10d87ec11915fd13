#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// What is measured in a complex once its QRS is known: T and U waves and QT here, the noise around it in
// interbeat_noise.h, ST segment and its changes from beat to beat in repolarization.h. heart_rate_update.h and
// st_tracking.h make the values of the answers from that. Leads are positions in LeadList.

/// Absolute position of the flattest point behind the T wave of the newest complex; 0 = none yet.
RECORDED(Table<Integer, 1, kMaxLeads>) LeadTEndEstimate;

/// Measures the T and U waves of a complex (elements 6..11) and chooses its QT and TEnd. `min_code` selects the leads
/// by their lead code; with 0 those marked in RemeasureLead are measured.
void MeasureComplexLeads(int complex, int min_code);

}  // namespace ecg
