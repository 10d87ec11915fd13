#pragma once

namespace ecg {

// Window and baseline (cycle_polyline.h) for the two polylines of a cycle in a lead. Nothing can be measured against a
// steep baseline: both steps then set CycleRejected. `tolerance` multiplies the angle that they put up with.

/// Before the leftward polyline: the window reaches from the T wave before to the cycle's own end of T, the baseline
/// from the start of the window to the QRS onset. `first_look` = the leads have not yet voted on CurrentQrsOnset, so
/// that the lead's own onset may be the better one.
void SetLeftWindow(int pass, int lead, int cycle, bool first_look, int tolerance);

/// Before the rightward polyline: the baseline leads from the QRS onset to the end of the window, both as the search
/// for the P wave has left them.
void SetRightBaseline(int lead, int cycle, int tolerance);

}  // namespace ecg
