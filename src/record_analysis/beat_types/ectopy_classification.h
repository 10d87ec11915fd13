#pragma once

namespace ecg {

/// Gives the ectopic cycles their final types, finds their episodes and grades the extrasystoles, after
/// RetypeCyclesAfterRhythm. It runs only the steps for which the record has cycles, and completes the record codes of
/// EcgResult that speak of ectopic beats. A sinoatrial block may turn out to be a blocked atrial extrasystole.
void ClassifyEctopy();

}  // namespace ecg
