#pragma once

#include "record_analysis/qrs/qrs_search_steps.h"

namespace ecg {

/// Corrects the QRS points that a new search of a cycle has found in a lead. With few leads the common bounds of the
/// complex are weak, so that the search may take waves and slopes around the complex into it. The points from before
/// the search, which the cycle tables still hold, the cycle before and the lead's reference width tell what doesn't
/// belong to it.
void CorrectQrsPoints(int pass, int lead, int cycle, QrsPoints& points);

}  // namespace ecg
