#include "record_analysis/beat_types/ventricular_episodes.h"

#include <algorithm>
#include <vector>

#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/beat_types/ectopic_signs.h"
#include "record_analysis/beat_types/episodes.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/cycles/record_heart_rates.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/conduction_block.h"
#include "record_analysis/rhythm/rhythm_terms.h"

namespace ecg {
namespace {

using namespace ectopy;

/// A run with shorter intervals (above 180 a minute) is a tachycardia whatever its form.
constexpr int kShortestConductedInterval = 83;

class VentricularEpisode {
 public:
  VentricularEpisode(int pass, CycleRun run) : pass_(pass), run_(run) {}

  void Classify() const {
    const int interval = SecondShortestInterval();
    if (interval == kNoShortestInterval) return;
    Single& rate = ResultValue(EcgParameter::kEpisodeRate);
    rate = std::max<float>(rate, RatePerMinute(interval));
    NoteEscapeStart();

    const int conduction = interval >= kShortestConductedInterval && CanBeConducted() ? ChangedConduction() : 0;
    if (conduction != 0) {
      EpisodeKindFlags[conduction] = 1;
      MarkCyclesOfForm(conduction);
      return;
    }
    const int aberrant = Count([&](int cycle) { return CycleType[pass_][cycle] == kAberrantCycle; });
    EpisodeKindFlags[3 * aberrant >= run_.length ? EpisodeKind::kAberrant : EpisodeKind::kVentricular] = 1;
    for (const int cycle : run_.Cycles()) CycleType[pass_][cycle] = kVentricularEpisodeCycle;
  }

 private:
  int Count(const auto& holds_for_cycle) const {
    return static_cast<int>(std::ranges::count_if(run_.Cycles(), holds_for_cycle));
  }

  /// The shortest one may be an error, so it only counts when there is no other.
  int SecondShortestInterval() const {
    std::vector<int> intervals;
    for (int cycle = run_.first; cycle < run_.Last(); ++cycle) {
      const int interval = IntervalAfter(pass_, cycle);
      if (interval > 0 && interval < kNoShortestInterval) intervals.push_back(interval);
    }
    if (intervals.empty()) return kNoShortestInterval;
    std::ranges::sort(intervals);
    return intervals[intervals.size() > 1 ? 1 : 0];
  }

  void NoteEscapeStart() const {
    if (!ComesLate(pass_, run_.first) || CycleType[pass_][run_.first - 1] != kOrdinaryCycle) return;
    EcgResult.RecordCodes[EcgRecordCode::kEscapeBeats] = EscapeBeats::kSingle;
    CheckConductionBlock(pass_, run_.first);
  }

  /// Conducted beats have P waves, unless the atria fibrillate, and don't all outrun the record's rhythm.
  bool CanBeConducted() const {
    const int without_p =
        Count([&](int cycle) { return wes[pass_][cycle] < 1.2 * LeadSumLimit || Dpq[pass_][cycle] > 0.3; });
    if (!rhythm::Found(RhythmFinding::kFibrillation) && 2 * without_p > run_.length) return false;

    const int in_time = Count([&](int cycle) {
      const int before = IntervalBefore(pass_, cycle);
      const bool slow = before > 0.95 * RecordMeanRR || (before > 160 && before > 0.95 * IntervalAfter(pass_, cycle));
      return cycle > run_.first && slow;
    });
    return in_time > 0.2 * (run_.length - 1);
  }

  bool IsPreExcited(int cycle) const { return CountDeltaWaves(pass_, cycle) >= LeadLimit5; }

  /// Whether a lead over the blocked ventricle shows a late R; in a `typical` one the T wave points downwards too.
  bool ShowsBlock(int cycle, int kind, bool typical) const {
    return std::ranges::any_of(LeadsOfPass(pass_), [&](int lead) {
      const auto& values = CycleParameters[lead][cycle];
      const bool over_ventricle = kind == EpisodeKind::kRightBundleBranch ? IsRightLead(lead) : IsLeftLead(lead);
      const bool inverted_t = values[EcgParameter::kNegativeT] > values[EcgParameter::kPositiveT];
      return over_ventricle && HasLateR(lead, cycle) && (inverted_t || !typical);
    });
  }

  /// The EpisodeKind that the forms show, 0 = none.
  int ChangedConduction() const {
    if (2 * Count([&](int cycle) { return IsPreExcited(cycle); }) > run_.length) return EpisodeKind::kPreExcitation;

    const int with_changed_p = Count([&](int cycle) { return Mig10[pass_][cycle] > 0; });
    if (!rhythm::Found(RhythmFinding::kFibrillation) && 3 * with_changed_p >= run_.length) return 0;
    for (const int kind : {EpisodeKind::kLeftBundleBranch, EpisodeKind::kRightBundleBranch}) {
      if (2 * Count([&](int cycle) { return ShowsBlock(cycle, kind, /*typical=*/false); }) >= run_.length) return kind;
    }
    return 0;
  }

  /// The cycles that look like the first two typical ones get the CycleType of the kind.
  void MarkCyclesOfForm(int kind) const {
    FormTemplates templates(pass_);
    for (const int cycle : run_.Cycles()) {
      const bool typical =
          kind == EpisodeKind::kPreExcitation ? IsPreExcited(cycle) : ShowsBlock(cycle, kind, /*typical=*/true);
      if (typical) templates.Offer(cycle);
    }
    for (const int cycle : run_.Cycles()) {
      if (templates.Match(cycle)) CycleType[pass_][cycle] = kind;
    }
  }

  int pass_;
  CycleRun run_;
};

void ClassifyRuns(int pass) {
  CycleRun run;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    const bool other_form = CycleType[pass][cycle] >= kOtherFormCycle;
    if (other_form) run.Extend(cycle);
    if (other_form && cycle < Cikl[pass]) continue;
    if (run.length >= kShortestEpisode) VentricularEpisode(pass, run).Classify();
    run = {};
  }
}

/// The highest kind of changed conduction that an episode has, 0 = none.
int ChangedConductionOfRecord() {
  for (int kind = EpisodeKind::kPreExcitation; kind >= EpisodeKind::kRightBundleBranch; --kind) {
    if (EpisodeKindFlags[kind] != 0) return kind;
  }
  return 0;
}

/// Only some leads show a changed conduction, and a pass may have none of them. Its wide cycles take the kind that
/// another pass found, unless they are much faster than a regular rhythm around them.
void ShareConductionAmongPasses() {
  const int kind = ChangedConductionOfRecord();
  const bool has_other_episodes =
      EpisodeKindFlags[EpisodeKind::kAberrant] != 0 || EpisodeKindFlags[EpisodeKind::kVentricular] != 0;
  if (kind == 0 || !has_other_episodes) return;
  const bool irregular_rhythm = rhythm::FoundAnyOf(
      {RhythmFinding::kDoubtfulFlutter, RhythmFinding::kFibrillation, RhythmFinding::kIrregularFlutter});

  for (int pass = 1; pass <= PassCount; ++pass) {
    std::vector<int> wide_cycles;
    IntervalStatistics intervals;
    for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
      if (CycleType[pass][cycle] != kAberrantCycle && CycleType[pass][cycle] != kVentricularEpisodeCycle) continue;
      wide_cycles.push_back(cycle);
      intervals.Add(IntervalAfter(pass, cycle));
    }
    if (!irregular_rhythm && intervals.Mean() <= 0.7 * PassMeanRR[pass]) continue;
    for (const int cycle : wide_cycles) CycleType[pass][cycle] = kind;
  }
}

}  // namespace

void FindVentricularEpisodes() {
  for (int pass = 1; pass <= PassCount; ++pass) ClassifyRuns(pass);
  if (PassCount > 1) ShareConductionAmongPasses();
}

}  // namespace ecg
