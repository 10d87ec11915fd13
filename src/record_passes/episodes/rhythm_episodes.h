#pragma once

namespace ecg {

// The rhythms that only the P waves tell apart: sinus, atrial and AV rhythm, and the wandering pacemaker.
//
// One scan follows the P types of the beats, a second one looks for P waves that keep changing. Each rhythm that they
// find goes through the register (episode_register.h), which settles its first beat and marks it. At last marks that
// follow each other too closely are merged (mark_cleanup.h).

/// Works on the beats from PassStartBeat on. Changes RhythmMarks and the rate grades beside them, BeatConductionCodes,
/// and the class, ectopy mark or P type of single beats.
void AnalyzeRhythmEpisodes();

}  // namespace ecg
