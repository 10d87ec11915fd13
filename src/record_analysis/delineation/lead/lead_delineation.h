#pragma once

namespace ecg {

/// Places the landmarks of a cycle in a lead, guided by CurrentQrsOnset and ExpectedLandmark, and stores them with
/// their measures in the tables of the cycles. A step that sets CycleRejected is the last; what was found until then is
/// stored all the same. For `first_look` and `tolerance` see lead_window.h.
void DelineateLead(int pass, int lead, int cycle, bool first_look, int tolerance);

/// Clears what DelineateLead has stored, of all leads and cycles. CycleLandmarkTable stays, and so do the tables that
/// only count where another one says so.
void ClearLeadResults();

/// An entry of LandmarkLevel in the unit of its EcgParameter.
float MeasuredParameter(int parameter);

}  // namespace ecg
