/*
 * Gives the rule tests their common arithmetic: whether a rule is due again, clean intervals,
 * whole rates and T wave alternation, and it stores the events they find. Firing a rule leaves
 * RuleLastBlock alone, so IsRuleDue answers the same before and after it.
 */
#include "record_passes/alarms/rule_events.h"

#include <algorithm>
#include <utility>

#include "base/rounding.h"
#include "record_passes/pass_position.h"
#include "record_passes/stored_beats.h"
#include "recording/monitoring_events.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

bool HaveBlocksPassed(int rule, int block, float blocks) {
  return static_cast<float>(block) > static_cast<float>(RuleLastBlock[rule]) + blocks;
}

}  // namespace

int SamplesOfMinutes(float minutes) {
  return RoundHalfEven(static_cast<float>(kBlocksPerMinute * PortionLength) * minutes);
}

bool IsRuleDue(int rule, int block) { return HaveBlocksPassed(rule, block, kBlocksPerMinute * RuleMinutes[rule]); }

// A block is half a minute, so the minutes taken as a number of blocks are half the duration.
bool IsRuleHalfDue(int rule, int block) { return HaveBlocksPassed(rule, block, RuleMinutes[rule]); }

int EndOfRuleDuration(int rule, int onset) { return onset + SamplesOfMinutes(RuleMinutes[rule]); }

ValueSum CleanIntervalsBetween(int first, int last) {
  ValueSum intervals;
  // An interval belongs to the beat that ends it, so the one before `first` stays out and
  // adjoining ranges share none.
  for (int beat = first + 1; beat <= last; ++beat) {
    if (IsCleanInterval(beat)) intervals.Add(BeatRR[beat]);
  }
  return intervals;
}

// 49.7 gives 49, but 59.6 gives 60.
int WholeRate(double rate) { return rate < 50 ? static_cast<int>(rate) : RoundHalfEven(rate); }

bool TWavesAlternate(int last_beat, bool (*is_comparable)(int beat)) {
  int changes = 0;
  for (int beat = std::max(last_beat - 14, 1); beat <= last_beat; ++beat) {
    if (is_comparable(beat) && BeatRepolarizationChange[beat] > 18) ++changes;
  }
  // Near the start of the recording, fewer than nine beats can't reach this.
  return changes >= 9;
}

std::string MeanRateText(int rate) { return " Ср. ЧСС " + std::to_string(rate) + " уд/мин"; }

void FireRule(int rule, int position, std::string detail) {
  RuleState[rule] = kRuleFired;
  RuleEventSample[rule] = position;
  RuleDetail[rule] = std::move(detail);
}

void FireRateRule(int rule, int rate, int position) {
  FireRule(rule, position, MeanRateText(rate));
  RuleValue[rule] = rate;
}

}  // namespace ecg
