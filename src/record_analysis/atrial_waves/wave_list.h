#pragma once

#include <vector>

#include "recording/record_signal.h"

namespace ecg::atrial_waves {

// Positions and times are samples, values and amplitudes signal units. `work` is a lead with its QRS complexes blanked.

inline constexpr int kMaxWaves = 1800;
inline constexpr int kNotMeasured = -100;

/// A wave from one trough over a peak to the next trough.
struct Wave {
  int PeakPosition = 0;
  int PeakValue = 0;
  /// From trough to trough.
  int WaveLength = 0;
  /// From the peak of the wave before, 0 for the first one.
  int PeakInterval = 0;
  int RiseAmplitude = 0;
  int FallAmplitude = 0;
  /// Of the upper 80 % of the flanks. The slopes are in signal units per 70 samples.
  int RiseTime = 0;
  int FallTime = 0;
  int RiseSlope = 0;
  int FallSlope = 0;
  /// Height of the peak above the 26 highest samples around it: how pointed the wave is.
  int Prominence = kNotMeasured;
  /// Last blanked sample within the rise and within the fall, 0 = none.
  int BlankBeforePeak = 0;
  int BlankAfterPeak = 0;
};
using AtrialWaveList = std::vector<Wave>;

/// Where a walk over the signal ended.
struct Extremum {
  int position = 0;
  /// 0 = none.
  int last_blank = 0;
};

/// Follows the signal to the lowest point of the next trough. `last_blank` is the last blanked sample that the walk
/// passed, which may lie behind the trough.
Extremum WalkToTrough(const LeadSignal& work, int start);
/// Follows the signal to the highest point of the next peak. `last_blank` lies before the peak.
Extremum WalkToPeak(const LeadSignal& work, int start);

/// Cuts the signal into waves. Empty when a walk gets stuck in a blank.
AtrialWaveList ListWaves(const LeadSignal& work);

}  // namespace ecg::atrial_waves
