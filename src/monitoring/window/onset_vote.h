#pragma once

#include <optional>

#include "base/table.h"
#include "monitoring/window/repeated_search.h"

namespace ecg::beat_window {

// The main peaks of a lead tell the true interval between two beats. Where it differs from the RR of the complex, the
// common onset is off by the difference. A lead supports the move when what lies between the two onsets looks like
// baseline or like the end of a P wave, and opposes it when that looks like QRS.

/// The leads of a complex, some of them perhaps searched again on trial. By position in LeadList.
using LeadFindings = Table<LeadFinding, 1, kMaxLeads>;

struct OnsetProposal {
  int onset;
  /// The range of the good leads' own onsets.
  int earliest_lead_onset;
  int latest_lead_onset;
};

/// The onset that the good leads vote for, if any. Where they don't agree, a wide complex may still be found to begin
/// on the T wave before it.
std::optional<OnsetProposal> VoteOnsetByPeakIntervals(int complex, const LeadFindings& leads);

}  // namespace ecg::beat_window
