#pragma once

namespace ecg::p_waves {

/// Takes the longest run of three or more ordinary cycles with a changed P wave (Mig10) for an episode, and tells by
/// its P waves where it comes from: sets and clears the first three EpisodeKindFlags. An episode of AV rhythm with
/// steady intervals gets its rates in EcgResult, and its cycles become kMigrationCycle.
void FindAtrialEpisode(int pass);

}  // namespace ecg::p_waves
