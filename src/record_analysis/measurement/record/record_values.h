#pragma once

namespace ecg {

/// Fills what EcgResult says about the record as a whole: the patient, the QRS duration, the axis and the other
/// patterns of the QRS, QTc, the heart rates and the Sokolow-Lyon index; besides, T balance and interference of the
/// leads. The rows of the leads, the rhythm and the heart rate are settled before.
void ComputeRecordValues();

/// Rounds the durations of the record in EcgResult to hundredths of a second, as doctors state them, and puts the
/// expected QT into row 1 of EcgParameter::kQtc.
void RoundResultDurations();

/// Sets the RateClass in EcgResult by the patient's age. A PatientAge below 1 becomes 1.
void ClassifyHeartRate();

}  // namespace ecg
