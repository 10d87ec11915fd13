#include "record_passes/alarms/sudden_rate_change.h"

#include "base/rounding.h"
#include "base/value_sum.h"
#include "monitoring/step_trends.h"
#include "record_passes/alarms/rule_events.h"
#include "record_passes/pass_position.h"
#include "record_passes/trends/rhythm_events.h"

namespace ecg {
namespace {

constexpr int kSuddenRise = 50;
constexpr double kSuddenFall = 0.6;

/// 0 or below = the step has none.
int RateOfStep(int step) { return step >= 1 && step <= kMaxTrendSteps ? int{TrendTable[step].HeartRate} : kNoTrend; }

ValueSum RatesOfSteps(int first, int last) {
  ValueSum rates;
  for (int step = first; step <= last; ++step) {
    if (RateOfStep(step) > 0) rates.Add(RateOfStep(step));
  }
  return rates;
}

/// Tells whether the step has a rate as it would have been before the jump.
bool HasOldRate(const SuddenChange& change, int step) {
  const int rate = RateOfStep(step);
  if (change.direction == RateChange::kRise) {
    return rate > 0 && rate < change.other_rate - kSuddenRise && rate < change.crossed_rate - 20;
  }
  return rate > change.other_rate * (5.0 / 3) && rate > change.crossed_rate + 10;
}

bool HasGoneBack(const SuddenChange& change, int start) {
  for (int step = start; step < PassStep; ++step) {
    if (HasOldRate(change, step) && HasOldRate(change, step + 1)) return true;
  }
  return false;
}

/// Tells whether the rate is still on its way to the crossed one.
bool IsApproaching(const SuddenChange& change, int step) {
  const int rate = RateOfStep(step);
  const int next = RateOfStep(step + 1);
  if (change.direction == RateChange::kRise) return rate > 0 && rate < change.crossed_rate && next - 1 > rate;
  return rate > change.crossed_rate && next < rate;
}

bool HasCrossed(const SuddenChange& change, int step) {
  if (change.direction == RateChange::kRise) return RateOfStep(step) >= change.crossed_rate;
  // A slow heart can leave a step without a beat.
  const int rate = RateOfStep(step) > 0 ? RateOfStep(step) : RateOfStep(step - 1);
  return rate > 0 && rate <= change.crossed_rate;
}

/// The last step before the crossing: from half a minute behind `start` to two and a half before it.
int StepBeforeCrossing(const SuddenChange& change, int start) {
  int step = start;
  while (step < start + 6 && IsApproaching(change, step)) ++step;
  while (step > 1 && step > start - 30 && HasCrossed(change, step)) --step;
  return step;
}

/// The start of a fitting rhythm around a jump that takes from one step to another; else the end of the latter.
int OnsetOfJump(CodeSet rhythms, int last_old_step, int last_step) {
  for (int event = RhythmEventList.count; event >= 1; --event) {
    const int onset = BeatOnset[RhythmEventList.beats[event]];
    if (onset <= (last_old_step - 2) * StepLength()) break;
    if (onset < (last_step + 2) * StepLength() && rhythms.Has(RhythmEventList.codes[event])) return onset;
  }
  return last_step * StepLength();
}

/// Compares the three steps behind this one with four steps before them, at a distance of up to half a minute.
std::optional<int> JumpBehind(const SuddenChange& change, int step) {
  const ValueSum after = RatesOfSteps(step + 1, step + 3);
  if (after.count == 0) return std::nullopt;
  for (int old_step = step; old_step >= step - 6 && old_step > 2; --old_step) {
    const ValueSum before = RatesOfSteps(old_step - 3, old_step);
    if (before.count < 2) continue;
    const bool jumps = change.direction == RateChange::kRise ? after.Mean() - kSuddenRise > before.Mean()
                                                             : after.Mean() < kSuddenFall * before.Mean();
    if (jumps) return OnsetOfJump(change.rhythms, old_step, step);
  }
  return std::nullopt;
}

}  // namespace

std::optional<int> HrTrendHolds(const SuddenChange& change) {
  constexpr int kSearchedSteps = 36;

  if (OnsetOfBeat(BeatCursor) <= SamplesOfMinutes(change.minutes)) return std::nullopt;
  const int start = PassStep - RoundHalfEven(kStepsPerMinute * change.minutes);
  if (start < 1 || HasGoneBack(change, start)) return std::nullopt;

  const int anchor = StepBeforeCrossing(change, start);
  for (int step = anchor; step > 1 && step > anchor - kSearchedSteps; --step) {
    if (const std::optional<int> onset = JumpBehind(change, step)) return onset;
  }
  return std::nullopt;
}

}  // namespace ecg
