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
/// Work mode of the record analysis, always 4: an analysis that fails leaves no text.
RECORDED(Byte) WorkMode;
/// 1 would enable the alarm defaults; always 0.
RECORDED(Byte) TextLogOn;
/// 1 would keep user messages from ShowMessageStub; always 0.
RECORDED(Byte) SilentMode;
/// 1 would continue an earlier recording; always 0.
RECORDED(Byte) ContinueRecording;
/// 1 would skip the analysis of the ECG at rest; always 0.
RECORDED(Byte) SkipStartPass;

}  // namespace ecg
