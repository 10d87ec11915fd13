#pragma once

#include "recording/record_signal.h"

namespace ecg::atrial_waves {

inline bool IsBlanked(int value) { return value <= kMissingSample; }

/// Copies a lead of RecordSignal into `work` and blanks its QRS complexes. Slow parts at the edges of a complex stay,
/// since they may be an atrial wave that runs into it. A missing onset, and a missing trough before the R peak of a
/// complex that ends with a second peak, are filled in in QrsPointTable.
void BlankQrsComplexes(int pass, int lead, LeadSignal& work);

/// The lead whose QRS points stand for the cycle in `lead`: itself, or else the largest that has an R peak; 0 = none.
int LeadWithRPeak(int pass, int cycle, int lead);

}  // namespace ecg::atrial_waves
