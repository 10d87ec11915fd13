#pragma once

#include <optional>

#include "recording/record_signal.h"

namespace ecg::atrial_waves {

/// Atrial waves that a search found in a lead.
struct WaveTrain {
  int amplitude;  ///< signal units
  int interval;   ///< samples
};

/// Looks for waves that follow each other without a pause, as the sawtooth of flutter does. Enough of them have to
/// resemble the dominant wave and come in runs. P and T waves can do that too, so a regular pulse must leave no isoline
/// between the waves, and an irregular one must have several in an interval. `work` has its QRS complexes blanked.
std::optional<WaveTrain> AnalyzeLeadAtrialWaves(int pass, int lead, const LeadSignal& work);

}  // namespace ecg::atrial_waves
