#pragma once

#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg::beat_window {

/// How far the QRS end that a lead of complex 0 has found can be trusted.
struct EndRating {
  /// How abruptly the last limb turns into the ST segment, 1..100; 0 = the lead has no say.
  int sharpness = 0;
  /// It is neither lost in noise nor the end of a limb that trails off: other leads can confirm it.
  bool is_distinct = false;
};

/// By position of the lead in LeadList.
using EndRatings = Table<EndRating, 1, kMaxLeads>;

EndRatings RateLeadEnds();

/// Number of other leads that bend at the QRS end of a lead, and the sum of their bends.
struct EndSupport {
  int count = 0;
  int weight = 0;
};

/// It takes a search in every other lead, and most complexes need it for one end at most: so it is no part of a rating.
EndSupport SupportOfEnd(int lead, const EndRating& rating);

}  // namespace ecg::beat_window
