#pragma once

namespace ecg {

/// Tells sinus arrhythmia from what the monitoring took for supraventricular tachycardias, supraventricular
/// extrasystoles and pauses. A sinus rhythm that speeds up and slows down does so step by step and again and again,
/// with its usual P wave; an ectopic focus starts and stops at once.
///
/// Goes from PassStartBeat to the sixth beat before the last, and a second time when it has found much. Rewrites
/// RhythmMarks, classes, marks, PauseKind and AvBlockMarks, and adds to the two counters of beat_pass.h.
void AnalyzeSvtEpisodes();

}  // namespace ecg
