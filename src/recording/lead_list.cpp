/*
 * Keeps the list of leads under analysis in global tables. ListRecordedLeads fills it for the
 * recorder, ExcludeBadLeads then closes the gaps of unusable leads, and RowOfLead finds the new
 * positions through LeadIndexMap. ExcludeBadLeads doesn't refill LeadList, so the full list has to
 * be put back before a second call.
 */
#include "recording/lead_list.h"

#include <algorithm>
#include <initializer_list>

#include "recording/patient_info.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

void SetLeadList(std::initializer_list<int> leads) {
  LeadList.Fill(0);
  std::copy(leads.begin(), leads.end(), LeadList.begin());
}

template <class Entries>
void RemoveEntry(Entries& entries, int position) {
  // Positions count from 1, so the copy starts just behind the removed entry. The last entry then
  // stands there twice.
  std::copy(entries.begin() + position, entries.end(), entries.begin() + position - 1);
}

}  // namespace

int StoredLeadsOf(int lead_count) { return lead_count == 2 ? 3 : lead_count < 6 ? lead_count : lead_count - 4; }

void ListRecordedLeads(int lead_count) {
  RecordedLeadCount = lead_count;
  LeadCount = lead_count;
  StoredLeadCount = StoredLeadsOf(lead_count);

  const int single_lead = HolHeader.SingleLead;
  switch (lead_count) {
    case 1:
      SetLeadList({single_lead >= 1 && single_lead <= kMaxLeads ? single_lead : kLeadV5});
      break;
    case 2:
    case 3:
      SetLeadList({RecorderClassFlag == 1 ? kLeadI : kLeadV2, kLeadV5, kLeadAvf});
      break;
    case 4:
      SetLeadList({kLeadI, kLeadV2, kLeadV5, kLeadAvf});
      break;
    case 5:
    case 6:
    case 12:
      SetLeadList({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12});
      break;
    default:
      break;
  }
}

void ExcludeBadLeads() {
  LeadCount = RecordedLeadCount;
  LeadListCopy = LeadList;
  for (int position = 1; position <= kMaxLeads; ++position) LeadIndexMap[position] = position;

  // From the last lead to the first, so that the flags still belong to the positions.
  for (int position = RecordedLeadCount; position >= 1; --position) {
    if (BadLeadFlags[position] != 1) continue;
    --LeadCount;
    RemoveEntry(LeadList, position);
    // If lead 2 of 4 is unusable, the map starts 1, 3, 4 and LeadCount is 3: RowOfLead(3) gives 2,
    // RowOfLead(2) gives 0.
    RemoveEntry(LeadIndexMap, position);
  }
}

int RowOfLead(int lead) {
  for (int row = 1; row <= LeadCount; ++row) {
    if (LeadIndexMap[row] == lead) return row;
  }
  return 0;
}

}  // namespace ecg
