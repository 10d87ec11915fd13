#pragma once

#include "start/rest_cycles.h"

namespace ecg::start_pass {

// The ECG at rest of a patient with a pacemaker. WaveOffsets and QrsWidthLimit are set before.

/// Decides which chambers are paced (StartPacedState, AtrialState, CandidateAtrialState), learns their stimuli
/// (PTemplates) and sets CurrentForm: beats that are paced in the ventricle have the changed form.
///
/// With `trust_wide_qrs`, and where the recorder's header allows it, wide complexes count as paced although only a few
/// of them show a stimulus.
void SetStartPacedState(bool trust_wide_qrs);

/// Marks all cycles anew, as paced in the ventricle or as the patient's own. Result: whether there are both.
bool MarkPacedCycles(CycleMarks& marks);

}  // namespace ecg::start_pass
