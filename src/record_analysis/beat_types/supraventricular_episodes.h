#pragma once

namespace ecg {

/// Takes the longest run of three or more premature or aberrant cycles of each pass for an episode: sets its
/// EpisodeKindFlags and its rates in EcgResult and makes its cycles kMigrationCycle. Cycles of another form within it
/// become aberrant when they look like conducted beats.
void FindSupraventricularEpisodes();

}  // namespace ecg
