#pragma once

namespace ecg {

/// Sets the codes of EcgResult that compare the QRS complexes of all 12 leads: transition zone, LowVoltage and
/// HeartPosition. Does nothing in a record with fewer leads.
void ClassifyQrsPatterns();

}  // namespace ecg
