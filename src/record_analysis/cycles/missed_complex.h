#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

// The search of a pause for a QRS complex that the search for R peaks did not report.

/// The sample before the first one to examine; the search moves it to the end of the window, AnalysisLimit.
RECORDED(Integer) ComplexSearchPos;
/// RefQrsAmplitude of the lead that is searched.
RECORDED(SmallInt) ComplexSearchRefAmp;

/// The largest complex found in the lead; amplitude and positions are 0 when there is none. Whoever starts a search
/// clears the lead's entries before.
RECORDED(Table<SmallInt, 1, kMaxLeads>) MissedComplexAmplitude;
RECORDED(Table<Integer, 1, kMaxLeads>) MissedComplexPeak;
RECORDED(Table<Integer, 1, kMaxLeads>) MissedComplexTrough;
RECORDED(Table<Integer, 1, kMaxLeads>) MissedComplexOnset;
RECORDED(Table<Integer, 1, kMaxLeads>) MissedComplexEnd;
/// End minus onset.
RECORDED(Table<SmallInt, 1, kMaxLeads>) MissedComplexWidth;
/// Height of the peak above the onset, and of the end above the trough.
RECORDED(Table<SmallInt, 1, kMaxLeads>) MissedComplexRAmplitude;
RECORDED(Table<SmallInt, 1, kMaxLeads>) MissedComplexSAmplitude;
/// Widths of the peak and of the trough at 0.4 of their amplitude.
RECORDED(Table<SmallInt, 1, kMaxLeads>) MissedComplexRWidth;
RECORDED(Table<SmallInt, 1, kMaxLeads>) MissedComplexSWidth;

/// Searches a pause.
inline constexpr int kGapSearch = 0;
/// Looks in one lead for the complex that other leads show: small, blunt ones pass too.
inline constexpr int kConfirmationSearch = 2;

/// Searches the lead, which LeadWorkSignal holds, between ComplexSearchPos and AnalysisLimit and keeps the largest
/// complex that passes for a QRS. `cycle` is the cycle behind the pause.
void SearchMissedComplex(int mode, int lead, int cycle);

}  // namespace ecg
