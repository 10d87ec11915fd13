#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "recording/beat_tables.h"

namespace ecg {

// The rhythms that only the P waves tell apart: sinus, atrial and AV rhythm, and the wandering pacemaker.
//
// One scan follows the P types of the beats, a second one looks for P waves that keep changing. Each rhythm that they
// find goes through the register (episode_register.h), which settles its first beat and marks it. Then marks that
// follow each other too closely are merged (mark_cleanup.h), and the episodes are added up.

/// The episodes of the atrial rhythms, of migration and of AV rhythm that end in the pass, by rhythm: their number and
/// their total length. That is in minutes after a pass over a whole recording, else in seconds. A result of the passes,
/// for their caller.
RECORDED(Table<Integer, kAtrialRhythm, kAvRhythm>) EpisodeCounts;
RECORDED(Table<Integer, kAtrialRhythm, kAvRhythm>) EpisodeSeconds;

/// Works on the beats from PassStartBeat on. Changes RhythmMarks and the rate grades beside them, BeatConductionCodes,
/// and the class, ectopy mark or P type of single beats.
void AnalyzeRhythmEpisodes();

}  // namespace ecg
