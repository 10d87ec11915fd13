/*
 * Turns the events that the rules have left in RuleState into lines of the conclusion.
 * AddAlarmLines goes over the rules twice: first it hides what a graver event covers and books the
 * rest as reported, then it words what is left, if at least one event justifies an alarm.
 * RuleLimit and RuleLastBlock outlast the pass, so what is booked here decides what later passes
 * report.
 */
#include "record_passes/reports/alarm_lines.h"

#include <algorithm>
#include <string>

#include "base/rounding.h"
#include "base/saturation.h"
#include "monitoring/beat_pass.h"
#include "record_passes/pass_position.h"
#include "record_passes/reports/conclusion_record.h"
#include "record_passes/st_episodes/st_alarms.h"
#include "recording/monitoring_events.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

bool IsOnFastRate(int rule) { return rule <= 5 || (rule >= 10 && rule <= 15) || rule == 36; }
bool IsOnSlowRate(int rule) { return (rule >= 6 && rule <= 9) || rule == 18; }
bool IsOnEctopy(int rule) { return rule == 21 || rule == 22; }
bool IsOnPause(int rule) { return rule >= 25 && rule <= 27; }
bool IsOnSt(int rule) { return rule >= 31 && rule <= 35; }

/// An event that is hidden itself still hides others.
void HideBehindGraverEvents(int rule) {
  for (const int graver : EventRules[rule].SuppressedBy) {
    if (graver == 0) continue;
    if (RuleState[graver] > 0) {
      // An event reported at block 40 hides this one in passes that end at block 42 or before;
      // from 43 on it no longer does.
      RuleState[rule] = kHiddenByEvent;
    } else if (RuleLastBlock[graver] > 0 && PassEndBlock - RuleLastBlock[graver] <= 2) {
      RuleState[rule] = kHiddenByRecentEvent;
    }
  }
}

/// A limit first jumps just beyond the event, as far as its bound allows; from there on it moves a step with each one.
int AdaptedLimit(int rule) {
  const int limit = RuleLimit[rule];
  const int bound = RuleLimitBound[rule];
  const int value = RuleValue[rule];
  // With a step of 5 and a bound of 150, a rate of 130 sets the limit to 135 and one of 148 sets
  // it to 150. Once the limit stands at the bound, the next event makes it 155.
  if (IsOnFastRate(rule)) return limit >= bound ? limit + Uv_css : std::min(value + Uv_css, bound);
  if (IsOnSlowRate(rule)) return limit <= bound ? limit - Um_css : std::max(value - Um_css, bound);
  if (IsOnEctopy(rule)) return limit >= bound ? RoundHalfEven(limit * 1.15) : std::min(value + 2, bound);
  // Ties go to the even number: a pause of 2.5 s gives 2 + 1 = 3, if the bound allows it.
  if (IsOnPause(rule)) return limit >= bound ? limit + 1 : std::min(RoundHalfEven(RulePauseSeconds[rule]) + 1, bound);
  return limit;
}

void NoteAsReported(int rule) {
  // Twenty extrasystoles a minute are an event whatever the limit, which can so grow without end.
  if (AdaptThresholds != 0) RuleLimit[rule] = Saturated16(AdaptedLimit(rule));
  RuleLastBlock[rule] = PassEndBlock;
  if (IsOnSt(rule)) {
    LastStAlarmBlock = PassEndBlock;
    LastStAlarmRule = rule;
  }
}

/// Since the start of the recording.
std::string TimeText(int position) { return HoursMinutesSeconds(std::max(position, 0) / (PortionLength / 30)); }

std::string LineOfEvent(int rule) {
  return std::to_string(rule) + "= " + TimeText(RuleEventSample[rule]) + "   " + std::string(EventRules[rule].Text) +
         RuleDetail[rule];
}

}  // namespace

void ClearRuleEvents() {
  RuleState.Fill(0);
  RuleEventSample.Fill(0);
}

void AddAlarmLines() {
  bool worth_an_alarm = false;
  for (int rule = 1; rule <= kEventRules; ++rule) {
    if (RuleState[rule] <= 0) continue;
    HideBehindGraverEvents(rule);
    if (RuleState[rule] != kRuleFired) continue;
    NoteAsReported(rule);
    // With QuietMode set, whatever is reported is enough for an alarm; without it a rule of Kind 0
    // is needed.
    if (QuietMode != 0 || EventRules[rule].Kind == 0) worth_an_alarm = true;
  }
  if (!worth_an_alarm) return;

  for (int rule = 1; rule <= kEventRules; ++rule) {
    if (RuleState[rule] != kRuleFired) continue;
    if (ConclusionHasRoom()) AddConclusionLine(LineOfEvent(rule), kOrdinaryLine);
    // Emptied even if the line found no room, so that the detail doesn't end up in the rule's next
    // event.
    RuleDetail[rule].clear();
  }
}

}  // namespace ecg
