#include "monitoring/measurement/beat_series/beat_series.h"

#include <algorithm>
#include <cstdlib>
#include <functional>

#include "base/rounding.h"
#include "base/saturation.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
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

}  // namespace

Curve Series::Mean(int length) const {
  Table<int, 1, Curve::kLast> sums{};
  for (const int slot : slots) {
    const auto samples = CurveIn(slot).Slice(1, length);
    std::transform(samples.begin(), samples.end(), sums.begin(), sums.begin(), std::plus<int>());
  }
  Curve mean{};
  for (int i = 1; i <= length; ++i) mean[i] = RoundedMean(sums[i], Size());
  return mean;
}

void StoreCurve(int lead) {
  const WindowLead signal(lead);
  const int qrs_end = CurrentComplex().QrsEnd;
  const int from = BaselinePoint(signal, CurrentComplex().Onset, signal[qrs_end + 2]);
  const int to = LatestComplex().Onset - 2;
  const float slope = to > from ? static_cast<float>(signal[to] - signal[from]) / static_cast<float>(to - from) : 0.0F;

  RepolRingBeats[lead][RepolRingSlot] = CurrentBeat;
  Curve& curve = RepolRingCurves[lead][RepolRingSlot];
  for (int i = 1; i <= Dur600; ++i) {
    const int position = qrs_end + 1 + i;
    const int baseline = signal[from] + RoundHalfEven(slope * static_cast<float>(position - from));
    curve[i] = Saturated16(signal[position] - baseline);
  }
}

Series ComparableBeats(int lead) {
  const auto& ring = RepolRingBeats[lead];
  Series series{lead, {}};
  for (int beat = CurrentBeat; beat > 0 && IsComparable(beat); --beat) {
    const auto* entry = std::find(ring.begin(), ring.end(), beat);
    if (entry != ring.end()) series.slots.push_back(static_cast<int>(entry - ring.begin()));
  }
  std::sort(series.slots.begin(), series.slots.end());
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
