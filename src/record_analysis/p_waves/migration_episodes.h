#pragma once

namespace ecg {

/// Draws the conclusions from the grades of AnalyzeMigration: finds the escape beats of the atria, decides on
/// RhythmFinding::kMigration, and looks for episodes in which another place leads the heart (EpisodeKindFlags). An
/// episode of AV rhythm with steady intervals gets its rates in EcgResult, and its cycles become kMigrationCycle.
///
/// RecordMeanRR and ArrhythmiaScore are set before.
void FindMigrationEpisodes();

}  // namespace ecg
