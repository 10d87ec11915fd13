#pragma once

#include "record_analysis/measurement/leads/measured_lead.h"

namespace ecg::measurement {

/// Decides whether the lead's complexes begin with Q or with R, takes the QRS waves of its row and of its
/// representative cycle from the cycles of that type, and derives the codes of the QRS from them.
///
/// Result: whether the lead has a QRS to speak of. One without a representative cycle may have no such cycles either.
[[nodiscard]] bool SettleQrsWaves(const MeasuredLead& lead);

}  // namespace ecg::measurement
