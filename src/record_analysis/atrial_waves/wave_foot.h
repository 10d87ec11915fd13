#pragma once

#include "recording/record_signal.h"

namespace ecg::atrial_waves {

/// Where a single small wave that points up (`polarity` 1) or down (-1) ends to the left (`step` -1) or to the right
/// (1) of its apex: the signal flattens there or turns back. 0 = not within 25 samples, or not within the record.
int FindWaveFoot(const LeadSignal& signal, int apex, int polarity, int step);

}  // namespace ecg::atrial_waves
