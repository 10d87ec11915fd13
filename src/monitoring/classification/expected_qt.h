#pragma once

namespace ecg {

/// Sets RecordHeartRate to the rate of ReferenceRR, and MonitorExpectedQt to the QT that this rate, age and sex let
/// expect.
void SetExpectedQt();

}  // namespace ecg
