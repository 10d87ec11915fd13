#pragma once

#include "monitoring/complex_window.h"

namespace ecg {

/// Sets RecordHeartRate to the rate of ReferenceRR, and MonitorExpectedQt to the QT that this rate, age and sex let
/// expect.
void SetExpectedQt();

/// How long a complex may take to return to the baseline: the longer one of TrackedQt and MonitorExpectedQt. Where
/// beats of two conductions come, those may be of the other kind: then at least the QT of the main form that it
/// matches.
int QtAllowedFor(const QrsComplex& complex);

}  // namespace ecg
