/*
 * Fixes at construction which cycles may vote on a lead, so that all later counts and means rest
 * on the same selection. The row and the codes are bound to EcgResult by reference, so even a
 * const lead lets its user change the results.
 */
#include "record_analysis/measurement/leads/measured_lead.h"

#include "record_analysis/delineation/typical_cycle.h"

namespace ecg::measurement {

MeasuredLead::MeasuredLead(int lead_pass, int lead_number)
    : pass(lead_pass), number(lead_number), row(EcgResult.Parameters[number]), codes(EcgResult.LeadCodes[number]) {
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    // The comparison relies on the order of the cycle types: those numbered above kPrematureCycle
    // are left out.
    const bool usual = CycleType[pass][cycle] <= kPrematureCycle && CycleClass[pass][cycle] == WideQrsKind::kNone;
    const bool delineated = CycleQrsOnset[pass][cycle] > 0 && IsAcceptedIn(number, cycle);
    if (usual && delineated) cycles.push_back(cycle);
  }
}

int MeasuredLead::CyclesWith(int code, int value) const {
  int count = 0;
  for (const int cycle : cycles) count += CycleFormCodes[number][cycle][code] == value;
  return count;
}

float MeasuredLead::MeanOf(int parameter) const {
  if (cycles.empty()) return 0.0F;
  float sum = 0.0F;
  for (const int cycle : cycles) sum += CycleParameters[number][cycle][parameter];
  return sum / static_cast<float>(CycleCount());
}

}  // namespace ecg::measurement
