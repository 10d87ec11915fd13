#include "record_analysis/beat_types/ectopic_cycles.h"

#include <algorithm>

#include "record_analysis/beat_types/beat_types.h"
#include "record_analysis/beat_types/ectopic_signs.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/p_waves/pacemaker_migration.h"
#include "record_analysis/p_waves/pp_interval.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/rhythm_terms.h"

namespace ecg {
namespace {

using namespace ectopy;
using rhythm::CyclesOfRecord;

// ---- Cycles that stay ventricular

bool BreaksRhythm(int pass, int cycle) {
  const int before = IntervalBefore(pass, cycle);
  const int after = IntervalAfter(pass, cycle);
  const int mean = RecordMeanRR;
  const int last = Cikl[pass];

  const bool pause_after_next = cycle < last - 1 && after < 0.92 * mean && IntervalAfter(pass, cycle + 1) > 1.05 * mean;
  const bool early =
      cycle > 1 && before < 0.9 * mean && (after > 1.08 * mean || before < 0.8 * mean || pause_after_next);
  const bool next_is_early = cycle < last && after < 0.8 * mean;
  const bool pause_follows = after > 1.15 * mean || before < 0.85 * after;
  return early || next_is_early || pause_follows;
}

/// A cycle that breaks the rhythm is an extrasystole, unless it is hardly early and delta waves explain its form.
bool IsExtrasystole(int pass, int cycle) {
  if (!BreaksRhythm(pass, cycle)) return false;
  if (RecordMeanRR - IntervalBefore(pass, cycle) > 20) return true;
  const int delta_waves = CountDeltaWaves(pass, cycle);
  const bool pre_excited = delta_waves >= LeadLimit5 || (delta_waves > LeadLimit2 && Dpq[pass][cycle] < dpq0 - 0.07) ||
                           (delta_waves >= LeadLimit4 && RecordHeartRate > 150);
  return !pre_excited;
}

/// Without its usual P wave the cycle isn't a sinus beat that was only conducted differently.
bool HasChangedP(int pass, int cycle) { return Mig10[pass][cycle] > (LeadCount > 4 ? 0 : 1); }

bool IsFollowedByLongerInterval(int pass, int cycle) {
  const int before = IntervalBefore(pass, cycle);
  const int after = IntervalAfter(pass, cycle);
  return before < 0.93 * after || (before < 1.03 * RecordMeanRR && after > 1.1 * before);
}

// ---- Cycles of changed conduction

/// Whether the P wave of the cycle keeps to the beat of those around it.
bool PWaveComesOnTime(int pass, int cycle) {
  const auto alike = [&](int other) {
    const int own = PPInterval[pass][cycle - 1];
    return own > 0.93 * PPInterval[pass][other] && 0.93 * own < PPInterval[pass][other];
  };
  return (cycle <= 2 || alike(cycle - 2)) && (cycle == 1 || cycle == Cikl[pass] || alike(cycle));
}

/// A ventricular extrasystole begins as slowly as a delta wave does. So delta waves count when the beat follows a P
/// wave that came on time, when the record is known for them, or when the rate hides the P waves.
bool IsPreExcited(int pass, int cycle, bool record_has_pre_excitation) {
  const int delta_waves = CountDeltaWaves(pass, cycle);
  const bool many = delta_waves >= LeadLimit4;
  const bool some = delta_waves >= LeadLimit2;
  const bool short_pq = Dpq[pass][cycle] < dpq0 - 0.01 && Dpq[pass][cycle] < 0.125;
  const bool too_fast_for_p_waves = RecordHeartRate > 150 && dpq0 == 0;
  const bool looks_pre_excited = many || (some && short_pq);
  if (looks_pre_excited && PWaveComesOnTime(pass, cycle)) return true;
  return (some && record_has_pre_excitation) || (many && too_fast_for_p_waves);
}

/// kOtherFormCycle when neither bundle branch seems blocked.
int BlockedBundleBranch(int pass, int cycle) {
  int right = 0;
  int left = 0;
  for (const int lead : LeadsOfPass(pass)) {
    if (!HasLateR(lead, cycle) || CycleParameters[lead][cycle][EcgParameter::kR] <= 1.8) continue;
    right += IsRightLead(lead);
    left += IsLeftLead(lead);
  }
  if (right > LeadLimit2) return kRightBundleBranchCycle;
  return left > 0 ? kLeftBundleBranchCycle : kOtherFormCycle;
}

/// The type of a cycle of another form that comes about in time.
int TypeByForm(int pass, int cycle, bool record_has_pre_excitation) {
  if (IsPreExcited(pass, cycle, record_has_pre_excitation)) return kPreExcitationCycle;
  if (IsFollowedByLongerInterval(pass, cycle)) return kOtherFormCycle;

  const int block = BlockedBundleBranch(pass, cycle);
  if (block == kOtherFormCycle && RepresentativeMatch[pass][cycle] == 1) return kOrdinaryCycle;
  if (Dpq[pass][cycle] < dpq0 - 0.025) return kShortPqCycle;
  return block == kOtherFormCycle ? kUnclearFormCycle : block;
}

// ---- One kind of changed conduction for the record

bool TakesPartInVote(int type) { return type >= kRightBundleBranchCycle && type <= kShortPqCycle; }

using TypeCounts = Table<int, kRightBundleBranchCycle, kShortPqCycle>;

/// kOtherFormCycle when no kind wins.
int WinnerOf(const TypeCounts& counts) {
  for (const int type : {kRightBundleBranchCycle, kLeftBundleBranchCycle}) {
    if (std::ranges::count_if(counts, [&](int count) { return count >= counts[type]; }) == 1) return type;
  }
  return counts[kPreExcitationCycle] > 0 ? kPreExcitationCycle : kOtherFormCycle;
}

/// Returns the winner.
int VoteOnConduction() {
  TypeCounts counts{};
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    if (TakesPartInVote(CycleType[pass][cycle])) ++counts[CycleType[pass][cycle]];
  }
  const int winner = WinnerOf(counts);
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    Byte& type = CycleType[pass][cycle];
    const bool is_ventricular_already = type == kShortPqCycle && winner == kOtherFormCycle;
    if (TakesPartInVote(type) && !is_ventricular_already) type = winner;
  }
  return winner;
}

/// In a record with pre-excitation, a late cycle with delta waves is one of those beats rather than an escape beat.
void AddLatePreExcitedCycles() {
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    if (cycle == 1 || CycleType[pass][cycle] != kOtherFormCycle) continue;
    const bool late = IntervalBefore(pass, cycle) > RecordMeanRR + 250 * dpq0;
    if (late && CountDeltaWaves(pass, cycle) > LeadLimit2) CycleType[pass][cycle] = kPreExcitationCycle;
  }
}

}  // namespace

void ClassifyEctopicCycles() {
  const std::vector<rhythm::Cycle> cycles = CyclesOfRecord();
  const bool record_has_pre_excitation =
      std::ranges::any_of(cycles, [](rhythm::Cycle at) { return at.In(CycleClass) == WideQrsKind::kPreExcitation; });

  for (const auto& [pass, cycle] : cycles) {
    if (CycleType[pass][cycle] != kOtherFormCycle || IsExtrasystole(pass, cycle) || HasChangedP(pass, cycle)) continue;
    if (ComesLate(pass, cycle)) {
      EcgResult.RecordCodes[EcgRecordCode::kVentricularEscape] = EscapeCodeOf(pass, cycle);
    } else {
      CycleType[pass][cycle] = TypeByForm(pass, cycle, record_has_pre_excitation);
    }
  }
  if (VoteOnConduction() == kPreExcitationCycle) AddLatePreExcitedCycles();

  const bool ventricular_cycles_left =
      std::ranges::any_of(cycles, [](rhythm::Cycle at) { return IsVentricularType(at.Type()); });
  EctopyState = ventricular_cycles_left ? 2 : 0;
}

}  // namespace ecg
