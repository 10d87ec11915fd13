#pragma once

#include "record_passes/trends/pass_findings.h"

namespace ecg {

// The walk over the stored beats of a pass, block by block. At each beat it
//
//   follows the marks of rhythm and conduction (rhythm_events) and counts the ectopy,
//   adds PQ, QT, ST and T to the sums of the 5-second step (step_sums),
//   looks for a better ECG at rest (rest_renewal),
//   ends the step when its time is over (trend_step, with st_trend and t_trend),
//   and adds the interval to the five-minute period (rr_periods).
//
// It leaves monitoring/step_trends.h and the extremes in MonitoringResult. A beat without an interval becomes an
// artefact, and the PauseKind of early and wide beats their QRS form.

/// What PauseKind holds for form -1.
inline constexpr int kChangedFormKind = 14;

/// Returns what the walk hands on from pass to pass to its state at the first beat of the recording.
void StartWalkOfRecording();

/// Walks the blocks PassStartBlock to PassEndBlock, from the step, rhythm and conduction in force (pass_position.h).
PassFindings WalkBeats();

}  // namespace ecg
