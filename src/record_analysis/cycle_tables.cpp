/*
 * Copies one lead into the shared search buffer, the sample at length included.
 */
#include "record_analysis/cycle_tables.h"

#include <algorithm>

namespace ecg {

void CopyLeadForSearch(int lead, int length) {
  const LeadSignal& signal = RecordSignal[lead];
  std::copy(signal.begin(), &signal[length] + 1, LeadWorkSignal.begin());
}

}  // namespace ecg
