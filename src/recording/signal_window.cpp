/*
 * Searches LeadIndexMap for a lead; 0 means the lead isn't there.
 */
#include "recording/signal_window.h"

namespace ecg {

int RowOfLead(int lead) {
  for (int row = 1; row <= LeadCount; ++row) {
    if (LeadIndexMap[row] == lead) return row;
  }
  return 0;
}

}  // namespace ecg
