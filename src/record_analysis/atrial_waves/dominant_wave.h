#pragma once

#include <optional>

#include "record_analysis/atrial_waves/wave_list.h"

namespace ecg::atrial_waves {

/// The values that most waves of a lead share; each may come from another wave.
struct DominantWaveValues {
  int Interval = 0;
  int Length = 0;
  int RiseTime = 0;
  int FallTime = 0;
  int RiseAmplitude = 0;
  int FallAmplitude = 0;
  int Prominence = 0;
};

struct Bounds {
  int least;
  int most;
};

/// The value of a measure that has the most others closer to it than the tolerance; of equals the first. The tolerance
/// widens until there is one; 0 = there is none. Waves take part when their length lies within `length` and no blanked
/// QRS spoils the measure; `dominant_length` tells how near a blank may come to a flank.
int FindDominantWave(const AtrialWaveList& waves, int Wave::*measure, Bounds tolerance, Bounds length,
                     int dominant_length = 0);

/// The dominant values of a lead's waves, after notches have been merged into the waves behind them. None when the
/// waves are too few, too slow, too small or too lopsided for atrial ones.
std::optional<DominantWaveValues> SettleDominantWave(int pass, int lead, AtrialWaveList& waves);

/// Whether an amplitude lies between half and twice the dominant one, and closer to it than `tolerance`.
bool IsNearAmplitude(int amplitude, int dominant, int tolerance);

}  // namespace ecg::atrial_waves
