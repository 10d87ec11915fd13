#pragma once

namespace ecg {

/// Whether the cycle has a single R wave in the lead: no second one and no notch.
bool HasPlainR(int lead, int cycle);

/// The ordinary cycle whose QRS timing in the lead most other cycles share, 0 = too few agree. What is timed is
/// `landmark` against the QRS onset: Landmark::kQApex, kRApex, or kQrsOnset, by which all cycles agree. `usable_count`
/// is the number of cycles that could agree. A `relaxed` choice allows more scatter, and R waves that aren't plain.
int ChooseRepresentativeCycle(int pass, int lead, int landmark, int usable_count, bool relaxed);

}  // namespace ecg
