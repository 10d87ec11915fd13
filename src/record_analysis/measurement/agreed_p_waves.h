#pragma once

namespace ecg {

/// Decides for every cycle on which extra P wave before it, and on which P wave in its T wave, the leads agree:
/// CycleExtraPWave, CycleTWaveMark and their weights. Leads without an extra P wave are searched once more first.
void AgreeOnExtraPWaves();

}  // namespace ecg
