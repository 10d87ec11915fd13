#pragma once

namespace ecg {

/// Finds the runs of three or more cycles of another form. A slow run whose forms show a bundle branch block or
/// pre-excitation gets that CycleType; every other run becomes kVentricularEpisodeCycle. Sets EpisodeKindFlags, raises
/// the episode rate of EcgResult, and notes a run that begins as an escape beat.
void FindVentricularEpisodes();

}  // namespace ecg
