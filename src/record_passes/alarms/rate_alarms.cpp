/*
 * Compares the mean rates of windows from 2 to 60 minutes with the limits of the rate rules and
 * fires those that are due. Sudden changes need a trend with a known onset, and their event is
 * dated from it; lasting states are dated at the end of the block and repeated by time or when
 * they get worse. The current rhythm, AfOnsetFlag and the conduction choose the rules to be
 * tested, so these and the mean rates must be up to date before the call.
 */
#include "record_passes/alarms/rate_alarms.h"

#include <optional>

#include "monitoring/beat_pass.h"
#include "record_passes/alarms/recent_rates.h"
#include "record_passes/alarms/rhythm_minutes.h"
#include "record_passes/alarms/rule_events.h"
#include "record_passes/alarms/sudden_rate_change.h"
#include "record_passes/alarms/ventricular_alarms.h"
#include "record_passes/pass_position.h"
#include "record_passes/trends/rhythm_events.h"
#include "recording/monitoring_events.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

constexpr int kTachycardia2MinRule = 1;
constexpr int kTachycardia10MinRule = 2;
constexpr int kTachycardia30MinRule = 3;
constexpr int kFastFibrillationRule = 4;
constexpr int kFastTransientFibrillationRule = 5;
constexpr int kSuddenBradycardiaRule = 6;
constexpr int kHourOfBradycardiaRule = 7;
constexpr int kSlowFibrillationRule = 8;
constexpr int kSlowTransientFibrillationRule = 9;

/// Rhythms whose start may be that of a sudden change. A permanent fibrillation has none.
CodeSet SuddenRhythms() {
  constexpr CodeSet kRegular{kSupraventricularTachycardia, kSinusTachycardia, kAvRhythm};
  return AfOnsetFlag == 1 ? kNarrowTachycardias : kRegular;
}

/// The half-hour rules ask for more than 25 minutes of their rhythm.
bool FillsHalfHour(int rule, CodeSet rhythms) {
  return EpisodeMinutesInWindow(RuleMinutes[rule], rhythms).minutes > 25;
}

// A rate of 0 is no measurement; without this test it would pass for the slowest of all.
bool IsBelowLimit(int rule, int rate) { return rate > 0 && rate < RuleLimit[rule]; }

void TestSuddenTachycardia(int rule, int rate, int block) {
  if (rate <= RuleLimit[rule] || !IsRuleDue(rule, block)) return;
  const std::optional<int> onset =
      HrTrendHolds({RuleMinutes[rule], RateChange::kRise, RuleLimit[rule], rate, SuddenRhythms()});
  // The mean of 30 minutes could be raised by a short, very fast stretch, so this rule also wants
  // the rhythm to fill the window.
  if (!onset || (rule == kTachycardia30MinRule && !FillsHalfHour(rule, kNarrowTachycardias))) return;
  FireRateRule(rule, rate, EndOfRuleDuration(rule, *onset));
}

void TestSuddenBradycardia(int rule, int rate, int block) {
  if (!IsBelowLimit(rule, rate) || !IsRuleDue(rule, block)) return;
  // The lower rate goes before the higher one, as for a rise: with a limit of 40 and a rate of 35
  // it is 35, 40, and for a rise from 120 to 130 it is 120, 130.
  const std::optional<int> onset =
      HrTrendHolds({RuleMinutes[rule], RateChange::kFall, rate, RuleLimit[rule], SuddenRhythms()});
  if (onset) FireRateRule(rule, rate, EndOfRuleDuration(rule, *onset));
}

// A lasting state is reported again after the rule's duration, or after half of it when it has got worse.

bool IsFastAnew(int rule, int rate, int block) {
  // After an event at 140 a rate of 155 is worse, 150 is not. Without an earlier value any rate
  // would look worse, hence the test for zero.
  const bool is_worse = RuleValue[rule] > 0 && rate > 1.1 * RuleValue[rule];
  return (rate > RuleLimit[rule] && IsRuleDue(rule, block)) || (is_worse && IsRuleHalfDue(rule, block));
}

bool IsSlowAnew(int rule, int rate, int worsening, int block) {
  // Here the margin is in beats: after 40 with a margin of 2, a rate of 37 is worse and 38 is not.
  // An earlier value of 0 can't be undercut, so it needs no test.
  const bool is_worse = rate > 0 && rate < RuleValue[rule] - worsening;
  return (IsBelowLimit(rule, rate) && IsRuleDue(rule, block)) || (is_worse && IsRuleHalfDue(rule, block));
}

void FireAtBlockEnd(int rule, int rate, int block) { FireRateRule(rule, rate, block * PortionLength); }

void TestFibrillationRates(int block) {
  if (IsFastAnew(kFastFibrillationRule, MeanRate15Min, block)) {
    FireAtBlockEnd(kFastFibrillationRule, MeanRate15Min, block);
  }
  if (IsSlowAnew(kSlowFibrillationRule, MeanRate10Min, 2, block)) {
    FireAtBlockEnd(kSlowFibrillationRule, MeanRate10Min, block);
  }
}

void TestTransientFibrillation(int block) {
  if (IsFastAnew(kFastTransientFibrillationRule, MeanRate30Min, block) &&
      FillsHalfHour(kFastTransientFibrillationRule, kFibrillationRhythm)) {
    FireAtBlockEnd(kFastTransientFibrillationRule, MeanRate30Min, block);
  }
  // The fibrillation may have begun up to almost 400 samples after the start of the hour and still
  // counts as filling it.
  const bool has_lasted_an_hour = CurrentRhythm == kFibrillationRhythm &&
                                  (block - kBlocksPerHour) * PortionLength + 400 > OnsetOfBeat(CurrentRhythmBeat);
  if (has_lasted_an_hour && !IsNightBlock(block) &&
      IsSlowAnew(kSlowTransientFibrillationRule, MeanRate60Min, 3, block)) {
    FireAtBlockEnd(kSlowTransientFibrillationRule, MeanRate60Min, block);
  }
}

void TestSupraventricularRules(int block) {
  TestSuddenTachycardia(kTachycardia2MinRule, MeanRate2Min, block);
  TestSuddenTachycardia(kTachycardia10MinRule, MeanRate10Min, block);
  TestSuddenTachycardia(kTachycardia30MinRule, MeanRate30Min, block);
  if (CurrentRhythm == kFibrillationRhythm) TestFibrillationRates(block);
  // Not an alternative to the line above: during a transient fibrillation both sets of rules are
  // tested.
  if (AfOnsetFlag == 1) TestTransientFibrillation(block);
  // Changed conduction is left to TestSlowChangedConduction, which judges the same 10-minute mean
  // by a limit of its own; the two conditions exclude each other.
  if (ConductionState <= kNormalConduction) TestSuddenBradycardia(kSuddenBradycardiaRule, MeanRate10Min, block);
  if (!IsNightBlock(block) && IsSlowAnew(kHourOfBradycardiaRule, MeanRate60Min, 3, block)) {
    FireAtBlockEnd(kHourOfBradycardiaRule, MeanRate60Min, block);
  }
}

void TestSlowChangedConduction(int block) {
  if (ConductionState > kNormalConduction && !IsNightBlock(block) &&
      IsBelowLimit(kWideBradycardiaRule, MeanRate10Min) && IsRuleDue(kWideBradycardiaRule, block)) {
    FireAtBlockEnd(kWideBradycardiaRule, MeanRate10Min, block);
  }
}

}  // namespace

// A wide rhythm skips all the supraventricular rules, even the hour of bradycardia. The other two
// tests run in any rhythm.
void AddMeanHrToAlarmLines(int block) {
  if (!kWideRhythms.Has(CurrentRhythm)) TestSupraventricularRules(block);
  TestSlowChangedConduction(block);
  TestVentricularRules(block);
}

}  // namespace ecg
