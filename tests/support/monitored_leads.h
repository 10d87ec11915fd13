#pragma once

#include "base/recorded.h"
#include "recording/lead_limits.h"
#include "recording/lead_list.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg {

/// Starts from nothing but the constants of a 250-Hz recorder and the limits for so many leads.
inline void StartLeadsAt250Hz(int lead_count) {
  ResetRecordedData();
  Recorder250Hz = 1;
  SetupAnalysisConstants();
  LeadCount = lead_count;
  SetLeadLimits(lead_count, 0);
}

}  // namespace ecg
