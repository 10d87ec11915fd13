#pragma once

#include "monitoring/window/onset_ratings.h"

namespace ecg::beat_window {

/// The lead (position in LeadList) that has given complex 0 its onset, 0 = none; and its total or its score.
struct OnsetLead {
  int lead = 0;
  int value = -1'000;
};

enum class StimulusOutcome {
  kNone,      ///< no lead shows a stimulus
  kTooEarly,  ///< it can't have caused the complex
  kAttached,  ///< the onset is settled with it
};

/// Patients with a pacemaker: makes the earliest stimulus that the leads have found with complex 0 its ventricular
/// stimulus. May move the onset to that of another lead.
StimulusOutcome AttachStimulus(const OnsetRatings& ratings, OnsetLead& best);

}  // namespace ecg::beat_window
