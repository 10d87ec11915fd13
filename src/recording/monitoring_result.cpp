#include "recording/monitoring_result.h"

namespace ecg {

void ResetResultRecord() {
  MonitoringResultRecord& record = MonitoringResult;
  ClearMemory(&record, sizeof record);
}

}  // namespace ecg
