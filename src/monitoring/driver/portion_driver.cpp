#include "monitoring/driver/portion_driver.h"

#include "monitoring/detection/complex_search.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "recording/start_references.h"

namespace ecg {

// The analysis of the beats isn't built yet. What runs is the flow of the signal, so that a recording can go on for as
// long as it likes: portions are stored and answered, and no beat is counted.
void RRst() {
  if (WindowMovedFlag != 0) {
    WindowMovedFlag = 0;
    return;
  }
  // A complex is looked for only where its T wave has already been recorded.
  PortionSearchLimit = WindowWriteIndex - TrackedQt;
  if (PortionSearchLimit > PortionLength + Dur2000) WindowShiftFlag = 1;
}

}  // namespace ecg
