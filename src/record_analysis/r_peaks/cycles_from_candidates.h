#pragma once

#include "base/table.h"
#include "recording/lead_list.h"

namespace ecg {

/// The candidates that the search of each lead left, and the two leads in which the beats show best.
struct PassCandidates {
  int pass;
  /// As in PeakSearch, for the leads that are searched again.
  bool earlier_peaks;
  /// By lead number.
  Table<int, 1, kMaxLeads> LeadCandidateCount{};
  int first_reference_lead = 0;
  int second_reference_lead = 0;  ///< may be the first one
};

/// Makes cycles of the candidates. A beat has to show in several leads; candidates without a beat are removed, and
/// leads that miss one are searched again. Afterwards slot c of every lead belongs to cycle c; Cikl and RecordMeanRR
/// are set.
void JoinCandidatesIntoCycles(const PassCandidates& candidates);

}  // namespace ecg
