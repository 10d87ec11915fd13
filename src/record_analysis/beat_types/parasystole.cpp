/*
 * Decides whether the origin of the ventricular cycles is rewritten as a doubtful or a definite
 * parasystole. LookForParasystole first demands one form and a sign of loose coupling, then
 * measures how far the coupling intervals scatter, and last tests whether the intervals between
 * the beats of the focus fit one period. It reads the record codes, CycleType, RevertState and
 * EctopyState, so these must be set before the call. When no condition is met, the origin keeps
 * its earlier value.
 */
#include "record_analysis/beat_types/parasystole.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/beat_types/ectopic_signs.h"
#include "record_analysis/beat_types/episodes.h"
#include "record_analysis/record_setup.h"
#include "recording/ecg_result.h"

namespace ecg::ectopy {
namespace {

// Starts at cycle 2, the first one with a beat before it.
std::vector<int> CouplingIntervals(int pass) {
  std::vector<int> intervals;
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    if (IsVentricularType(CycleType[pass][cycle])) intervals.push_back(IntervalBefore(pass, cycle));
  }
  return intervals;
}

// With a mean of 100, the intervals 80, 100 and 120 have two that deviate by 15 or more. That
// passes the share of 0.4, and the minimum number too if RecordTenSecondUnits is 1.
bool AreScattered(const std::vector<int>& intervals) {
  const IntervalStatistics statistics = StatisticsOf(intervals);
  const int mean = statistics.Mean();
  const auto deviating =
      std::ranges::count_if(intervals, [&](int interval) { return std::abs(mean - interval) >= 15; });
  return deviating >= 2 * RecordTenSecondUnits && deviating >= 0.4 * statistics.count;
}

/// From each cycle that may come from the focus to the next one. A focus in the left ventricle gives beats like those
/// of a right bundle branch block.
std::vector<int> IntervalsOfFocus(int pass) {
  std::vector<int> intervals;
  for (int cycle = 1, since_last = 0, seen = 0; cycle <= Cikl[pass]; ++cycle) {
    const int type = CycleType[pass][cycle];
    if (IsVentricularType(type) || type == kRightBundleBranchCycle) {
      // The first beat of the focus only starts the measurement, as the time before it is no
      // interval of the focus.
      if (seen++ > 0) intervals.push_back(since_last);
      since_last = 0;
    }
    // Added for cycles of other types too, and after the reset: with focus beats at cycles 2 and
    // 5, the intervals after 2, 3 and 4 are summed.
    since_last += IntervalAfter(pass, cycle);
  }
  return intervals;
}

/// A discharge of the focus stays unseen when the ventricles have just beaten, so up to two may be missing.
bool IsMultipleOf(int interval, int period) {
  // For a period of 100 this accepts values below 110, between 180 and 220, and between 270 and
  // 330. The first range needs no lower limit because the period is the shortest interval. The
  // fixed limits of 60 and 70 narrow the ranges for long periods.
  const bool once = interval < 1.1 * period;
  const bool twice = 1.8 * period < interval && interval < 2.2 * period && std::abs(interval - 2 * period) < 60;
  const bool thrice = 2.7 * period < interval && interval < 3.3 * period && std::abs(interval - 3 * period) < 70;
  return once || twice || thrice;
}

bool KeepsOwnBeat(int pass) {
  const std::vector<int> intervals = IntervalsOfFocus(pass);
  // A single interval would always be a multiple of itself.
  if (intervals.size() < 2) return false;
  const int period = std::ranges::min(intervals);
  return period < kNoShortestInterval &&
         std::ranges::all_of(intervals, [&](int interval) { return IsMultipleOf(interval, period); });
}

}  // namespace

void LookForParasystole(int pass, bool has_fusion_beats) {
  SmallInt& origin = EcgResult.RecordCodes[EcgRecordCode::kVentricularOrigin];
  const bool one_form = EcgResult.RecordCodes[EcgRecordCode::kVentricularForms] < 2;
  // Must be read before the origin is overwritten below, since `origin` refers to the record code
  // itself.
  const bool loosely_coupled = origin == EctopyOrigin::kSeveralPlaces || has_fusion_beats ||
                               EcgResult.RecordCodes[EcgRecordCode::kVentricularEscape] == EscapeBeats::kSingle;
  if (!one_form || !loosely_coupled) return;

  const std::vector<int> coupling = CouplingIntervals(pass);
  const auto count = static_cast<int>(coupling.size());
  if (count < 2 * RecordTenSecondUnits) {
    if (has_fusion_beats) origin = EctopyOrigin::kDoubtfulParasystole;
    return;
  }
  const bool meets_p_waves = has_fusion_beats || RevertState > 0;
  // Two intervals say little about scatter, so they need a further sign of independence from the
  // atria.
  if ((count == 2 && !meets_p_waves) || !AreScattered(coupling)) return;

  if (meets_p_waves || EctopyState == ExtrasystolePattern::kBigeminy) origin = EctopyOrigin::kDoubtfulParasystole;
  // Comes last so that a proven period overrides the doubtful grade.
  if (KeepsOwnBeat(pass)) origin = EctopyOrigin::kParasystole;
}

}  // namespace ecg::ectopy
