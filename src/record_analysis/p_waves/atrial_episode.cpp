/*
 * Finds the longest stretch of cycles with a changed P wave in one pass and works out what kind of
 * atrial episode it is. The pass is split once into the cycles inside the run and those around it,
 * and the rules then let each lead vote over these lists. The verdict is kept in the shared
 * EpisodeKindFlags, which later steps of Classify read back and may overturn, so their order
 * matters. The intervals are tested last, and only for two of the kinds. If they are steady, the
 * rates are stored and the cycles of the run get another CycleType.
 */
#include "record_analysis/p_waves/atrial_episode.h"

#include <algorithm>
#include <vector>

#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/beat_types/episodes.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/p_waves/migration_steps.h"
#include "record_analysis/p_waves/p_wave_values.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg::p_waves {
namespace {

// Only an ordinary cycle with a grade above 0 extends the run. A premature cycle ends it, and so
// does one below kExcludedCycle with grade 0. A cycle that meets neither condition, such as an
// excluded one, is passed over without ending the run.
CycleRun LongestRunOfChangedP(int pass) {
  LongestRunSearch search;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    const int type = CycleType[pass][cycle];
    const int grade = Mig10[pass][cycle];
    if (type == kOrdinaryCycle && grade > 0) search.Extend(cycle);
    if (type == kPrematureCycle || (type < kExcludedCycle && grade == 0)) search.End();
  }
  return search.Longest();
}

bool HasKind(int kind) { return EpisodeKindFlags[kind] != 0; }

int CountAmong(const std::vector<int>& cycles, const auto& holds_for_cycle) {
  return static_cast<int>(std::ranges::count_if(cycles, holds_for_cycle));
}

/// The run differs from the characteristic P wave, but that may be the ectopic one itself. So the cycles around the run
/// are asked as well.
class AtrialEpisode {
 public:
  // others_ also counts excluded cycles and the one right after the run, so it can be larger than
  // around_. For a run of cycles 4 to 7 in a pass of 12, others_ is 8, but around_ holds at most 7
  // cycles: 1 to 3 and 9 to 12.
  AtrialEpisode(int pass, CycleRun run) : pass_(pass), run_(run), others_(Cikl[pass] - run.length) {
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
      if (CycleType[pass][cycle] == kExcludedCycle) continue;
      if (cycle < run.first || cycle > run.Last() + 1) {
        around_.push_back(cycle);
      } else if (cycle <= run.Last()) {
        inside_.push_back(cycle);
      }
    }
  }

  void Classify() const {
    // These two tests are independent, so the flat kind can stand beside another kind until the
    // steps below sort it out.
    if (WeakPWavesKeepToOneSide()) EpisodeKindFlags[EpisodeKind::kFlatP] = 1;
    if (const int kind = KindByMarks(); kind != 0) EpisodeKindFlags[kind] = 1;

    // Only when nothing speaks for a flat or supraventricular run, and PQ hasn't changed, may the
    // rest of the pass be the flat part. The answer is kept, because it also decides which
    // intervals are tested at the end.
    const bool flat_around = !HasKind(EpisodeKind::kFlatP) && !HasKind(EpisodeKind::kSupraventricular) &&
                             IzmPq == PqChange::kNone && HasSmallPWavesAround();
    if (flat_around) {
      EpisodeKindFlags[EpisodeKind::kFlatP] = 1;
    } else if (HasPWavesInside()) {
      // P waves inside the run refute a flat run. They don't refute flat waves around it, hence
      // the else.
      EpisodeKindFlags[EpisodeKind::kFlatP] = 0;
    }
    if (LeadCount >= 3) CheckKindsInInferiorLeads();

    // Nothing above sets kFibrillation, so that flag counts only if it was set before the call.
    if (HasKind(EpisodeKind::kFlatP) || HasKind(EpisodeKind::kFibrillation)) {
      AcceptIfSteady(flat_around ? IntervalsAround() : IntervalsInside());
    }
  }

 private:
  // Strictly more than half: a run of 4 needs 3 cycles, and so does a run of 5.
  bool IsMostOfRun(int count) const { return 2 * count > run_.length; }

  // In a lead with the largest T waves cycle 1 never counts as free, and the test of `cycle` has
  // to come first so that BothPqLieClearOfT isn't asked about it.
  bool IsFreeOfT(int lead, int cycle) const {
    return !HasLargestTWaves(lead) || (cycle > 1 && BothPqLieClearOfT(pass_, lead, cycle));
  }

  // ---- The kind

  bool WeakPWavesKeepToOneSide() const {
    // Weak cycles have to fill more than half of one side and outnumber those of the other. With a
    // run of 4 in a pass of 12, 3 inside and 2 outside are enough. 3 inside and 4 outside are not,
    // as 4 is just half of the 8 others. The cycle right after the run counts as outside here.
    int inside = 0;
    int outside = 0;
    for (int cycle = 1; cycle <= Cikl[pass_]; ++cycle) {
      if (CycleType[pass_][cycle] == kExcludedCycle || wes[pass_][cycle] >= 1.2 * LeadSumLimit) continue;
      ++(cycle >= run_.first && cycle <= run_.Last() ? inside : outside);
    }
    return (2 * outside > others_ && outside > inside) || (IsMostOfRun(inside) && inside > outside);
  }

  /// The EpisodeKind that the PChangeMarks of the run speak for, 0 = none.
  int KindByMarks() const {
    // A lead votes for flat or taller waves only if no usable cycle contradicts it, while a vote
    // for negative waves tolerates small ones.
    int flat_leads = 0;
    int tall_leads = 0;
    int negative_leads = 0;
    for (const int lead : LeadsOfPass(pass_)) {
      // A sinus P wave may be negative in these.
      if (lead == kLeadAvr || lead == kLeadV1 || lead == kLeadV2) continue;
      const auto count_of = [&](int mark) {
        return CountAmong(inside_,
                          [&](int cycle) { return PChangeMarks[lead][cycle] == mark && IsFreeOfT(lead, cycle); });
      };
      const int small = count_of(PChange::kSmall);
      const int taller = count_of(PChange::kTaller);
      const int negative = count_of(PChange::kNegative);
      flat_leads += IsMostOfRun(small) && taller == 0 && negative == 0;
      tall_leads += IsMostOfRun(taller) && small == 0 && negative == 0;
      negative_leads += IsMostOfRun(negative) && taller == 0;
    }
    // Flat needs more than LeadLimit2 leads and no vote for another kind. The other two kinds need
    // only LeadLimit2, but must outvote each other, so a tie between them gives 0.
    if (flat_leads > LeadLimit2 && tall_leads == 0 && negative_leads == 0) return EpisodeKind::kFlatP;
    if (tall_leads >= LeadLimit2 && tall_leads > negative_leads) return EpisodeKind::kTallerP;
    return negative_leads >= LeadLimit2 && negative_leads > tall_leads ? EpisodeKind::kSupraventricular : 0;
  }

  // With 8 other cycles, 5 small P waves make a small lead; failing that, 3 others make a contrary
  // one. One contrary lead has to be outweighed by at least five small ones, and without contrary
  // leads one small lead is still needed.
  bool HasSmallPWavesAround() const {
    int small_leads = 0;
    int other_leads = 0;
    for (const int lead : LeadsOfPass(pass_)) {
      int small = 0;
      int other = 0;
      for (const int cycle : around_) {
        if (IsFreeOfT(lead, cycle))
          ++(CycleFormCodes[lead][cycle][EcgLeadCode::kPShape] == WaveCode::kSmallP ? small : other);
      }
      if (2 * small > others_) {
        ++small_leads;
      } else if (4 * other > others_) {
        ++other_leads;
      }
    }
    return other_leads <= LeadLimit2 && 4 * other_leads < small_leads;
  }

  /// In the open or in the T wave before.
  bool HasPWave(int lead, int cycle) const {
    // Noise raises both limits: at a level of 2 the wave has to be larger than 0.5, or the T wave
    // amplitude of the cycle before above 6. Cycle 1 has no cycle before it and can only pass by
    // its own wave.
    const PWave wave = PWaveOf(lead, cycle);
    const int in_t_wave = cycle > 1 ? int{CycleTAmplitude[lead][cycle - 1]} : 0;
    const bool believable = !HasLargestTWaves(lead) || (wave.pq > 0 && IsFreeOfT(lead, cycle)) || in_t_wave > 4;
    const int noise = AtrialActivityLevel[lead];
    return believable && (wave.size - 0.1 * noise > 0.3 || in_t_wave - noise > 4);
  }

  bool HasPWavesInside() const {
    int leads = 0;
    for (const int lead : LeadsOfPass(pass_)) {
      // A lead whose result has hardly any P wave gets no vote, whatever its single cycles show.
      if (PWaveOfResult(lead).size < 0.5) continue;
      leads += IsMostOfRun(CountAmong(inside_, [&](int cycle) { return HasPWave(lead, cycle); }));
    }
    return leads > LeadLimit2;
  }

  /// Whether II, III and aVF show P waves above `least_height` that come from the upper atria, in more cycles than half
  /// the run has.
  bool HasUprightPWaves(const std::vector<int>& cycles, double least_height) const {
    int leads = 0;
    for (const int lead : LeadsOfPass(pass_)) {
      if (lead != kLeadII && lead != kLeadIII && lead != kLeadAvf) continue;
      leads += IsMostOfRun(CountAmong(cycles, [&](int cycle) {
        const PWave wave = PWaveOf(lead, cycle);
        return IsAcceptedIn(lead, cycle) && wave.positive > wave.negative && wave.positive > least_height;
      }));
    }
    return leads >= (LeadCount <= 4 ? 1 : 2);
  }

  // The order counts: upright waves inside the run clear the supraventricular kind first, and a
  // refuted taller kind may then set it again.
  void CheckKindsInInferiorLeads() const {
    if (HasUprightPWaves(inside_, 0)) EpisodeKindFlags[EpisodeKind::kSupraventricular] = 0;
    // The taller P waves are those of the sinus node, and the rest of the record is the ectopic rhythm.
    if (HasKind(EpisodeKind::kTallerP) && !HasUprightPWaves(around_, 0.4)) {
      EpisodeKindFlags[EpisodeKind::kTallerP] = 0;
      EpisodeKindFlags[EpisodeKind::kSupraventricular] = 1;
    }
  }

  // ---- The rate

  bool IsBetweenConductedBeats(int cycle) const {
    // The limit on `cycle` is tested first because the next cycle is read as well.
    return cycle < kMaxCycles && CycleType[pass_][cycle] < kExcludedCycle &&
           CycleType[pass_][cycle + 1] < kExcludedCycle;
  }

  // Stops before the last cycle, whose interval already leads out of the run: n cycles give at
  // most n - 1 intervals.
  std::vector<int> IntervalsInside() const {
    std::vector<int> intervals;
    for (int cycle = run_.first; cycle < run_.Last(); ++cycle) {
      if (IsBetweenConductedBeats(cycle)) intervals.push_back(RRInterval[pass_][cycle]);
    }
    return intervals;
  }

  std::vector<int> IntervalsAround() const {
    std::vector<int> intervals;
    for (const int cycle : around_) {
      if (IsBetweenConductedBeats(cycle) && RRInterval[pass_][cycle] > 0) intervals.push_back(RRInterval[pass_][cycle]);
    }
    return intervals;
  }

  /// The intervals of the run have to keep to the mean of those given.
  void AcceptIfSteady(const std::vector<int>& intervals) const {
    // With a mean of 100, intervals from 90 to 111 pass and 112 fails. A single one outside
    // rejects the whole run, and then neither rates nor types change. If the run has no usable
    // interval of its own, a mean above 0 is enough.
    const IntervalStatistics statistics = StatisticsOf(intervals);
    const int mean = statistics.Mean();
    const auto keeps_to_mean = [&](int interval) { return 0.9 * interval <= mean && interval >= 0.9 * mean; };
    if (mean <= 0 || !std::ranges::all_of(IntervalsInside(), keeps_to_mean)) return;

    StoreEpisodeRates(statistics);
    for (const int cycle : run_.Cycles()) {
      if (CycleType[pass_][cycle] < kExcludedCycle) CycleType[pass_][cycle] = kMigrationCycle;
    }
  }

  int pass_;
  CycleRun run_;
  /// Number of the cycles that aren't in the run.
  int others_;
  /// Without excluded cycles. The cycle right after the run is in neither: it may still be in transition.
  std::vector<int> inside_;
  std::vector<int> around_;
};

}  // namespace

// A pass whose longest run is too short leaves the flags and cycle types as they were.
void FindAtrialEpisode(int pass) {
  const CycleRun run = LongestRunOfChangedP(pass);
  if (run.length >= kShortestEpisode) AtrialEpisode(pass, run).Classify();
}

}  // namespace ecg::p_waves
