#pragma once

#include "monitoring/beat_classes.h"

namespace ecg::driver {

// What kind of beat the one under analysis (complex 2) is. The stages are declared in stages.h; each has a file:
//
//   final_measurement      measures it for the last time and settles its onset
//   p_waves_and_pacing     its P wave, its ST point, and the class of a paced beat
//   conduction_runs        the classifier, and changes of the conduction before and after it
//   artefact_retest        withdraws an artefact that is a false detection
//   class_refinement       corrects the class by the conduction and by the intervals
//   beat_learning          the references follow the beat; ST and QT are measured
//   p_wave_corrections     corrects supraventricular classes by the P waves
//   noise_and_pause        noise makes an artefact, a quiet long interval a pause
//   hidden_complex         restores a dropped complex in the middle of a long interval
//
// They leave the beat's class, and its measurements in the per-beat tables. Here is what they share, and the steps that
// stand on their own.

/// Adds to the noise of a lead how far its baseline drifts between the beat's onset and the end of its T wave.
void AddBaselineDrift(int lead);

/// Moves the onset of the beat to the earliest one of its good leads, when all of them begin later. Tells whether it
/// has moved.
bool MoveOnsetToGoodLeads();

/// Makes the beat under analysis a single one of the other conduction; its mark tells which that is.
void MarkAsConductionBeat();

/// Doubts a beat that is early only by its onset, while its main peaks keep the rhythm.
void DoubtEarlyOnset();

/// Sets ActivityTotal (pass_state.h).
void SumActivityBeforeBeat();

}  // namespace ecg::driver
