#pragma once

#include "monitoring/pacing/beat_evidence.h"

namespace ecg::pacing {

// The beat under analysis, once IsPacedComplex has said yes.

/// Moves its onset back to the earliest that a good lead shows behind the ventricular stimulus. Its measures and the
/// distances of its stimuli follow; its intervals don't.
void CorrectPacedOnset();

enum class Verdict {
  kOpen,   ///< the rules for all beats may still change the class
  kFinal,  ///< nothing more is to be done for the beat
};

/// Judges whether the stimulus has captured the ventricle, fell into a beat of the patient's own, or left that in
/// doubt. Sets class and subtype, and counts the beat in PacingStatistics.
Verdict ClassifyPacedComplex(const PacedBeatEvidence& evidence);

}  // namespace ecg::pacing
