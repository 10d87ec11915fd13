#pragma once

#include "record_analysis/cycle_parameters.h"

namespace ecg::start_pass {

/// Whether the lead shows that stimulus (kAtrialStimulus or kVentricularStimulus) in the cycle.
inline bool HasStimulus(int cycle, int lead, int stimulus) {
  const int kind = CyclePacingKind[cycle][lead];
  return kind == stimulus || kind == kBothStimuli;
}

/// Fills the empty PTemplates, but for PTemplate2PeakSum, with the means of the stimuli of the ECG at rest. Where the
/// phases of a stimulus had to be moved to fit the others, they stay so in CyclePacingValues.
void BuildStimulusTemplates();

}  // namespace ecg::start_pass
