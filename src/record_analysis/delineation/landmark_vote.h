#pragma once

namespace ecg {

/// The lead whose position of a Landmark in the cycle most other leads confirm, 0 = too few agree. The only lead of a
/// record is always chosen, even without the landmark.
int ChooseLandmarkLead(int pass, int cycle, int landmark);

/// Sets CurrentQrsOnset and ExpectedLandmark by the landmarks that the leads have just stored. A lead whose Q or R lies
/// well before that onset has taken something else for the QRS and is rejected.
void VoteOnLandmarks(int pass, int cycle);

/// Makes the last vote the cycle's CycleQrsOnset and CyclePoint.
void StoreVotedLandmarks(int pass, int cycle);

}  // namespace ecg
