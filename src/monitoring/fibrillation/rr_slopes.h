#pragma once

#include <optional>

namespace ecg {

// Runs of beats over which the interval grows or shrinks step by step. Ventricular, escape and paced beats end a run; a
// single small step the other way doesn't.

struct RRSlope {
  bool lengthens = false;
  /// The beats at its long and at its short end.
  int peak = 0;
  int trough = 0;
  /// The interval at the peak less that at the trough, in samples.
  int swing = 0;
};

/// Finds the slopes in a stretch of beats, in their order. It reads up to two beats beyond `last`.
class RRSlopeScan {
 public:
  RRSlopeScan(int first, int last) : first_(first), last_(last), beat_(first + 3) {}

  std::optional<RRSlope> Next();

 private:
  const int first_;
  const int last_;
  int beat_;
};

/// Walks from a beat in a direction (1 or -1) for as long as the intervals get shorter, at most to beat `bound`, and
/// returns the beat where it ends.
int DescendRRSlope(int beat, int direction, int bound);

}  // namespace ecg
