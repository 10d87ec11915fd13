#include "record_analysis/cycle_tables.h"

namespace ecg {

void CopyLeadForSearch(int lead, int length) {
  const LeadSignal& signal = RecordSignal[lead];
  for (int i = 1; i <= length; ++i) LeadWorkSignal[i] = signal[i];
}

}  // namespace ecg
