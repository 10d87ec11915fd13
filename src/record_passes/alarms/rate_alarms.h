#pragma once

namespace ecg {

// The event rules on heart rate and ventricular rhythm. First the mean rates of the latest minutes are held against the
// limits of rules 1 to 9 and 18, then the latest ventricular episode against rules 10 to 18 and 36
// (ventricular_alarms.h). A rule that holds leaves its event in RuleState and the tables beside it; whether that
// becomes an alarm line is decided later.

/// Tests the rules at BeatCursor, a beat of `block`: at the end of a pass, and where a rhythm ends, while CurrentRhythm
/// is still that one.
void AddMeanHrToAlarmLines(int block);

}  // namespace ecg
