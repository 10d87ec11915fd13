#pragma once

namespace ecg {

/// Whether the pauses that pass for a sinoatrial block come from atrial extrasystoles that weren't conducted: none is
/// too long for that, and a P wave deforms the T wave before one of them. The extrasystoles have been graded.
bool PausesHideBlockedExtrasystole();

}  // namespace ecg
