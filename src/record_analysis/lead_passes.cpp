/*
 * Fills LeadList with the order in which the leads are taken over the passes and derives the pass
 * and lead counts from the mode.
 */
#include "record_analysis/lead_passes.h"

#include "record_analysis/cycle_tables.h"
#include "recording/processing_options.h"
#include "recording/st_limits.h"

namespace ecg {
namespace {

using LeadOrder = Table<int, 1, kMaxLeads>;

constexpr LeadOrder kStandardOrder{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
constexpr LeadOrder kTwoPasses{1, 2, 3, 7, 8, 9, 4, 5, 6, 10, 11, 12};
constexpr LeadOrder kThreePasses{1, 2, 7, 8, 3, 4, 9, 10, 5, 6, 11, 12};

void SetOrder(const LeadOrder& order) {
  for (int i = 1; i <= kMaxLeads; ++i) LeadList[i] = order[i];
}

}  // namespace

void SetLeadOrderByMode() {
  PassCount = 1;
  if (WorkMode == 0 && LeadCount == 6) {
    SetOrder(kTwoPasses);
    PassCount = 2;
  } else if (WorkMode == 0 || WorkMode == 1) {
    SetOrder(kStandardOrder);
  } else if (WorkMode == 2) {
    SetOrder(kThreePasses);
    PassCount = 3;
    // Three passes of 4 leads make 12 in RecordLeadCount, just as two passes of 6 do. The count
    // has to be set before that product is formed.
    LeadCount = 4;
  }
  RecordLeadCount = PassCount * LeadCount;
  RecordedLeadCount = RecordLeadCount;
  for (int lead = 1; lead <= kMaxLeads; ++lead) String_ToByteArray(LeadNames[lead], RecordLeadNames[lead]);
}

}  // namespace ecg
