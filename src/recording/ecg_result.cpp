#include "recording/ecg_result.h"

namespace ecg {

void ClearEcgResult() {
  EcgResult = EcgResultRecord{};

  // A finding starts at 1, "nothing to note"; what describes the patient or the record as a whole at 0, "not known".
  EcgResult.RecordCodes.Fill(1);
  for (const int code :
       {EcgRecordCode::kSex, EcgRecordCode::kAxis, EcgRecordCode::kBloodPressure, EcgRecordCode::kDiagnosis1,
        EcgRecordCode::kDiagnosis2, EcgRecordCode::kRhythm, EcgRecordCode::kEpisode, EcgRecordCode::kElectricalPosition,
        EcgRecordCode::kTransitionZone, EcgRecordCode::kConstitution}) {
    EcgResult.RecordCodes[code] = 0;
  }
}

}  // namespace ecg
