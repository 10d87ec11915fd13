#pragma once

namespace ecg {

/// Places the end of the QRS complex (Landmark::kJPoint) and settles its last waves, on the polyline that is drawn
/// rightwards. For a patient with a pacemaker it also looks for the stimuli of the cycle. The landmarks up to the R
/// apex are placed before.
///
/// `vertex` returns where the walk along the polyline stopped; DelineateStT goes on from there. When the polyline ends
/// before the complex does, the cycle is rejected in this lead (CycleRejected).
void DelineateQrsEnd(int& vertex, int lead, int cycle);

}  // namespace ecg
