#pragma once

namespace ecg::right_side {

/// Looks for the pacing stimuli of the cycle: a ventricular one at the QRS onset and an atrial one further before it.
/// They come from the recorder's list where it has one for the lead, else from the signal; then a first QRS wave that
/// is really the stimulus is taken out of the landmarks. The J point is placed and the PacingStimulus... values of the
/// landmark record are cleared before.
void FindCycleStimuli(int lead, int cycle);

}  // namespace ecg::right_side
