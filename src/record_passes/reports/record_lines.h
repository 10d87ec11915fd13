#pragma once

#include "record_passes/trends/pass_findings.h"

namespace ecg {

/// Words what a pass has found, as far as the six lines go, in this order: rhythms, heart rates, changes of conduction,
/// ectopy, long intervals, and lead by lead ST and T.
///
/// So that the same thing isn't said every 30 seconds, each line moves its limit in monitoring_events.h a step further
/// from the normal, or uses up one of a few reports.
void AddRecordLines(const PassFindings& findings);

}  // namespace ecg
