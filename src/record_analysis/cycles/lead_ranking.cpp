/*
 * Ranks the leads of a pass by their mean R or S height and uses the two highest to correct the R
 * peaks of the others. RankLeads has to run first, because RemeasureStrayRPeaks takes its guides
 * from LeadProcessingOrder.
 */
#include "record_analysis/cycles/lead_ranking.h"

#include <algorithm>

#include "base/rounding.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/qrs/qrs_point_search.h"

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
  return RoundedMean(sum, count);
}

bool IsOutsideQrs(int r_peak, int guide, int other_guide, int cycle) {
  constexpr int kTolerance = 5;  // samples
  const auto& onsets = QrsPointTable[kQrsOnset];
  const auto& ends = QrsPointTable[kQrsEnd];
  // The peak must miss both guides on the same side. With onsets at 300 and 304, a peak at 294
  // lies before them, one at 295 doesn't.
  const bool before = r_peak < onsets[guide][cycle] - kTolerance && r_peak < onsets[other_guide][cycle] - kTolerance;
  const bool behind = r_peak > ends[guide][cycle] && r_peak > ends[other_guide][cycle];
  return before || behind;
}

}  // namespace

int LargerAmplitude(int lead) { return std::max<int>(RefRAmplitude[lead], RefSAmplitude[lead]); }

void OrderLeadsByAmplitude(int pass, Table<Byte, 1, kMaxLeads>& order) {
  // Filled backwards because the stable sort keeps equal leads in this order, which puts the later
  // one first.
  for (int i = 1; i <= LeadCount; ++i) order[i] = LeadOfPass(pass, LeadCount + 1 - i);
  std::stable_sort(order.begin(), order.begin() + LeadCount,
                   [](int a, int b) { return LargerAmplitude(a) > LargerAmplitude(b); });
}

void RankLeads(int pass) {
  for (int i = 1; i <= LeadCount; ++i) {
    const int lead = LeadOfPass(pass, i);
    RefRAmplitude[lead] = OrdinaryMean(pass, lead, RAmplitude[lead]);
    RefSAmplitude[lead] = OrdinaryMean(pass, lead, SAmplitude[lead]);
  }
  // The sort compares the reference amplitudes, so the means of all leads must be stored by now.
  OrderLeadsByAmplitude(pass, LeadProcessingOrder[pass]);
}

void RemeasureStrayRPeaks(int pass) {
  const int guide = LeadProcessingOrder[pass][1];
  // The guides hold ranks 1 and 2 and aren't checked themselves; with fewer than three leads
  // nothing happens.
  for (int rank = 3; rank <= LeadCount; ++rank) {
    const int lead = LeadProcessingOrder[pass][rank];
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
      const int r_peak = QrsPointTable[kRPeak][lead][cycle];
      const int onset = QrsPointTable[kQrsOnset][guide][cycle];
      const int end = QrsPointTable[kQrsEnd][guide][cycle];
      if (CycleType[pass][cycle] != kOrdinaryCycle || r_peak <= 0 || onset <= 0 || end <= 0) continue;
      if (!IsOutsideQrs(r_peak, guide, LeadProcessingOrder[pass][2], cycle)) continue;

      CopyLeadForSearch(lead, WorkLength);
      // The search gets the first guide's onset and end as its bounds, the end at least 5 samples
      // before the record's end. Its result arrives in QrsSearchPoints and replaces the lead's old
      // points below.
      FindQrsPoints(onset, std::min(end, RecordLength - 5), CommonQrsOnset[pass][cycle], lead, cycle);
      for (int point = kQrsOnset; point <= kQrsEnd; ++point) {
        QrsPointTable[point][lead][cycle] = QrsSearchPoints[point];
      }
    }
  }
}

}  // namespace ecg
