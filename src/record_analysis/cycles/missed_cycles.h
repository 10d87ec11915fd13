#pragma once

namespace ecg {

/// Searches every pause of the pass for a complex that the search for R peaks missed, e.g. an extrasystole that is much
/// smaller than the other complexes. What the leads agree on becomes a cycle of type kOtherFormCycle.
void FillPauses(int pass);

}  // namespace ecg
