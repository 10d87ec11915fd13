#pragma once

#include "monitoring/pacing/beat_evidence.h"

namespace ecg::pacing {

/// The last rules for the beat under analysis, whether its complex is paced or not: an atrial stimulus alone makes it
/// a paced beat; a paced beat that comes too early is an artefact or gets a class of its own; a sure one teaches the
/// templates; and a stimulus far before it has either fallen into the previous beat, or has failed to capture.
void ReviewStimulatedBeat(const PacedBeatEvidence& evidence);

}  // namespace ecg::pacing
