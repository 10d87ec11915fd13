// The ST segment of the beat under analysis in one lead, by itself and against the series.

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/angles.h"
#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/measurement/beat_series/beat_series.h"
#include "monitoring/measurement/first_smallest.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"

namespace ecg::beat_series {
namespace {

constexpr int kLargestStValue = 124;

/// The value nearest to the baseline: only what holds for the whole stretch counts as a deviation. kNoStValue when all
/// of it is out of range.
int StValue(CurvePart curve) {
  FirstSmallest nearest(std::abs(kNoStValue));
  for (int i = 0; i < std::ssize(curve); ++i) nearest.Offer(std::abs(curve[i]), i);
  return nearest.Index() < 0 ? kNoStValue : int{curve[nearest.Index()]};
}

struct Distance {
  int sum = 0;
  int largest = 0;
};

Distance DistanceBetween(CurvePart a, const Curve& curve) {
  const CurvePart b = curve.Slice(1, static_cast<int>(a.size()));
  Distance distance;
  for (std::size_t i = 0; i < a.size(); ++i) {
    distance.sum += std::abs(a[i] - b[i]);
    distance.largest = std::max(distance.largest, std::abs(a[i] - b[i]));
  }
  return distance;
}

/// From four beats on, the earlier beat that lies furthest from the mean is left out. Result: its slot; -1 = none.
int Outlier(const Series& series, CurvePart mean) {
  if (series.Size() < 4) return -1;
  int outlier = -1;
  int furthest = -1;
  for (const int slot : series.slots) {
    const int distance = DistanceBetween(mean, series.CurveIn(slot)).sum;
    if (slot != RepolRingSlot && distance > furthest) {
      furthest = distance;
      outlier = slot;
    }
  }
  return outlier;
}

/// ST values are taken from the first half of the segment, which T doesn't reach.
void MeasureEarlySegment(const Series& series, int length) {
  const int lead = series.lead;
  MeanCurve mean(series, length);
  const int outlier = Outlier(series, mean.Entries());
  if (outlier >= 0) mean.LeaveOut(series.CurveIn(outlier));

  const int mean_value = StValue(mean.Entries());
  int own_value = kNoStValue;
  int spread = 0;
  int beats = 0;
  for (const int slot : series.slots) {
    if (slot == outlier) continue;
    const int value = StValue(series.CurveIn(slot).Slice(1, length));
    ++beats;
    spread += std::abs(mean_value - value);
    if (slot == RepolRingSlot) own_value = value;
  }
  BeatStDeviation[CurrentBeat][lead] = own_value;
  LastStValue[lead] = own_value;
  BeatStAverage[CurrentBeat][lead] = mean_value;
  BeatStSpread[CurrentBeat][lead] = std::min(RoundedMean(spread, beats), kLargestStValue);

  const Distance distance = DistanceBetween(mean.Entries(), series.CurrentCurve());
  const int off_mean = RoundHalfEven(0.5 * (distance.largest + RoundedMean(distance.sum, length)));
  BeatStCurveDeviation[CurrentBeat][lead] = std::min(off_mean, 125);
}

void MeasureLevelAndSlope(const Curve& curve, int lead, int length) {
  int sum = 0;
  for (int i = 1; i <= length; ++i) sum += curve[i];
  BeatStMean[CurrentBeat][lead] = std::clamp(RoundedMean(sum, length), -kLargestStValue, kLargestStValue);

  if (length < 8) return;
  // The angle of signal units against milliseconds, with this scale for every recorder.
  constexpr double kMillisecondsPerSample = 4;
  const double slope = (curve[length] - curve[1]) / ((length - 1) * kMillisecondsPerSample);
  BeatStSlope[CurrentBeat][lead] = RoundHalfEven(std::atan(slope) * kDegreesPerRadian);
}

}  // namespace

void MeasureStValues(const Series& series, int length) {
  const int segment = std::min<int>(length, Dur80);
  const int first_half = RoundHalfEven(0.5 * segment);
  MeasureEarlySegment(series, first_half);
  MeasureLevelAndSlope(series.CurrentCurve(), series.lead, segment);
}

}  // namespace ecg::beat_series
