/*
 * Reads and fills the two sample tables of a lead, with lookups that tolerate positions outside
 * the record. SetBlockMeans writes the sparse means that NearestValidSample later has to search
 * for.
 */
#include "record_analysis/delineation_signal.h"

#include <algorithm>

#include "base/rounding.h"

namespace ecg {

int DelineationSample(int lead, int position) {
  return position >= 1 && position <= kMaxRecordSamples ? int{DelineationSignal[lead][position]} : kMissingSample;
}

// Position 0, an unset landmark, reads sample 1.
int RecordSample(int lead, int position) { return RecordSignal[lead][std::clamp(position, 1, kMaxRecordSamples)]; }

float SlopeOf(int rise, int run) { return run == 0 ? 0.0F : static_cast<float>(rise / static_cast<double>(run)); }

int NearestValidSample(int lead, int position) {
  const LeadSignal& signal = DelineationSignal[lead];
  const int last = std::max(1, RecordLength - 1);
  const int start = std::clamp(position, 1, last);
  for (int earlier = start, later = start; earlier >= 1 || later <= last; --earlier, ++later) {
    // Testing the earlier side first settles ties: from 14, with values at 12 and 16, it returns
    // 12.
    if (earlier >= 1 && signal[earlier] != kMissingSample) return earlier;
    if (later <= last && signal[later] != kMissingSample) return later;
  }
  return start;
}

void SetBlockMeans(int lead, int first, int last) {
  // An incomplete last block gets no mean: 10..21 gives means at 12 and 17, while 20 and 21 are
  // left out.
  for (int start = first; start + kBlockLength - 1 <= last; start += kBlockLength) {
    int sum = 0;
    for (int i = start; i < start + kBlockLength; ++i) sum += RecordSignal[lead][i];
    DelineationSignal[lead][start + kBlockLength / 2] = RoundHalfEven(static_cast<float>(sum) * 0.2F);
  }
}

}  // namespace ecg
