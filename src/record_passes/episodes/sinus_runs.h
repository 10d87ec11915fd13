#pragma once

namespace ecg::episodes {

/// A few seconds of sinus rhythm are lost in the grade of a block. This looks through the episodes of fibrillation from
/// PassStartBeat on for steady runs of more than three slow beats with a clear sinus P wave, and marks them as sinus
/// rhythm. With TextLogOn such a run at the end of the part closes the open episode.
void CutOutSinusRuns();

}  // namespace ecg::episodes
