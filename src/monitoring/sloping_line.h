#pragma once

#include "base/rounding.h"

namespace ecg {

/// A baseline in whole signal units: the line through `level` at the position `origin`.
struct SlopingLine {
  int origin;
  int level;
  float per_sample;

  float RiseTo(int position) const { return per_sample * static_cast<float>(position - origin); }
  int At(int position) const { return level + RoundHalfEven(RiseTo(position)); }
};

/// The line from `first` to `last`, beside a SignalStretch. Where both ends of a line are in range, all of it is.
class LineStretch {
 public:
  LineStretch(const SlopingLine& line, int first, int last) : line_(line), first_(first) {
    if (last < first) return;
    // Each raises a RangeError where the line is out of range.
    line.At(first);
    line.At(last);
  }

  /// Index 0 is `first`.
  int operator[](int index) const { return line_.level + RoundFitting(line_.RiseTo(first_ + index)); }

 private:
  SlopingLine line_;
  int first_;
};

}  // namespace ecg
