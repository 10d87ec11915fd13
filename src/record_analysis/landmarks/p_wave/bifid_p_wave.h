#pragma once

namespace ecg {

/// Notes in WaveKindCodes when an upright P wave has two humps more than 32 ms apart, as the two atria give it when
/// they are excited one after the other. Onset, apex and end of P are placed and its height is measured before.
void DetectBifidPWave(int lead);

}  // namespace ecg
