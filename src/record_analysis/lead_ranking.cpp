/*
 * Orders the leads of a pass by the height of their QRS and uses the two highest to check the R
 * peaks of the rest. RankLeads has to come first, because RemeasureStrayRPeaks takes its guides
 * from LeadProcessingOrder. The second step rewrites entries of QrsPointTable but leaves the order
 * and the means as they were.
 */
#include "record_analysis/lead_ranking.h"

#include <algorithm>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/qrs_point_search.h"

namespace ecg {
namespace {

/// Mean of a measure over the ordinary cycles that the lead has; 0 without any.
int OrdinaryMean(int pass, int lead, const Table<SmallInt, 0, kMaxCycles>& measure) {
  int sum = 0;
  int count = 0;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (CycleType[pass][cycle] != kOrdinaryCycle || QrsPointTable[kRPeak][lead][cycle] <= 0) continue;
    sum += measure[cycle];
    ++count;
  }
  return count > 0 ? RoundHalfEven(static_cast<double>(sum) / count) : 0;
}

// The peak has to lie on the same side of both complexes, and the tolerance applies only before
// the onsets. With onsets at 100 and 104, a peak at 94 counts as outside and one at 95 does not.
bool IsOutsideQrs(int r_peak, int guide, int other_guide, int cycle) {
  constexpr int kTolerance = 5;
  const auto& onsets = QrsPointTable[kQrsOnset];
  const auto& ends = QrsPointTable[kQrsEnd];
  const bool before = r_peak < onsets[guide][cycle] - kTolerance && r_peak < onsets[other_guide][cycle] - kTolerance;
  const bool behind = r_peak > ends[guide][cycle] && r_peak > ends[other_guide][cycle];
  return before || behind;
}

}  // namespace

void RankLeads(int pass) {
  std::vector<int> leads;
  for (int i = LeadCount; i >= 1; --i) {  // of equal leads the later one ranks first
    const int lead = LeadOfPass(pass, i);
    RefRAmplitude[lead] = OrdinaryMean(pass, lead, RAmplitude[lead]);
    RefSAmplitude[lead] = OrdinaryMean(pass, lead, SAmplitude[lead]);
    leads.push_back(lead);
  }
  const auto amplitude = [](int lead) { return std::max<int>(RefRAmplitude[lead], RefSAmplitude[lead]); };
  std::stable_sort(leads.begin(), leads.end(), [&](int a, int b) { return amplitude(a) > amplitude(b); });
  for (int i = 1; i <= LeadCount; ++i) LeadProcessingOrder[pass][i] = leads[i - 1];
}

void RemeasureStrayRPeaks(int pass) {
  const int guide = LeadProcessingOrder[pass][1];
  // The guides themselves are not checked, so with fewer than three leads nothing happens.
  for (int rank = 3; rank <= LeadCount; ++rank) {
    const int lead = LeadProcessingOrder[pass][rank];
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
      const int r_peak = QrsPointTable[kRPeak][lead][cycle];
      const int onset = QrsPointTable[kQrsOnset][guide][cycle];
      const int end = QrsPointTable[kQrsEnd][guide][cycle];
      // Without an onset and an end in the first guide there is no range to search in, and the
      // lead keeps its peak.
      if (CycleType[pass][cycle] != kOrdinaryCycle || r_peak <= 0 || onset <= 0 || end <= 0) continue;
      if (!IsOutsideQrs(r_peak, guide, LeadProcessingOrder[pass][2], cycle)) continue;

      CopyLeadForSearch(lead, WorkLength);
      FindQrsPoints(onset, std::min(end, RecordLength - 5), CommonQrsOnset[pass][cycle], lead, cycle);
      for (int point = kQrsOnset; point <= kQrsEnd; ++point) {
        QrsPointTable[point][lead][cycle] = QrsSearchPoints[point];
      }
    }
  }
}

}  // namespace ecg
