#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// This room measures a QRS complex whose place is known. The search here finds its points in one lead
// (qrs_search_steps.h). The leads together give the bounds of the complex (common_qrs_bounds.h), and before these each
// lead has its isoline (isoline.h). Knowing both, the leads are searched again (qrs_reexamination.h). The results are
// QrsPointTable, the common bounds and the isolines of the cycle.

/// The points of the QRS complex that FindQrsPoints found last, numbered as in QrsPointTable; 0 = none. Without a
/// complex all are 0.
RECORDED(Table<Integer, 1, 9>) QrsSearchPoints;
/// Signal level at the isoline point of that search; 0 when the lead has no isoline in the cycle.
RECORDED(Single) IsolineLevel;
/// Height of the steep fall whose top that search took for the R peak; 0 = none.
RECORDED(Integer) QrsFallAmplitude;

/// Finds the QRS complex of one lead between two samples of LeadWorkSignal, into which the caller has copied the lead.
/// `common_onset` is where the leads together see the onset of the complex, 0 = not known. The lead and the cycle tell
/// which isoline holds; cycle 0 is the averaged cycle.
void FindQrsPoints(int from, int to, int common_onset, int lead, int cycle);

}  // namespace ecg
