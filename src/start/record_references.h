#pragma once

#include "start/rest_cycles.h"

namespace ecg::start_pass {

/// Takes the intervals of the typical beat from the record: ReferenceRR, the PQ in MonitoringResult, and WaveOffsets
/// but for the ST point. RecordHeartRate is above 0.
void SetRecordReferences();

/// Decides whether the P waves are upright or inverted, makes that the current P type and gives it its PQ and
/// duration. Its leads are filled together with those of the QRS form.
void SetStartPWave();

/// Marks the cycles with the record's usual QRS for the main form. Pacing or a changed conduction may mark them anew.
CycleMarks MarkUsualCycles();

}  // namespace ecg::start_pass
