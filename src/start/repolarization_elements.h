#pragma once

#include "start/start_complex.h"

namespace ecg::start_pass {

/// Completes form CurrentForm with what only the averaged beat shows clearly: the level of the J point, the slope of
/// the ST segment and the U wave. The beat has the recorder's rate, and the form its T phases.
void SeedRepolarizationElements(const AveragedBeat& beat);

}  // namespace ecg::start_pass
