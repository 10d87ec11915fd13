#include "monitoring/measurement/beat_series/beat_series.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <functional>

#include "base/saturation.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/sloping_line.h"
#include "monitoring/window_samples.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"

namespace ecg::beat_series {
namespace {

/// Two samples before the onset; nearer to it where that makes the ST deviation smaller.
int BaselinePoint(const WindowLead& signal, int onset, int st_level) {
  const int sign = st_level > signal[onset - 2] ? 1 : -1;
  const bool onset_is_nearer = st_level != signal[onset - 2] && sign * (signal[onset] - signal[onset - 2]) > 0;
  if (!onset_is_nearer) return onset - 2;
  const bool overshoots = sign * (signal[onset] - st_level) > 0;
  return overshoots ? onset - 1 : onset;
}

bool IsComparable(int beat) {
  const bool conduction_changes = BeatConductionCodes[beat] >= 0;
  return BeatOnset[beat] > 0 && BeatOnset[CurrentBeat] - BeatOnset[beat] < Dur5000 && !conduction_changes;
}

/// RoundedMean of up to six samples, for a loop that takes several at a time. Single precision is enough: sum and count
/// are exact in it, and so is a mean that lies halfway; any other is at least a twelfth away from there. A float as
/// large as kNoFraction has no room for a fraction.
std::int16_t MeanSample(int sum, float count) {
  constexpr float kNoFraction = 0x1.8p23F;
  return static_cast<std::int16_t>(static_cast<float>(sum) / count + kNoFraction - kNoFraction);
}

}  // namespace

MeanCurve::MeanCurve(const Series& series, int length) : length_(length), count_(series.Size()) {
  const std::span<int> sums = sums_.Slice(1, length);
  std::fill(sums.begin(), sums.end(), 0);
  for (const int slot : series.slots) {
    const CurvePart samples = series.CurveIn(slot).Slice(1, length);
    std::transform(sums.begin(), sums.end(), samples.begin(), sums.begin(), std::plus<int>());
  }
  Divide();
}

void MeanCurve::LeaveOut(const Curve& curve) {
  const std::span<int> sums = sums_.Slice(1, length_);
  std::transform(sums.begin(), sums.end(), curve.Slice(1, length_).begin(), sums.begin(), std::minus<int>());
  --count_;
  Divide();
}

void MeanCurve::Divide() {
  const auto count = static_cast<float>(std::max(count_, 1));
  const std::span<const int> sums = sums_.Slice(1, length_);
  std::transform(sums.begin(), sums.end(), mean_.begin(), [count](int sum) { return MeanSample(sum, count); });
}

void StoreCurve(int lead) {
  const WindowLead signal(lead);
  const int qrs_end = CurrentComplex().QrsEnd;
  const int from = BaselinePoint(signal, CurrentComplex().Onset, signal[qrs_end + 2]);
  const int to = LatestComplex().Onset - 2;
  const float slope = to > from ? static_cast<float>(signal[to] - signal[from]) / static_cast<float>(to - from) : 0.0F;

  RepolRingBeats[lead][RepolRingSlot] = CurrentBeat;
  const std::span<SmallInt> curve = RepolRingCurves[lead][RepolRingSlot].Slice(1, Dur600);
  const int first = qrs_end + 2;
  const int last = first + static_cast<int>(curve.size()) - 1;
  const SignalStretch samples = signal.Stretch(first, last);
  const LineStretch baseline({from, signal[from], slope}, first, last);
  for (int i = 0; i < samples.size(); ++i) curve[i] = static_cast<std::int16_t>(Saturated16(samples[i] - baseline[i]));
}

Series ComparableBeats(int lead) {
  int before_series = CurrentBeat;
  while (before_series > 0 && IsComparable(before_series)) --before_series;

  // A beat that stands in several slots counts once, with the first of them.
  const auto& ring = RepolRingBeats[lead];
  Series series{lead, {}};
  series.slots.reserve(ring.kSize);
  for (int slot = ring.kFirst; slot <= ring.kLast; ++slot) {
    const int beat = ring[slot];
    if (beat <= before_series || beat > CurrentBeat) continue;
    const auto earlier_slots = ring.Slice(ring.kFirst, slot - 1);
    if (std::count(earlier_slots.begin(), earlier_slots.end(), beat) == 0) series.slots.push_back(slot);
  }
  return series;
}

bool RateHasChanged(const Series& series) {
  const int rr = BeatRR[CurrentBeat];
  // Below 120 beats a minute T doesn't follow the single interval.
  const auto has_other_rate = [&](int slot) {
    const int other = BeatRR[series.BeatIn(slot)];
    return std::abs(rr - other) > Dur150 && std::min(rr, other) < Dur500;
  };
  return std::count_if(series.slots.begin(), series.slots.end(), has_other_rate) > 1;
}

}  // namespace ecg::beat_series
