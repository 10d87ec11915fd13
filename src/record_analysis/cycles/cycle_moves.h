#pragma once

#include "record_analysis/cycle_tables.h"

namespace ecg {

// When a cycle is taken out or put in, the entries of the later ones move by one place in every table that describes
// cycles. The functions below know these tables; `move` is called with each of their rows, which are indexed by cycle:
//
//     ForEachQrsRow(pass, [&](auto& row) { CloseGap(row, cycle, last); });

/// Moves the entries behind `cycle` down by one, that of `last` being the last.
template <class Row>
void CloseGap(Row& row, int cycle, int last) {
  for (int c = cycle; c < last; ++c) row[c] = row[c + 1];
}

/// Moves the entries from `cycle` on up by one, to `last` at most. `cycle` keeps a copy of its entry.
template <class Row>
void OpenGap(Row& row, int cycle, int last) {
  for (int c = last; c > cycle; --c) row[c] = row[c - 1];
}

/// The QRS complexes of a lead.
template <class Move>
void ForEachQrsRowOfLead(int lead, const Move& move) {
  for (auto& point : QrsPointTable) move(point[lead]);
  for (auto* measure : {&QrsAmplitude, &RAmplitude, &SAmplitude, &QrsWidth, &RWidth, &SWidth}) move((*measure)[lead]);
  move(CycleLeadStatus[lead]);
}

/// The QRS complexes of the pass's cycles in its leads, and the intervals between them.
template <class Move>
void ForEachQrsRow(int pass, const Move& move) {
  for (int i = 1; i <= LeadCount; ++i) ForEachQrsRowOfLead(LeadOfPass(pass, i), move);
  move(RRInterval[pass]);
  move(CycleType[pass]);
  move(CommonQrsOnset[pass]);
  move(CommonQrsEnd[pass]);
}

/// What is known of the baseline before and behind each cycle, once it has been measured.
template <class Move>
void ForEachBaselineRow(int pass, const Move& move) {
  for (int i = 1; i <= LeadCount; ++i) {
    const int lead = LeadOfPass(pass, i);
    move(IsolineSlope[lead]);
    move(IsolinePoint[lead]);
    move(IsolineLength[lead]);
    move(OnsetOffIsoline[lead]);
  }
}

}  // namespace ecg
