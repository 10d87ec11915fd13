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

/// Numbers of leads that rules ask for, e.g. how many other leads must confirm an R peak.
RECORDED(SmallInt) LeadLimit1;
RECORDED(SmallInt) LeadLimit2;
RECORDED(SmallInt) LeadLimit3;
RECORDED(SmallInt) LeadLimit4;
RECORDED(SmallInt) LeadLimit5;
RECORDED(SmallInt) LeadLimit6;
/// How many leads, the largest first, may contribute R peaks that no other lead confirms.
RECORDED(SmallInt) LeadLimit7;
/// Compared with counts of leads.
RECORDED(Single) LeadCountLimit;
/// Compared with sums over the leads.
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
