#pragma once

namespace ecg {

/// Forgets the events of the pass before.
void ClearRuleEvents();

/// Settles the events that the rules (monitoring_events.h) have left in this pass. One that a graver event hides is
/// dropped; the others count as reported, and with AdaptThresholds move their limit. They get their lines when one of
/// them is worth an alarm by itself.
void AddAlarmLines();

}  // namespace ecg
