#pragma once

#include "start/start_complex.h"

namespace ecg::start_pass {

/// Moves QT, PQ and P amplitudes of MonitoringResult, and the ST levels, by up to two small steps towards fixed ranges
/// where they lie near them. The values are no longer those measured: the monitoring never asks for this.
void AdjustToBands(StLevels& st_levels);

/// Completes WaveOffsets with the ST point, and keeps the typical beat in MonitoringResult as that of the normal or of
/// the changed conduction. Sets the limits for averaging later beats too.
void StoreStartResults(const AveragedBeat& beat, const StLevels& st_levels, bool changed_conduction);

}  // namespace ecg::start_pass
