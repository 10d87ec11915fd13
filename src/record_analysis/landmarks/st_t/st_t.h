#pragma once

namespace ecg {

// The last step of the delineation of a cycle in a lead: everything behind the J point. In this order it
//  - chooses the vertices of the polyline that are the one or two phases of the T wave (t_vertices.cpp),
//  - walks over them and places the landmarks from the ST point to the end of the U wave (st_t_walk.cpp),
//  - draws the baseline anew to that end and decides which phases really belong to T (t_phases.cpp),
//  - places T onset and ST point again (t_onset.cpp) and looks for a P wave that hides in ST or T
//    (hidden_atrial_wave.cpp, t_shoulder.cpp),
//  - measures the T wave and QT (t_measures.cpp),
//  - revises and measures the QRS waves, now that the baseline is final (qrs_revision.cpp, qrs_measures.cpp),
//  - measures the ST segment (st_segment.cpp).
// After that the landmark record is complete.

/// `vertex` is where DelineateQrsEnd stopped; it returns the last vertex that was looked at. When the baseline turns
/// out too steep, the cycle is rejected in this lead (CycleRejected) and nothing is measured. The averaged cycles come
/// as pass 0 and cycle 0.
void DelineateStT(int& vertex, int pass, int lead, int cycle);

}  // namespace ecg
