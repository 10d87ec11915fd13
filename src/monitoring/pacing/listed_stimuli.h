#pragma once

namespace ecg::pacing {

/// Gives a complex its atrial and its far stimulus out of the recorder's list (StimulusLists), the earliest of each,
/// and adds the leads that show an atrial one to PCandidateLeadCount. Where the list has none, nothing changes.
void TakeListedStimuli(int complex);

}  // namespace ecg::pacing
