#pragma once

namespace ecg {

/// Sets the electrical axis of the QRS complex in EcgResult, in whole degrees (-180..180), and its AxisClass. That
/// takes all 12 leads, or four of which the first two are leads 5 and 6; other records keep "not known".
void ComputeElectricalAxis();

}  // namespace ecg
