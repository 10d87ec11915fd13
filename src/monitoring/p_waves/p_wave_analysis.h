#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// The atrial activity before the beat under analysis (complex 2). The signal from the previous T wave to the QRS is cut
// into waves in each lead, and one of them is chosen as P (lead_waves.h). The leads then agree on PQ; the other waves
// are examined for flutter, fibrillation and blocked P waves; and the P wave is compared with the known types
// (p_reference.h). What is left behind are the beat's entries under "P wave and atrial activity" in beat_tables.h.

/// Largest wave of each lead (position in LeadList) that is not its P wave, in signal units. The driver clears it
/// before the analysis.
RECORDED(Table<SmallInt, 1, kMaxLeads>) MaxWaveAmplitude;

/// Called once for each beat that is no artefact, before it is classified.
void AnalyzeComplexPWaves();

}  // namespace ecg
