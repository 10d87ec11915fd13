#pragma once

#include "monitoring/forms/form_table.h"

namespace ecg::driver {

// How small a complex is in a lead: 1 = far smaller than the form, 0.5 = that is less clear, 0 = it isn't. Size never
// speaks against a QRS of 0.7 mV or more, however tall the form is.
//
// Each complex is asked at another stage. The candidate and the beat under analysis also count as small where a T wave
// may lie, and in noise; the beat again by what the newest complex says of the lead. Complex 1 is compared with the
// present form alone.

/// Complex 0.
float SmallnessOfCandidate(const FormRecord& form, int lead);
/// Complex 1.
float SmallnessOfLatest(int lead);
/// Complex 2.
float SmallnessOfCurrentBeat(const FormRecord& form, int lead);

}  // namespace ecg::driver
