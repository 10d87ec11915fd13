#pragma once

#include "base/numbers.h"
#include "base/table.h"

namespace ecg {

inline constexpr int kHistogramBins = 10;

/// How the values of one element of a form are distributed: bins of equal width, whose range follows the values. It
/// moves as long as all values still fit into it, and only then the bins grow wider; they never grow narrower.
struct ElementHistogram {
  /// Number of values; 0 = empty.
  Integer Count;
  Table<Integer, 1, kHistogramBins> Bins;
  /// Smallest and largest value.
  SmallInt Min;
  SmallInt Max;
  /// The bins cover Low up to, but not including, High.
  SmallInt Low;
  SmallInt High;
  StartsAt<SmallInt, 1> Width;
};

/// In an unsigned histogram a value below 0 counts as 0, and a new range doesn't begin below 0.
enum class HistogramSign { kUnsigned, kSigned };

void AddToHistogram(ElementHistogram& histogram, int value, HistogramSign sign);

/// Spreads the counts over bins of `new_width` that begin at `new_low`. Those that lie outside are dropped.
void RebinHistogram(ElementHistogram& histogram, int new_low, int new_width);

/// Adds the bins of `source` to `destination`, whose Count is left to the caller.
void MergeHistogram(ElementHistogram source, ElementHistogram& destination, HistogramSign sign);

}  // namespace ecg
