#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "base/numbers.h"
#include "base/recorded.h"
#include "monitoring/driver/portion_driver.h"

namespace ecg {

/// Number of calls that this process has had to start a recording or to take a portion; only the log shows it.
extern int PortionCounter;

/// Frames of the latest portions, when they were too few to start the analysis: the next portion counts on from there.
/// 0 after a portion that did start it.
RECORDED(SmallInt) HandedOnFrames;

/// Reads "stLevel", the ST change in mm from which the host wants phrases, from the settings of a portion. Result: the
/// level in tenths of a millimetre, 0 when it is unusable. Raises an Error when settings are readable, but have none.
int ReadStLevel(std::string_view settings);

/// Takes a portion of signal: appends it to the signal window, runs the analysis after every 100 frames of it and
/// returns the answer for the host. The form of `portion` is that of raw_signal.h, `st_level` comes from ReadStLevel.
///
/// Raises an Error when no recording was started or the window is full; frames stored before that stay. Errors of the
/// analysis only go to the log. Tests put something else in the place of the analysis.
std::string ReceivePortion(std::string_view portion, int st_level, const std::function<void()>& analyze = RRst);

}  // namespace ecg
