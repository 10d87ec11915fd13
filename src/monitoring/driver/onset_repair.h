#pragma once

namespace ecg::driver {

// The wave search sometimes starts a QRS on a wave before it. Where the present form shows that, the lead (position in
// LeadList) is searched again from a later sample.

/// Tells whether a lead of the candidate starts well before the other leads, and its top and bottom would fit the form
/// better when measured from the level at their common onset.
bool StartsOffItsBaseline(int lead);

/// Searches such a lead again from the common onset.
void RepairLeadOnset(int lead);

/// A recording of one lead has no common onset to go by: the position from which complex 1 is to be searched again
/// when it is too wide and its neighbours start closer to their main deflection. kNoPosition = it stays as it is.
int LaterStartOfSingleLead();

}  // namespace ecg::driver
