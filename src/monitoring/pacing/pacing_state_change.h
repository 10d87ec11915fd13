#pragma once

namespace ecg {

/// Patients with a pacemaker: follows the pacing state from beat to beat. When three beats confirm another one it marks
/// the change in RhythmMarks, switches CurrentForm and restarts ReferenceRR. Sets AtrialChangeFlag, and may make the
/// beat under analysis, which has its class by then, a normal one.
void DetectRhythmChange();

}  // namespace ecg
