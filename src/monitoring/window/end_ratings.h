#pragma once

#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg::beat_window {

/// How far the QRS end that a lead of complex 0 has found can be trusted.
struct EndRating {
  /// How abruptly the last limb turns into the ST segment, 1..100; 0 = the lead has no say.
  int sharpness = 0;
  /// Number of other leads that bend at the same place, and the sum of their bends.
  int support_count = 0;
  int support_weight = 0;
};

/// By position of the lead in LeadList.
using EndRatings = Table<EndRating, 1, kMaxLeads>;

EndRatings RateLeadEnds();

}  // namespace ecg::beat_window
