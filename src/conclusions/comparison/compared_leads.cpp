#include "conclusions/comparison/comparison_steps.h"
#include "recording/lead_list.h"

namespace ecg::conclusion {
namespace {

/// The findings that have a place in the heart.
constexpr Numbers LocalisedStatements{14, 98, 11, 100, 57, 19, 27, 13, 53, 67, 65, 3, 1, 18, 103};

}  // namespace

ComparedLeads CompareLeadSets() {
  ComparedLeads leads;
  for (int position = 1; position <= RecordLeadCount; ++position) {
    const int lead = LeadList[position];
    leads.LeadsPresent[lead == kLeadAvf && LeadSetCode == kLeadSetWithAvfApart ? kLeadSlots : lead] = true;
  }

  leads.SameLeadSet = RecordLeadCount == PreviousLeadCount;
  for (int slot = 1; slot <= kLeadSlots; ++slot) {
    if (leads.LeadsPresent[slot] != PreviousEcgHas(slot)) leads.SameLeadSet = false;
  }

  const auto both_have = [&](int lead) { return leads.LeadsPresent[lead] && PreviousEcgHas(lead); };
  for (const int region : kAllRegions) {
    leads.GroupComparable[region] = leads.SameLeadSet || AnyLeadOfRegion(region, both_have);
  }
  return leads;
}

void MarkCurrentRegions(const ComparedLeads& leads) {
  for (const int region : kAllRegions) {
    const auto found_there = [=](int statement) { return Found(statement) && FoundIn(statement, region); };
    CurrentRegions[region] = leads.GroupComparable[region] && std::ranges::any_of(LocalisedStatements, found_there);
  }
}

}  // namespace ecg::conclusion
