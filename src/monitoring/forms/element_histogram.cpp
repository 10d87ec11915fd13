#include "monitoring/forms/element_histogram.h"

#include <algorithm>

#include "base/rounding.h"

namespace ecg {
namespace {

using BinCounts = decltype(ElementHistogram::Bins);

void SetRange(ElementHistogram& histogram, int low, int width) {
  histogram.Low = low;
  histogram.Width = width;
  histogram.High = low + kHistogramBins * width;
}

int LowestAllowed(int low, HistogramSign sign) { return sign == HistogramSign::kUnsigned ? std::max(low, 0) : low; }

/// The counts of a histogram in other bins. An old bin that reaches over the top of a new one is divided in proportion
/// between that and the next.
BinCounts CountsInOtherBins(const ElementHistogram& old, int low, int width) {
  BinCounts counts{};
  for (int old_bin = 1; old_bin <= kHistogramBins; ++old_bin) {
    const int old_low = old.Low + old.Width * (old_bin - 1);
    const int old_high = old_low + old.Width;
    if (old_high <= low || old_low >= low + kHistogramBins * width) continue;

    const int bin = std::max(old_low - low, 0) / width + 1;
    const int top = low + width * bin;
    const int count = old.Bins[old_bin];
    if (old_high <= top || bin == kHistogramBins) {
      counts[bin] += count;
      continue;
    }
    const int share = RoundHalfEven(static_cast<double>(count) * (top - old_low) / old.Width);
    counts[bin] += share;
    counts[bin + 1] += count - share;
  }
  return counts;
}

/// Moves the range up by whole bins, or down with a number below 0.
void MoveRange(ElementHistogram& histogram, int bins) {
  RebinHistogram(histogram, histogram.Low + histogram.Width * bins, histogram.Width);
}

/// Widens the bins until they hold `smallest` to `largest`, with as much room to spare below as above.
void WidenRange(ElementHistogram& histogram, int smallest, int largest, HistogramSign sign) {
  const int spread = largest - smallest;
  const int width = std::max(spread / kHistogramBins + 1, histogram.Width + 1);
  const int spare = kHistogramBins * width - spread;
  RebinHistogram(histogram, LowestAllowed(smallest - RoundHalfEven(0.5 * spare), sign), width);
}

/// Moves the range if that is enough to hold all of `smallest` to `largest`, else widens it. Few values need this.
[[gnu::noinline]] void AdaptRange(ElementHistogram& histogram, int smallest, int largest, HistogramSign sign) {
  if (smallest < histogram.Low) {
    const int bins = (histogram.Low - smallest - 1) / histogram.Width + 1;
    if (largest < histogram.High - histogram.Width * bins) {
      MoveRange(histogram, -bins);
    } else {
      WidenRange(histogram, smallest, largest, sign);
    }
  }
  if (largest >= histogram.High) {
    const int bins = (largest - histogram.High) / histogram.Width + 1;
    if (smallest >= histogram.Low + histogram.Width * bins) {
      MoveRange(histogram, bins);
    } else {
      WidenRange(histogram, smallest, largest, sign);
    }
  }
}

/// Makes the range hold all of `smallest` to `largest`, and notes them as its extremes. They include the present ones.
inline void CoverValues(ElementHistogram& histogram, int smallest, int largest, HistogramSign sign) {
  if (smallest < histogram.Low || largest >= histogram.High) AdaptRange(histogram, smallest, largest, sign);
  histogram.Min = smallest;
  histogram.Max = largest;
}

}  // namespace

void AddToHistogram(ElementHistogram& histogram, int value, HistogramSign sign) {
  value = LowestAllowed(value, sign);
  if (histogram.Count == 0) {
    // The first value goes into the middle of the range.
    SetRange(histogram, LowestAllowed(value - 4, sign), histogram.Width);
    histogram.Min = value;
    histogram.Max = value;
  } else {
    CoverValues(histogram, std::min<int>(histogram.Min, value), std::max<int>(histogram.Max, value), sign);
  }
  ++histogram.Bins[(value - histogram.Low) / histogram.Width + 1];
  ++histogram.Count;
}

void RebinHistogram(ElementHistogram& histogram, int new_low, int new_width) {
  histogram.Bins = CountsInOtherBins(histogram, new_low, new_width);
  SetRange(histogram, new_low, new_width);
}

void MergeHistogram(ElementHistogram source, ElementHistogram& destination, HistogramSign sign) {
  if (source.Count + destination.Count == 0) return;
  CoverValues(destination, std::min<int>(source.Min, destination.Min), std::max<int>(source.Max, destination.Max),
              sign);
  const BinCounts counts = CountsInOtherBins(source, destination.Low, destination.Width);
  for (int bin = 1; bin <= kHistogramBins; ++bin) destination.Bins[bin] += counts[bin];
}

}  // namespace ecg
