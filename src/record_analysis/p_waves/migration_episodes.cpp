#include "record_analysis/p_waves/migration_episodes.h"

#include "base/rounding.h"
#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/beat_types/episodes.h"
#include "record_analysis/p_waves/atrial_episode.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "recording/ecg_result.h"

namespace ecg {
namespace {

using rhythm::CyclesOfRecord;

// ---- Escape beats

/// After an ectopic beat another place in the atria may fire before the sinus node recovers. That is no migration.
bool IsAtrialEscape(int pass, int cycle) {
  if (cycle == 1 || CycleType[pass][cycle] != kOrdinaryCycle) return false;
  const int type_before = CycleType[pass][cycle - 1];
  const int interval = RRInterval[pass][cycle - 1];
  const int grade = Mig10[pass][cycle];
  const bool after_ectopic_beat =
      type_before != kOrdinaryCycle && type_before != kExcludedCycle && type_before <= kVentricularEpisodeCycle;
  const bool changed_p = grade >= 2 || (grade == 1 && wes_m[pass][cycle] > 1 + LeadLimit1 + 0.5 * LeadLimit2);
  return after_ectopic_beat && changed_p && (interval > 0.8 * RecordMeanRR || interval > 180);
}

void MarkAtrialEscapes() {
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    if (!IsAtrialEscape(pass, cycle)) continue;
    const bool long_pause = RRInterval[pass][cycle - 1] > 1.7 * PassMeanRR[pass];
    EcgResult.RecordCodes[EcgRecordCode::kSupraventricularEscape] =
        long_pause ? EscapeBeats::kAfterLongPause : EscapeBeats::kSingle;
    Mig10[pass][cycle] = -1;
  }
}

// ---- The wandering pacemaker

/// Numbers of ordinary cycles; each one includes those below it.
struct GradeCounts {
  int ordinary = 0;
  int suspect = 0;   ///< Mig10 isn't 0
  int changed = 0;   ///< from 1 on
  int marked = 0;    ///< from 2 on
  int complete = 0;  ///< 3

  /// Whether a count is above a number per ten seconds and above a share of the ordinary cycles.
  bool Exceeds(int count, int per_ten_seconds, double share) const {
    return count > per_ten_seconds * RecordTenSecondUnits && count > share * ordinary;
  }
};

bool FollowsSinusBeat(int pass, int cycle) {
  if (cycle == 1 || CycleType[pass][cycle - 1] == kOrdinaryCycle) return true;
  // In an irregular rhythm a beat that was taken for premature may have been a sinus beat.
  return CycleType[pass][cycle - 1] == kPrematureCycle && RRInterval[pass][cycle - 1] > 0.7 * RecordMeanRR &&
         ArrhythmiaScore == 1;
}

GradeCounts CountGrades() {
  GradeCounts counts;
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    if (CycleType[pass][cycle] != kOrdinaryCycle) continue;
    ++counts.ordinary;
    if (!FollowsSinusBeat(pass, cycle)) continue;
    const int grade = Mig10[pass][cycle];
    counts.suspect += grade != 0;
    counts.changed += grade >= 1;
    counts.marked += grade >= 2;
    counts.complete += grade == 3;
  }
  return counts;
}

/// The more leads keep their P wave, the more changed cycles it takes.
bool WandersInIrregularRhythm(const GradeCounts& counts) {
  if (Amig == 0) return counts.marked > 0 && counts.Exceeds(counts.changed, 1, 0.1);
  const bool often_marked = counts.marked > RecordTenSecondUnits;
  if (Amig < RoundHalfEven(RecordLeadCount / 6.0)) {
    return often_marked || (counts.marked > 0 && counts.Exceeds(counts.suspect, 1, 0.1)) ||
           counts.changed > 2 * RecordTenSecondUnits;
  }
  return often_marked && counts.suspect > 0.2 * counts.ordinary;
}

/// Above 115 a minute the T waves change the P waves too.
bool IsSlowEnough() { return RecordMeanRR > 130; }

bool WandersInRegularRhythm(const GradeCounts& counts) {
  if (Amig != 0 || !IsSlowEnough()) return false;
  return counts.marked > 2 * RecordTenSecondUnits ||
         (counts.marked > RecordTenSecondUnits && counts.Exceeds(counts.suspect, 2, 0.2)) ||
         (counts.marked >= RecordTenSecondUnits && counts.Exceeds(counts.suspect, 3, 0.2)) ||
         (IzmPq == PqChange::kFrequent && counts.Exceeds(counts.changed, 2, 0.2));
}

/// Another pacemaker has another rate: P waves that change at a steady rate do so for another reason.
bool ChangesAtSteadyRate(const GradeCounts& counts) {
  if (Amig >= 2 || !IsSlowEnough()) return false;
  const bool further_sign =
      counts.marked >= RecordTenSecondUnits || ArrhythmiaScore == 1 || IzmPq == PqChange::kFrequent;
  const bool changes = counts.marked > RecordTenSecondUnits ||
                       (further_sign && counts.Exceeds(counts.changed, 1, 0.1)) ||
                       (counts.changed >= 2 * RecordTenSecondUnits && counts.changed > 0.2 * counts.ordinary);
  const bool steady = HighestHeartRate - LowestHeartRate < 0.05 * LowestHeartRate;
  return changes && steady && PAmplitudeSum > 1.9;
}

void DecideOnMigration(const GradeCounts& counts) {
  Byte& finding = RhythmFindings[RhythmFinding::kMigration];
  if (ArrhythmiaScore == 1 ? WandersInIrregularRhythm(counts) : WandersInRegularRhythm(counts)) finding = 1;
  if (ChangesAtSteadyRate(counts)) finding = 0;
  if (counts.complete > RecordTenSecondUnits) finding = 1;
}

// ---- Runs without P waves

bool HasAnyPWave(int pass, int cycle) {
  const int in_t_wave = cycle > 1 ? int{TWavePPosition[pass][cycle - 1]} : 0;
  return wes[pass][cycle] >= 0.8 * LeadSumLimit || (in_t_wave > 0 && CycleQrsOnset[pass][cycle] - in_t_wave < 80);
}

void FindRunsWithoutP() {
  /// Value of EcgRecordCode::kConductionRatio, "Мигр".
  constexpr int kMigratingPacemaker = 4;
  int length = 0;
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    if (CycleType[pass][cycle] != kOrdinaryCycle) continue;
    length = HasAnyPWave(pass, cycle) ? 0 : length + 1;
    if (length < kShortestEpisode) continue;
    EpisodeKindFlags[EpisodeKind::kFlatP] = 1;
    EcgResult.RecordCodes[EcgRecordCode::kConductionRatio] = kMigratingPacemaker;
  }
}

}  // namespace

void FindMigrationEpisodes() {
  MarkAtrialEscapes();
  const GradeCounts counts = CountGrades();
  const bool p_waves_are_stable = Amig2 != 0 || Amig > RoundHalfEven(RecordLeadCount * 0.5);
  if (p_waves_are_stable || counts.changed == 0) return;

  DecideOnMigration(counts);
  FindRunsWithoutP();
  for (int pass = 1; pass <= PassCount; ++pass) p_waves::FindAtrialEpisode(pass);
}

}  // namespace ecg
