#pragma once

namespace ecg {

/// Takes the pacing stimuli of the ECG at rest out of RecordSignal, which would pass for R peaks: in every lead of the
/// first pass a straight line replaces the samples around each stimulus.
void BlankSpikes();

}  // namespace ecg
