#pragma once

namespace ecg {

// Each lead shows the onset and the end of a QRS complex at another sample: where the electrical axis stands at right
// angles to the lead, the first or last forces don't show. The complex as a whole lasts from the earliest onset to the
// latest end, but one lead alone may have taken noise or the end of a P wave for it. So the outermost edge counts when
// a second lead confirms it; otherwise the second one does.

/// Sets CommonQrsOnset and CommonQrsEnd of a cycle from the QRS points of its leads. What can't be found keeps its
/// value: clear both before.
void SetCommonQrsBounds(int pass, int cycle);

/// Sets CommonQrsOnset of a cycle again, once the isolines are known: an onset that lies off the isoline is none. It
/// keeps its value when no lead gives a better one.
void RefineCommonQrsOnset(int pass, int cycle);

}  // namespace ecg
