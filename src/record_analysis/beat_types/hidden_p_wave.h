#pragma once

namespace ecg {

// An early P wave falls on the T wave before it and gives itself away by changing that T wave.

/// Whether the cycle begins so soon after the T wave before it that its P wave must lie in there. `cycle` is 2 or more.
bool FollowsTWaveClosely(int pass, int cycle);

/// Whether the T wave of the cycle is much sharper in the lead than the averaged one, or an atrial wave was seen in it.
bool HasPeakInTWave(int lead, int cycle);

/// Whether the T wave of the cycle is so much larger than the averaged one, in enough leads, that it holds a P wave.
bool TWaveHidesPWave(int pass, int cycle);

}  // namespace ecg
