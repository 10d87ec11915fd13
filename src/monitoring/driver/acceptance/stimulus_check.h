#pragma once

namespace ecg::driver {

/// With the recorder's list of stimuli: tells whether complex 2 starts with a stimulus, splits an interval, and is no
/// more than the trace of that stimulus in some lead and a clear complex in none.
bool IsTraceOfListedStimulus();

}  // namespace ecg::driver
