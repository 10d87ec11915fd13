#pragma once

#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "recording/ecg_result.h"

namespace ecg::measurement {

/// A lead whose results are being decided: its entries of EcgResult, and the cycles that have a say in them.
struct MeasuredLead {
  MeasuredLead(int lead_pass, int lead_number);

  int CycleCount() const { return static_cast<int>(cycles.size()); }
  /// How many of the cycles have this value of an EcgLeadCode.
  int CyclesWith(int code, int value) const;
  /// Mean of an EcgParameter over the cycles, 0 = there are none.
  float MeanOf(int parameter) const;
  bool HasRepresentativeCycle() const { return CycleRejected[number][kRepresentativeCycle] != kCycleRejected; }

  const int pass;
  const int number;
  /// By EcgParameter and by EcgLeadCode.
  decltype(EcgResultRecord::Parameters)::Element& row;
  decltype(EcgResultRecord::LeadCodes)::Element& codes;
  /// The usable cycles in the order of time: conducted from the atria in the usual way, and delineated in this lead.
  std::vector<int> cycles;
};

}  // namespace ecg::measurement
