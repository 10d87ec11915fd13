#pragma once

#include "base/table.h"
#include "monitoring/complex_window.h"
#include "recording/lead_list.h"

namespace ecg::beat_window {

/// How far the QRS onset that a lead of complex 0 has found can be trusted.
struct OnsetRating {
  /// How abruptly the lead leaves its baseline there; 0 = it has no say.
  int score = 0;
  /// Number of other leads with their onset at the same place, and a share of their scores.
  int agreement = 0;
  int support = 0;
  /// Score and support; 0 for a lead that can't give the common onset.
  int total = 0;
};

/// By position of the lead in LeadList.
using OnsetRatings = Table<OnsetRating, 1, kMaxLeads>;

OnsetRatings RateLeadOnsets();

/// The onset that a lead of complex 0 has found.
inline int OwnOnset(int lead) { return NewComplex().WavePoints[lead][kOnsetPoint]; }

}  // namespace ecg::beat_window
