/*
 * Runs the phases of the rhythm analysis, handing the cycle counts, steady P waves and evidence of
 * each on to the later ones.
 */
#include "record_analysis/rhythm/record_rhythm.h"

#include "record_analysis/p_waves/migration_episodes.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/rhythm/rhythm_phases.h"

namespace ecg {

void AnalyzeRhythm() {
  using namespace rhythm;

  const CycleCounts counts = ScreenArrhythmia();
  if (dpq0 > 0) FindMigrationEpisodes();
  CorrectFastRate();

  const SteadyPWaves steady = PRRStatistics();
  JudgeAtrialWaves(counts, steady);
  // Stays all zero when MayFibrillate says no, and ScanForBlocks receives it like that.
  FibrillationEvidence evidence;
  if (MayFibrillate(counts, steady)) {
    evidence = GatherFibrillationEvidence(steady);
    DecideFibrillation(counts, steady, evidence);
  }

  if (SettleRecordPq(steady)) {
    ScanForBlocks(evidence);
    JudgeAtrialBeat(steady);
  }
  NameRhythm();
}

}  // namespace ecg
