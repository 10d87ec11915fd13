// How far ST and T of the beat under analysis lie from those of the series in one lead.

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/measurement/beat_series/beat_series.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::beat_series {
namespace {

int LargestDifference(const Curve& a, const Curve& b, int length) {
  const auto samples = a.Slice(1, length);
  const auto others = b.Slice(1, length);
  // The distance of two samples fits 16 bits, in which a processor takes twice as many at once.
  std::uint16_t largest = 0;
  for (std::size_t i = 0; i < samples.size(); ++i) {
    const std::int16_t sample = samples[i];
    const std::int16_t other = others[i];
    largest = std::max(largest, static_cast<std::uint16_t>(std::max(sample, other) - std::min(sample, other)));
  }
  return largest;
}

/// The smaller a difference is, the larger its share of the T wave has to be.
bool IsSignificant(int difference, int t_size) {
  return (difference >= 8 && difference > 0.25 * t_size) || (difference >= 6 && difference > 0.4 * t_size) ||
         (difference >= 4 && difference > 0.6 * t_size);
}

/// Leaves out the beat that differs most, down to four beats, and to three when it differs significantly; but never the
/// beat under analysis. Result: the mean of the rest.
Curve DropDeviatingBeats(Series& series, int length) {
  const int t_size = std::abs(LastTPhase(CurrentBeat, series.lead));
  while (true) {
    const Curve mean = series.Mean(length);
    int worst = RepolRingSlot;
    int largest = 0;
    for (const int slot : series.slots) {
      if (const int difference = LargestDifference(mean, series.CurveIn(slot), length); difference > largest) {
        largest = difference;
        worst = slot;
      }
    }
    const int beats_to_keep = IsSignificant(largest, t_size) ? 3 : 4;
    if (worst == RepolRingSlot || series.Size() <= beats_to_keep) return mean;
    std::erase(series.slots, worst);
  }
}

int MeanNegativeTDepth(const Series& series) {
  int sum = 0;
  for (const int slot : series.slots) {
    const auto& phases = BeatLeadTComponents[series.BeatIn(slot)][series.lead];
    sum -= std::min<int>({0, phases[kFirstTElement], phases[kSecondTElement]});
  }
  return RoundedMean(sum, series.Size());
}

}  // namespace

int LastTPhase(int beat, int lead) {
  const auto& phases = BeatLeadTComponents[beat][lead];
  return phases[kSecondTElement] != 0 ? phases[kSecondTElement] : phases[kFirstTElement];
}

void MeasureTDeviation(Series& series, int length) {
  const Curve mean = DropDeviatingBeats(series, length);
  ShortInt& deviation = BeatRepolDeviation[CurrentBeat][series.lead];
  const bool clear_of_next_p = CurrentQt + CurrentPReference().RefPQ + Dur50 < LatestComplex().RR;
  if (clear_of_next_p) deviation = std::min(LargestDifference(mean, series.CurrentCurve(), length), 127);

  if (deviation <= 30 && series.Size() >= 3) {
    BeatNegativeTExcess[CurrentBeat][series.lead] = std::clamp(MeanNegativeTDepth(series) - deviation, 0, 250);
  }
}

}  // namespace ecg::beat_series
