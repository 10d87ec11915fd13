#pragma once

#include "base/numbers.h"

namespace ecg {

// Within fibrillation a few beats can pass for another rhythm by chance. What the beats of such a run show tells
// whether it is a true one.

/// Sums over the beats from one rhythm mark to the next. Intervals are in samples.
struct RhythmRun {
  Integer RunBeatCount;
  Integer RunRRSum;
  /// Of the changes from one interval to the next, without their signs.
  Integer RunRRChangeSum;
  /// Points for beats whose P wave is weak against the other atrial waves.
  Integer RunAtrialWaveBeats;
  /// Beats with a clear P wave that fits the rhythm.
  Integer RunPWaveBeats;
  /// Beats of an AV rhythm before which the atria are quiet.
  Integer RunSilentAtriumBeats;
};

namespace episodes {

/// The rhythm that is in force, and the beat where it began.
struct RunningRhythm {
  int code = 0;
  int start = 0;
};

/// Adds a beat of the rhythm. `mostly_fibrillation`: more episodes of the recording are fibrillation than anything
/// orderly, so that weaker atrial waves count already.
void AccumulateRhythmRun(int beat, RunningRhythm rhythm, bool mostly_fibrillation, RhythmRun& run);

/// Tells whether a run of at least one beat is rather fibrillation than the rhythm that it was taken for.
/// `previous_rr` is the mean interval of the rhythm before it.
bool RunIsFibrillation(const RhythmRun& run, int code, int previous_rr);
/// The same for the run with which the recording ends.
bool LastRunIsFibrillation(const RhythmRun& run, int code, int previous_rr);
/// A further, milder test for a run behind paced beats in a recording full of fibrillation.
bool RunAfterPacingIsFibrillation(const RhythmRun& run);

}  // namespace episodes
}  // namespace ecg
