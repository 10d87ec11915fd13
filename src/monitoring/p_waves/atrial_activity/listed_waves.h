#pragma once

#include <algorithm>
#include <cstdlib>

#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/window_samples.h"

namespace ecg::atrial {

/// The waves of one lead by their numbers, and its signal. A higher number is an earlier wave.
class ListedWaves {
 public:
  explicit ListedWaves(int lead) : lead_(lead), list_(LeadWaveLists[lead]), signal_(lead) {}

  int Lead() const { return lead_; }
  /// Number of the earliest wave of the segment.
  int Count() const { return SegmentWaveCount[lead_]; }
  bool InSegment(int wave) const { return wave >= 1 && wave <= Count(); }

  int Polarity(int wave) const { return At(wave).WavePolarity; }
  int Onset(int wave) const { return At(wave).WaveOnset; }
  int Peak(int wave) const { return At(wave).WavePeak; }
  int End(int wave) const { return At(wave).WaveEnd; }
  int Duration(int wave) const { return End(wave) - Onset(wave); }
  int OnsetDistance(int wave) const { return At(wave).WaveOnsetDistance; }
  /// With its sign, and without.
  int Amplitude(int wave) const { return At(wave).WaveAmplitude; }
  int Size(int wave) const { return std::abs(Amplitude(wave)); }

  int Level(int position) const { return signal_[position]; }
  /// Difference of the levels at two positions, without a sign.
  int Swing(int from, int to) const { return std::abs(signal_[to] - signal_[from]); }

 private:
  const LeadWave& At(int wave) const { return list_[wave]; }

  int lead_;
  const Table<LeadWave, 1, kMaxLeadWaves>& list_;
  WindowLead signal_;
};

}  // namespace ecg::atrial
