#pragma once

#include <optional>

#include "record_analysis/atrial_waves/wave_train.h"

namespace ecg::atrial_waves {

/// Looks for single sharp waves that all point up (`polarity` 1) or down (-1), with an isoline between them, as a slow
/// flutter or an atrial tachycardia has them: many, alike, 50 to 120 samples apart, and several in an interval. `work`
/// has its QRS complexes blanked.
std::optional<WaveTrain> AnalyzeLeadPolarWaves(int pass, int lead, const LeadSignal& work, int polarity);

}  // namespace ecg::atrial_waves
