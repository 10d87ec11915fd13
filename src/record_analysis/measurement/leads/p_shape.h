#pragma once

namespace ecg {

/// Sets the height of the lead's P wave in EcgResult to that of its larger phase, and the codes for its shape and its
/// sharpness. Both phases in the lead's row, MeanAp1 and MeanAp2 are settled before.
void ClassifyPShape(int lead);

}  // namespace ecg
