/*
 * Takes the longest run of early or aberrant cycles in each pass, measures its intervals, names
 * the kind of episode and then rewrites the types of its cycles. The order matters: the rates and
 * the kind come from the original types, and the marking reads the flag that was set just before
 * it. EpisodeKindFlags belong to the record, not to a pass, so a flag set earlier also affects the
 * marking in later passes.
 */
#include "record_analysis/beat_types/supraventricular_episodes.h"

#include <algorithm>
#include <vector>

#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/beat_types/ectopic_signs.h"
#include "record_analysis/beat_types/episodes.h"
#include "record_analysis/cycle_parameters.h"

namespace ecg {
namespace {

using namespace ectopy;

// Only an ordinary cycle ends a run. Other types neither extend nor end it, which lets a
// ventricular or excluded cycle lie between two premature ones.
CycleRun LongestSupraventricularRun(int pass) {
  LongestRunSearch search;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    const int type = CycleType[pass][cycle];
    if (type == kPrematureCycle || type == kAberrantCycle) search.Extend(cycle);
    if (type == kOrdinaryCycle) search.End();
  }
  return search.Longest();
}

std::vector<int> UsableIntervals(int pass, const CycleRun& run) {
  std::vector<int> intervals;
  // Stops before the last cycle, whose following interval leads out of the run.
  for (int cycle = run.first; cycle < run.Last(); ++cycle) {
    // An excluded cycle spoils the interval on either side of it.
    if (CycleType[pass][cycle] == kExcludedCycle || CycleType[pass][cycle + 1] == kExcludedCycle) continue;
    if (IntervalAfter(pass, cycle) > 0) intervals.push_back(IntervalAfter(pass, cycle));
  }
  return intervals;
}

/// Whether a good share of the cycle's P waves is one of several atrial waves.
bool ShowsAtrialWaves(int pass, int cycle) {
  // Sums the P values instead of counting leads, so leads with a large P weigh more. Sums of 1.0
  // among waves and 1.5 alone give true, as 1.0 exceeds 0.75; without an accepted lead the answer
  // is false.
  float among_waves = 0;
  float alone = 0;
  for (const int lead : LeadsOfPass(pass)) {
    if (!IsAcceptedIn(lead, cycle)) continue;
    const int waves = CycleFormCodes[lead][cycle][EcgLeadCode::kFibrillation];
    const bool has_waves = waves == WaveCode::kExtraP || waves == WaveCode::kSmallWaves ||
                           waves == WaveCode::kMarkedWaves || waves == WaveCode::kRegularLargeWaves;
    (has_waves ? among_waves : alone) += CycleParameters[lead][cycle][EcgParameter::kP];
  }
  return among_waves > 0.5F * alone;
}

int KindOfEpisode(int pass, const CycleRun& run, const std::vector<int>& intervals, int mean) {
  // With a mean of 100, intervals below 60 or from 167 up are irregular: the same ratio in both
  // directions.
  const auto irregular =
      std::ranges::count_if(intervals, [&](int interval) { return interval * 0.6 > mean || interval < mean * 0.6; });
  const auto with_waves = std::ranges::count_if(run.Cycles(), [&](int cycle) { return ShowsAtrialWaves(pass, cycle); });
  // Tested before aberrancy, so fibrillation wins when both apply. A run of four needs two
  // irregular intervals and two cycles with atrial waves.
  if (2 * irregular >= run.length && 2 * with_waves >= run.length) return EpisodeKind::kFibrillation;
  const bool aberrant =
      std::ranges::any_of(run.Cycles(), [&](int cycle) { return CycleType[pass][cycle] == kAberrantCycle; });
  return aberrant ? EpisodeKind::kAberrant : EpisodeKind::kSupraventricular;
}

bool LooksConducted(int pass, int cycle, int mean_interval) {
  if (RepresentativeMatch[pass][cycle] == 1) return true;
  const ShapeDifference difference = CompareCycleShape(pass, cycle);
  // With too few similar leads, the absence of changed ones proves nothing.
  if (difference.similar_leads <= 2) return false;
  if (difference.changed_leads == 0) return true;

  const bool narrow = CycleQrsSeconds(pass, cycle) < 1.2 * OrdinaryQrsMean;
  // With a mean of 80, the next beat must follow in less than 96 and the previous one lie more
  // than 64 back.
  const bool in_time =
      IntervalAfter(pass, cycle) < 1.2 * mean_interval && IntervalBefore(pass, cycle) > 0.8 * mean_interval;
  return difference.changed_leads == 1 && difference.score <= 6 && (narrow || in_time);
}

void MarkCyclesOfEpisode(int pass, const CycleRun& run, int mean_interval) {
  for (const int cycle : run.Cycles()) {
    Byte& type = CycleType[pass][cycle];
    // Aberrant cycles keep their type unless an aberrant episode is flagged. A cycle that becomes
    // aberrant in the branch below also stays so, as each cycle is visited once.
    if (type == kPrematureCycle || (type == kAberrantCycle && EpisodeKindFlags[EpisodeKind::kAberrant] != 0)) {
      type = kMigrationCycle;
    } else if (IsVentricularType(type) && LooksConducted(pass, cycle, mean_interval)) {
      type = kAberrantCycle;
    }
  }
}

}  // namespace

void FindSupraventricularEpisodes() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    const CycleRun run = LongestSupraventricularRun(pass);
    if (run.length < kShortestEpisode) continue;
    const std::vector<int> intervals = UsableIntervals(pass, run);
    // One interval can't show whether the rhythm is regular, so such a run leaves flags, rates and
    // types untouched.
    if (intervals.size() < 2) continue;

    const IntervalStatistics statistics = StatisticsOf(intervals);
    StoreEpisodeRates(statistics);
    EpisodeKindFlags[KindOfEpisode(pass, run, intervals, statistics.Mean())] = 1;
    MarkCyclesOfEpisode(pass, run, statistics.Mean());
  }
}

}  // namespace ecg
