#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "record_passes/trends/pass_findings.h"

namespace ecg {

// The event rules that are tested once, at the end of a pass, and leave their events for reports/alarm_lines.h.

/// 1 = the ventricular beats that were examined last have more than one QRS form.
RECORDED(Byte) PolymorphicEctopyFlag;

/// With ten ventricular extrasystoles or more in the last minute: renews PolymorphicEctopyFlag, and tests whether they
/// come with an ischaemic ST shift (rule 22) or behind alternating T waves (rule 21).
void TestEctopyRules();

/// Tests the longest pause of the pass (rules 25 and 26).
void TestPauseRules(const LongestInterval& pause);

}  // namespace ecg
