#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// How far from a QRS complex the search for pacing stimuli looks, in samples. Only set in recordings of a patient with
// a pacemaker: first for the analysis of the ECG at rest, then with other values for the monitoring.

/// Shortest and longest interval from a stimulus to the QRS complex that it may have caused.
RECORDED(SmallInt) PacingIntervalMin;
RECORDED(SmallInt) PacingIntervalMax;
/// How long after a beat a stimulus is still looked for.
RECORDED(SmallInt) PacingLimit4;

}  // namespace ecg
