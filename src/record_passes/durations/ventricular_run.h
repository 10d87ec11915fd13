#pragma once

#include <optional>

#include "record_passes/durations/episode_marking.h"

namespace ecg::durations {

/// Decides what the finished VRun is, and gives its beats the classes that go with that: an aberrant tachycardia, a
/// ventricular rhythm, or no episode at all but beats of a main form at about the pace of those around them.
std::optional<RunEpisode> CloseEctopicEpisode();

}  // namespace ecg::durations
