#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <vector>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/record_setup.h"
#include "support/synthetic_ecg.h"

namespace ecg {

/// Starts a ten-second record of leads 1..lead_count without any signal.
inline void StartFlatRecord(int lead_count) {
  ResetRecordedData();
  UseAsRecord({.leads = {kAllLeads.begin(), kAllLeads.begin() + lead_count}});
  SetupRecordAnalysis();
}

/// Adds a triangular wave to a lead.
inline void AddWave(LeadSignal& signal, int peak, int height, int half_width) {
  for (int i = peak - half_width + 1; i < peak + half_width; ++i) {
    signal[i] += height * (half_width - std::abs(i - peak)) / half_width;
  }
}

/// Adds a narrow QRS complex: R of the given height and a smaller S.
inline void AddQrs(LeadSignal& signal, int r_peak, int height) {
  AddWave(signal, r_peak, height, 6);
  AddWave(signal, r_peak + 8, -height / 3, 5);
}

struct Corner {
  int sample;
  int value;
};

/// Draws straight lines between the corners.
void DrawLines(auto& signal, const std::vector<Corner>& corners) {
  for (std::size_t k = 1; k < corners.size(); ++k) {
    const auto [from, start] = corners[k - 1];
    const auto [to, end] = corners[k];
    for (int i = from; i <= to; ++i) signal[i] = start + (end - start) * (i - from) / std::max(to - from, 1);
  }
}

}  // namespace ecg
