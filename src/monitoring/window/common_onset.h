#pragma once

namespace ecg::beat_window {

/// Sets the Onset of complex 0 from the onsets of its leads, and with a pacemaker its ventricular stimulus. Where no
/// lead can be trusted, Onset stays as it is.
///
/// The best rated lead (onset_ratings.h) that begins before any main peak gives the onset. A pacing stimulus may settle
/// it (onset_stimulus.h). Otherwise it goes to the onset of another lead that lies better on the baseline or is
/// earlier, and last back over samples that are still steep.
void DetermineComplexOnset();

}  // namespace ecg::beat_window
