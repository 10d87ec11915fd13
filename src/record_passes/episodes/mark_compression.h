#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "record_passes/episodes/rhythm_run.h"

namespace ecg {

/// Tidies RhythmMarks from PassStartBeat on, in three stages:
///  1. marks that only repeat the running rhythm are removed (not with TextLogOn);
///  2. a rhythm next to fibrillation becomes fibrillation too, unless its beats prove it (rhythm_run.h);
///  3. steady runs of sinus beats are cut out of the episodes of fibrillation (sinus_runs.h).
void CompressRhythmMarks();

// What stage 2 hands on to the next part of a recording, beside PreviousRhythm and PreviousRhythmBeat (beat_pass.h).

/// The beats of the rhythm that is still running.
RECORDED(RhythmRun) OpenRhythmRun;
/// Mean interval of PreviousRhythm in samples. It is not measured in ventricular and paced rhythms.
RECORDED(Integer) PreviousRhythmMeanRR;

}  // namespace ecg
