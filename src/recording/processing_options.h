#pragma once

#include <string>

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

/// Working directory of the recording, ending in "/".
RECORDED(std::string) WorkDirectory;
/// Directory of the conclusion rules, ending in "/".
RECORDED(std::string) RuleDirectory;

/// 1 once a stage has found that the analysis can't go on. The later stages then don't run.
RECORDED(Byte) AbortFlag;
/// 1 once a recording is completely set up. Until then no portion is accepted: its beats would be searched with
/// thresholds of 0.
RECORDED(Byte) MonitoringReady;
/// 2 = monitoring, always. 0 would be the later processing of a whole recording, 1 other ST thresholds.
RECORDED(Byte) OnlineMode;
inline bool IsMonitoring() { return OnlineMode != 0; }
/// Work mode of the record analysis, always 4: an analysis that fails leaves no text.
RECORDED(Byte) WorkMode;
inline constexpr int kMonitoringMode = 4;
/// 1 = the passes over the stored beats take the recording in parts, and word a conclusion on each. No call of the host
/// sets it, nor any of the next four.
RECORDED(Byte) TextLogOn;
inline bool PassesTakeParts() { return TextLogOn != 0; }
/// 1 = their lines are alarms, by the event rules (monitoring_events.h).
RECORDED(Byte) AlarmMode;
/// 1 = every event gets its alarm line, also one that isn't worth an alarm by itself.
RECORDED(Byte) QuietMode;
/// 1 = the limit of an event rule moves on after each of its alarms.
RECORDED(Byte) AdaptThresholds;
/// 1 = the conclusions and the ST episodes are also kept in files.
RECORDED(Byte) ConclusionFileFlag;
/// 1 would keep user messages from ShowMessageStub; always 0.
RECORDED(Byte) SilentMode;
/// 1 would continue an earlier recording; always 0.
RECORDED(Byte) ContinueRecording;
/// 1 would skip the analysis of the ECG at rest; always 0.
RECORDED(Byte) SkipStartPass;

}  // namespace ecg
