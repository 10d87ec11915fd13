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

int LargestDifference(CurvePart samples, const Curve& curve) {
  const CurvePart others = curve.Slice(1, static_cast<int>(samples.size()));
  // The distance of two samples fits 16 bits, in which a processor takes twice as many at once.
  std::uint16_t largest = 0;
  for (std::size_t i = 0; i < samples.size(); ++i) {
    const std::int16_t sample = samples[i];
    const std::int16_t other = others[i];
    const std::int16_t higher = std::max(sample, other);
    largest = std::max(largest, static_cast<std::uint16_t>((higher - sample) + (higher - other)));
  }
  return largest;
}

/// The smaller a difference is, the larger its share of the T wave has to be.
bool IsSignificant(int difference, int t_size) {
  return (difference >= 8 && difference > 0.25 * t_size) || (difference >= 6 && difference > 0.4 * t_size) ||
         (difference >= 4 && difference > 0.6 * t_size);
}

/// Leaves out the beat that differs most, down to four beats, and to three when it differs significantly; but never the
/// beat under analysis. `mean` follows the series.
void DropDeviatingBeats(Series& series, MeanCurve& mean) {
  const int t_size = std::abs(LastTPhase(CurrentBeat, series.lead));
  while (series.Size() > 3) {
    int worst = RepolRingSlot;
    int largest = 0;
    for (const int slot : series.slots) {
      if (const int difference = LargestDifference(mean.Entries(), series.CurveIn(slot)); difference > largest) {
        largest = difference;
        worst = slot;
      }
    }
    if (worst == RepolRingSlot || (series.Size() == 4 && !IsSignificant(largest, t_size))) return;
    mean.LeaveOut(series.CurveIn(worst));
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
  MeanCurve mean(series, length);
  DropDeviatingBeats(series, mean);
  ShortInt& deviation = BeatRepolDeviation[CurrentBeat][series.lead];
  const bool clear_of_next_p = CurrentQt + CurrentPReference().RefPQ + Dur50 < NextRR();
  if (clear_of_next_p) deviation = std::min(LargestDifference(mean.Entries(), series.CurrentCurve()), 127);

  if (deviation <= 30 && series.Size() >= 3) {
    BeatNegativeTExcess[CurrentBeat][series.lead] = std::clamp(MeanNegativeTDepth(series) - deviation, 0, 250);
  }
}

}  // namespace ecg::beat_series
