/*
 * Checks how the work mode and the number of leads taken at once decide the number of passes. Six
 * leads at once in mode 0 need two passes for a record of twelve.
 */
#include "record_analysis/lead_passes.h"

#include <gtest/gtest.h>

#include "record_analysis/cycle_tables.h"
#include "recording/processing_options.h"

namespace ecg {
namespace {

TEST(SetLeadOrderByMode, DistributesTheLeadsOverPasses) {
  struct Case {
    int mode, leads;
    int passes, record_leads, last_lead;
  };
  for (const Case& c : {Case{0, 6, 2, 12, 12}, Case{0, 12, 1, 12, 12}, Case{1, 3, 1, 3, 3}, Case{2, 12, 3, 12, 12}}) {
    ResetRecordedData();
    WorkMode = c.mode;
    LeadCount = c.leads;

    SetLeadOrderByMode();

    EXPECT_EQ(PassCount, c.passes);
    EXPECT_EQ(RecordLeadCount, c.record_leads);
    // The last place of the last pass must hold the record's last lead.
    EXPECT_EQ(LeadOfPass(PassCount, LeadCount), c.last_lead);
  }
}

}  // namespace
}  // namespace ecg
