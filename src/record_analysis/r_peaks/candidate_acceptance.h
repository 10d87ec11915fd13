#pragma once

#include "record_analysis/r_peaks/candidate_shaping.h"

namespace ecg {

enum class Verdict {
  kOpen,  ///< no rule has decided yet
  kAccepted,
  kReplacesPrevious,  ///< both are the same beat, and the new one shows it better
  kRejected,
};

/// Decides whether a complex is a QRS complex, by its shape, its size and the candidate before it. May move its onset;
/// the trough of a rejected complex is where the search is to go on.
Verdict JudgeCandidate(const PeakSearch& search, const PreviousCandidate& previous, QrsCandidate& complex);

}  // namespace ecg
