#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// What the analysis of a short record knows before it looks at the signal.

// ---- Lengths, beside RecordLength and WorkLength

/// WorkLength and room for the averaged cycle, which a late stage appends to the record.
RECORDED(Integer) ExtendedLength;
/// Length of the record in units of 10 seconds: scales the least numbers of cycles that a finding needs.
RECORDED(Single) RecordTenSecondUnits;

// ---- Limits that grow with the number of leads

// LeadLimit1 to LeadLimit6 are numbers of leads, each for all findings that need as much agreement. Sums over the leads
// are compared with multiples of them. They go by the leads that the record was left with; the limits of the monitoring
// (lead_limits.h) mostly by the recorder's. The monitoring reads LeadLimit4, as the ECG at rest has left it.

/// A third of the leads, at most 3; with 1 or 2 leads none. A form differs when more leads than this do.
RECORDED(SmallInt) LeadLimit1;
/// 1 with 6 leads or more, else 0. A finding in no more leads than this may be an error.
RECORDED(SmallInt) LeadLimit2;
/// As LeadLimit1, but at most 2. By more than this the leads that are alike have to outnumber those that differ.
RECORDED(SmallInt) LeadLimit3;
/// As LeadLimit1, but at least 1: so many other leads have to confirm an R peak.
RECORDED(SmallInt) LeadLimit4;
/// With 4 leads or more one more than LeadLimit4, else 1: delta waves in so many leads are pre-excitation.
RECORDED(SmallInt) LeadLimit5;
/// Half of the leads, rounded up.
RECORDED(SmallInt) LeadLimit6;
/// How many leads, the largest first, may contribute R peaks that no other lead confirms.
RECORDED(SmallInt) LeadLimit7;
/// The score from which on two cycles differ in shape (ShapeDifference).
RECORDED(Single) LeadCountLimit;
/// The unit for the weight of a cycle's P wave (wes), which grows with every lead that shows it.
RECORDED(Single) LeadSumLimit;
/// Compared with the amplitudes of flutter or fibrillation waves, summed over all leads.
RECORDED(SmallInt) AtrialWaveLimit1;
RECORDED(SmallInt) AtrialWaveLimit2;
RECORDED(SmallInt) AtrialWaveLimit3;

// ---- The patient, as far as the analysis asks

/// Nothing fills these members: they read as "not given". The patient's age in years is
/// PatientAge, the sex PacientInfo.Gender.
struct EcgPatientRecord {
  SmallInt SystolicPressure;  ///< blood pressures; 0 = not given
  SmallInt DiastolicPressure;
  SmallInt DiagnosisCode1;
  SmallInt DiagnosisCode2;
  SmallInt Constitution;  ///< 0..2
  SmallInt MedicationCode;
};
RECORDED(EcgPatientRecord) EcgPatientData;
/// Two further diagnosis codes; nothing fills them either.
RECORDED(SmallInt) ExtraDiagnosisCode1;
RECORDED(SmallInt) ExtraDiagnosisCode2;
/// 1 when a diagnosis code asks for other criteria for ST segment and T wave.
RECORDED(Byte) StTConditionFlag;

/// Prepares the analysis of the record in RecordSignal: its lengths, the limits for its number of leads and empty
/// tables of cycles. LeadCount, RecordLeadCount and RecordLength are set before.
void SetupRecordAnalysis();

}  // namespace ecg
