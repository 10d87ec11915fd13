/*
 * Wipes the beat results as one block of bytes and, by default, two resting heart rates too.
 */
#include "recording/monitoring_result.h"

namespace ecg {

void ResetResultRecord(bool keep_heart_rates) {
  BeatResults& beats = MonitoringResult;
  ClearMemory(&beats, sizeof beats);
  if (keep_heart_rates) return;
  MonitoringResult.StartHeartRate = 0;
  MonitoringResult.StartHeartRateChanged = 0;
}

}  // namespace ecg
