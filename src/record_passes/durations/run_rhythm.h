#pragma once

#include <optional>

#include "record_passes/durations/episode_marking.h"
#include "record_passes/durations/run_evidence.h"

namespace ecg::durations {

/// Names the rhythm of the finished SvRun, which may grow over fitting beats behind it; its beats are counted anew.
/// kSinusArrhythmia means that it is no episode. None = nothing can be said about it.
std::optional<RunEpisode> ScanRhythmEpisode(int closing_mark);

/// The rules of that: fibrillation, supraventricular tachycardia, an atrial rhythm (doubtful or not), sinus arrhythmia
/// or an undetermined rhythm. None when the last would follow from another undetermined rhythm.
std::optional<int> NameRunRhythm(const RunEvidence& evidence, int mean_rr, int heart_rate);

}  // namespace ecg::durations
