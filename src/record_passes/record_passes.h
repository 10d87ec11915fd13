#pragma once

namespace ecg {

// The passes over the stored beats of a recording. The monitoring had to judge each beat as it came; they judge with
// hindsight, and find what only shows over minutes and hours. No call of the host starts them.
//
// beats/ revises the classes and forms of single beats, episodes/ the rhythms, and the conclusion is built from both.
// They leave the rewritten per-beat tables, the trends, MonitoringResult and the lines of the conclusion.

/// Runs all passes over the blocks PassStartBlock to PassEndBlock (beat_pass.h), the last of which ends at BeatCount;
/// without such a block it does nothing. With TextLogOn these blocks are one part of a recording that goes on.
///
/// Without "Param.tmp" the passes that compare complexes anew are left out. When that file lacks a beat, an Error ends
/// the run; what was revised until then stays.
void RunRecordPasses();

}  // namespace ecg
