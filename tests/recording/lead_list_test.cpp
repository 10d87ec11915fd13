/*
 * Checks which leads are listed for a given number of recorded leads, and how unusable ones are
 * taken out again. ListRecordedLeads fills the list and the counts; ExcludeBadLeads then closes
 * the gaps and keeps the earlier order in a copy.
 */
#include "recording/lead_list.h"

#include <gtest/gtest.h>

#include <vector>

#include "recording/patient_info.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

std::vector<int> FirstEntries(const auto& table, int count) {
  return std::vector<int>(table.begin(), table.begin() + count);
}

TEST(LeadList, ListsTheLeadsOfARecorder) {
  const struct {
    int lead_count;
    int single_lead;
    int recorder_class;
    int stored_leads;
    std::vector<int> leads;
  } cases[] = {
      {1, 9, 0, 1, {9, 0}},
      {1, 0, 0, 1, {kLeadV5, 0}},
      {1, 13, 0, 1, {kLeadV5, 0}},
      {2, 0, 0, 3, {kLeadV2, kLeadV5, kLeadAvf, 0}},
      {3, 0, 1, 3, {kLeadI, kLeadV5, kLeadAvf, 0}},
      {4, 0, 0, 4, {kLeadI, kLeadV2, kLeadV5, kLeadAvf, 0}},
      {5, 0, 0, 5, {1, 2, 3, 4, 5}},
      {8, 0, 0, 4, {4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4}},  // as the description listed them
      {12, 0, 0, 8, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}},
  };
  for (const auto& c : cases) {
    ResetRecordedData();
    // The filler shows what the function leaves alone: with eight leads the 4s stay. In the short
    // lists the closing 0 proves that the filler behind the last lead was overwritten.
    LeadList.Fill(4);
    HolHeader.SingleLead = c.single_lead;
    RecorderClassFlag = c.recorder_class;

    ListRecordedLeads(c.lead_count);

    EXPECT_EQ(LeadCount, c.lead_count);
    EXPECT_EQ(StoredLeadCount, c.stored_leads) << c.lead_count;
    EXPECT_EQ(FirstEntries(LeadList, static_cast<int>(c.leads.size())), c.leads) << c.lead_count;
  }
}

TEST(LeadList, TakesUnusableLeadsOut) {
  ResetRecordedData();
  ListRecordedLeads(6);
  // Without flags nothing may change.
  ExcludeBadLeads();
  EXPECT_EQ(LeadCount, 6);

  BadLeadFlags[2] = 1;
  BadLeadFlags[5] = 1;
  BadLeadFlags[6] = 2;  // no mark
  ExcludeBadLeads();

  EXPECT_EQ(LeadCount, 4);
  // Leads 2 and 5 drop out and the later ones move up, so 7 follows directly although it lies
  // beyond the count of 4.
  EXPECT_EQ(FirstEntries(LeadList, 5), std::vector({1, 3, 4, 6, 7}));
  // The map gives the old place of each remaining lead: the third one, lead 4, stood fourth.
  EXPECT_EQ(FirstEntries(LeadIndexMap, 4), std::vector({1, 3, 4, 6}));
  EXPECT_EQ(FirstEntries(LeadListCopy, 6), std::vector({1, 2, 3, 4, 5, 6}));
}

}  // namespace
}  // namespace ecg
