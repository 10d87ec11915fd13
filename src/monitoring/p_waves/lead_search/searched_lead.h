#pragma once

#include <concepts>

#include "base/table.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial::lead_search {

/// What all stages work on: the signal of one lead and its entries in lead_waves.h, looked up once. Waves are numbered
/// backwards in time, so the earlier of two has the higher number.
struct SearchedLead {
  explicit SearchedLead(int position_in_lead_list)
      : lead(position_in_lead_list),
        signal(lead),
        waves(LeadWaveLists[lead]),
        wave_count(WaveCount[lead]),
        segment_wave_count(SegmentWaveCount[lead]) {}

  /// The level of the peak against that of the onset, and against that of the end: both below 0 in a negative wave.
  int Rise(const LeadWave& wave) const { return signal[wave.WavePeak] - signal[wave.WaveOnset]; }
  int Fall(const LeadWave& wave) const { return signal[wave.WavePeak] - signal[wave.WaveEnd]; }

  /// Slope of the straight line between two samples, per sample; 0 when they are the same one.
  double SlopePerSample(int from, int to) const {
    return from == to ? 0.0 : static_cast<double>(signal[to] - signal[from]) / (to - from);
  }
  /// The same per 5 ms: signal.Slope, but in double precision.
  double ChordSlope(int from, int to) const { return SlopePerSample(from, to) * RateFactor; }

  /// How much the slope grows at a position, seen over `arm` samples on both sides. For 20 ms: signal.Curvature.
  int UpwardBend(int position, int arm) const {
    return signal[position - arm] + signal[position + arm] - 2 * signal[position];
  }

  /// Deletes `count` waves from number `first` on. SegmentWaveCount goes on pointing at the same waves.
  void RemoveLeadWaves(int first, int count) const;

  const int lead;
  const WindowLead signal;
  Table<LeadWave, 1, kMaxLeadWaves>& waves;
  SmallInt& wave_count;
  SmallInt& segment_wave_count;
  /// The QRS complexes on both sides of the waves.
  const int qrs_onset = CurrentComplex().Onset;
  const int previous_qrs_onset = PreviousComplex().Onset;
  const int previous_qrs_end = PreviousComplex().QrsEnd;
};

/// Like &&, for cheap clauses that noise decides: all are evaluated, so that the processor has to guess only once.
inline bool AllOf(std::same_as<bool> auto... clauses) { return (int{clauses} + ...) == sizeof...(clauses); }

inline int DurationOf(const LeadWave& wave) { return wave.WaveEnd - wave.WaveOnset; }

inline bool AreOpposite(const LeadWave& one, const LeadWave& other) {
  return one.WavePolarity * other.WavePolarity < 0;
}

/// The slope per 5 ms of a change that takes so many samples (not 0).
inline double SteepnessOf(int change, int samples) { return static_cast<double>(change) / samples * RateFactor; }

}  // namespace ecg::atrial::lead_search
