/*
 * Decides by the intervals around a cycle whether a beat has room there, and takes a cycle out of
 * the pass's tables. RRInterval[pass][k] runs from cycle k to k + 1, entry 0 from the record's
 * start.
 */
#include "record_analysis/cycles/delete_cycle.h"

#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/cycle_moves.h"

namespace ecg {

bool IsBeatDue(int pass, int cycle, int mean_rr) {
  // An interval of 0 is unknown and gives no verdict. With a mean of 200, 120 + 130 gives 1.25 and
  // a beat is due.
  const int before = RRInterval[pass][cycle - 1];
  const int after = RRInterval[pass][cycle];
  return before != 0 && after != 0 && (before + after) / static_cast<double>(mean_rr) >= 1.2;
}

bool IsSpuriousCycle(int pass, int cycle) {
  if (LeadCount >= 6 || CycleType[pass][cycle] != kExcludedCycle) return false;
  const int distance = RRInterval[pass][cycle - 1] + RRInterval[pass][cycle];
  return distance < (cycle == Cikl[pass] ? 0.95 : 1.2) * RecordMeanRR;
}

void DeleteCycle(int pass, int cycle) {
  auto& intervals = RRInterval[pass];
  const int last = Cikl[pass];
  const int before = intervals[cycle - 1];
  const int after = intervals[cycle];

  const auto close_gap = [&](auto& row) { CloseGap(row, cycle, last); };
  ForEachQrsRow(pass, close_gap);
  close_gap(CycleNoise);

  // Read after the rows have closed up, so r_peaks[cycle] already belongs to the following cycle.
  const auto& r_peaks = QrsPointTable[kRPeak][PassLeadOrder[pass][1]];
  if (cycle == 1) {
    intervals[0] = r_peaks[1];
  } else if (r_peaks[cycle] > 0 && r_peaks[cycle - 1] > 0) {
    intervals[cycle - 1] = r_peaks[cycle] - r_peaks[cycle - 1];
  } else {
    // The reference lead misses one of the two cycles, but the intervals around the deleted one are known.
    intervals[cycle - 1] = before != 0 && after != 0 ? before + after : 0;
  }

  Cikl[pass] = last - 1;
  CommonQrsOnset[pass][last] = 0;
}

}  // namespace ecg
