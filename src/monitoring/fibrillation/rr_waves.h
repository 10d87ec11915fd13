#pragma once

#include <vector>

namespace ecg::fibrillation {

/// Intervals that grow up to a peak and then shrink again. Amounts are in samples.
struct RRWave {
  /// Its first beat, that of the longest interval, and its last one.
  int start = 0;
  int peak = 0;
  int end = 0;
  /// What the interval gains up to the peak, and loses behind it.
  int rise = 0;
  int fall = 0;
};

/// The waves in a stretch of beats, in their order, from at most 200 slopes (rr_slopes.h).
std::vector<RRWave> FindRRWaves(int first_beat, int last_beat);

/// Tells whether at least two large waves of a block are like others within a minute of it: such a block is irregular
/// by sinus arrhythmia, not by fibrillation.
bool BlockHasPeriodicWaves(int block);

}  // namespace ecg::fibrillation
