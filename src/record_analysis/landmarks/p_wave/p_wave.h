#pragma once

namespace ecg {

// The P wave of a cycle in a lead. The search
//  - walks leftwards from the QRS onset over the PQ segment to the end and the apex of P (apex_walk.cpp),
//  - goes on to the onset and over what may be an earlier phase (onset_walk.cpp),
//  - decides which of the humps that it passed belong to the P wave (p_shape.cpp),
//  - draws the baseline from the P onset to the QRS onset and measures the landmarks against it (p_completion.cpp),
//  - asks once whether a wave was put on the wrong side of the QRS onset (p_qrs_boundary.cpp),
//  - finds the kind and the height of P (p_kind.cpp, bifid_p_wave.h), its duration and PQ (p_duration.cpp),
//  - discards what noise or the T wave before can explain, and looks at the other waves before the QRS
//    (p_corrections.cpp, p_candidates.h).
// A step that changes its mind about the landmarks sends the search back to an earlier one; p_delineation.h lists them.

/// Places the landmarks from kPOnset to kPEnd and measures the P wave; without one kPApex is 0. It may move the QRS
/// onset and rename the first QRS waves, may move D1 to the P onset, and may reject the cycle in this lead. A wave that
/// turns out to belong to the cycle before is entered in that cycle's CycleLandmark19Level.
///
/// `vertex` is where DelineateQrsWaves stopped; it returns the last vertex that was looked at. The averaged cycles come
/// as pass 0 and cycle 0.
void DelineatePWaveAndQrsOnset(int pass, int lead, int cycle, int& vertex);

}  // namespace ecg
