#pragma once

namespace ecg {

// Flutter waves, fibrillation waves and tremor ride on everything that is measured in a lead.

/// Sets the height of the atrial waves and the tremor of every lead in EcgResult. The rhythm is decided before; where
/// it knows of no atrial waves, the TP stretches are measured again and may raise AtrialActivityLevel.
void MeasureInterference();

}  // namespace ecg
