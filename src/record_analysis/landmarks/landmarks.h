#pragma once

namespace ecg {

// The waves of one cycle in one lead: where they begin, peak and end, how high and how long they are. They are read off
// two polylines that start at the R peak (cycle_polyline.h):
//
//   leftwards    the R apex, the Q wave and the QRS onset        qrs_waves.h
//                the P wave, which may still move that onset     p_wave/p_wave.h
//   rightwards   the last QRS waves and the J point              qrs_end.h
//                ST segment, T and U wave; most of the measures  st_t/st_t.h
//
// Everything found is left in the landmark record (landmark_record.h). A step that can make no sense of the signal
// gives the cycle up in this lead (CycleRejected); the record then keeps what it held at that moment.
//
// The caller clears the record, sets window, baseline, CurrentQrsOnset and ExpectedLandmark, and has the left side
// delineated; then it turns the baseline towards the end of the window and has the right side delineated. The averaged
// cycles come as pass 0 and cycle 0.

/// Empties the results of the landmark record, and takes back a rejection of the cycle in this lead.
void ClearLandmarkRecord(int lead, int cycle);

/// Draws the polyline leftwards and places the landmarks from the P onset to the R apex. D1 and the baseline may be
/// moved. False = the cycle was rejected.
bool DelineateLeftSide(int pass, int lead, int cycle);

/// Draws the polyline rightwards and completes the record. False = the cycle was rejected before its ST segment was
/// reached, or because its QRS has no height at all. True doesn't rule out a rejection for the sake of ST or T.
bool DelineateRightSide(int pass, int lead, int cycle);

}  // namespace ecg
