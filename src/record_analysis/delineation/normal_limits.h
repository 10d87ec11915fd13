#pragma once

namespace ecg {

/// Sets the QT that heart rate, sex and age of the patient let expect: QtWindow, ExpectedQt and ExpectedQtSeconds
/// (qt_interval.h). RecordHeartRate is above 0.
void SetNormalLimits();

}  // namespace ecg
