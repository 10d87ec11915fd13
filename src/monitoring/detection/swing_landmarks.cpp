// Where the swings of a train begin and end. There is no baseline between them, so they are parted where the signal
// bends most.

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/detection/swing_train.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"

namespace ecg::detection {
namespace {

// Kinds of bends: a foot turns upwards, a shoulder downwards.
constexpr int kFoot = 1;
constexpr int kShoulder = -1;

/// How far from a peak its bounds are looked for, on a limb of this duration.
int SearchWidth(int duration) {
  const int half = RoundHalfEven(0.5 * duration);
  return half < Dur80 ? RoundHalfEven(0.75 * duration) : half;
}

/// The level at the onset of the latest complex when that belongs to the run already, else at the start of the trace.
int BaselineOf(int lead, const SwingTrace& trace) {
  const int latest_onset = LatestComplex().WavePoints[lead][kOnsetPoint];
  const bool is_in_run = LatestComplex().EarlyPairFlag == 1 && latest_onset > CurrentComplex().Onset;
  return WindowSample(lead, is_in_run ? latest_onset : trace.swings[0].min_position);
}

class LandmarkSearch {
 public:
  LandmarkSearch(int lead, const SwingTrace& trace)
      : signal_(lead), trace_(trace), baseline_(BaselineOf(lead, trace)) {}

  SwingLandmarks OfUpwardSwing(int index) const {
    const int top = trace_.swings[index].max_position;
    const int bottom = trace_.swings[index].min_position;
    const int previous_bottom = trace_.swings[index - 1].min_position;
    const int start = index == 1 ? previous_bottom : FootOfLimb(top, kBackwards, top - previous_bottom);
    if (bottom - top <= Dur80) return {start, top, bottom, EndBehindShortFall(index)};

    const int foot = FootOfLimb(top, kForwards, bottom - top);
    return {start, top, foot, foot};
  }

  SwingLandmarks OfDownwardSwing(int index) const {
    const int top = trace_.swings[index].max_position;
    const int bottom = trace_.swings[index].min_position;
    const int end = EndOfDownwardSwing(index);
    const bool has_flat_top = signal_[top - 4] >= signal_[top] - 15;
    if (bottom - top > Dur80 || has_flat_top) {
      const int shoulder = ShoulderOfFall(top, bottom);
      return {shoulder, shoulder, bottom, end};
    }
    // The maximum is a small R wave, and the swing begins at its foot.
    const int rise = index == 1 ? trace_.typical_fall : top - trace_.swings[index - 1].min_position;
    return {SharpestOrFirst(kFoot, top - 2, kBackwards, top - RoundHalfEven(0.3 * rise)), top, bottom, end};
  }

 private:
  int Bend(int kind, int position) const {
    return kind * (signal_[position - 2] - 2 * signal_[position] + signal_[position + 2]);
  }

  /// The first of the sharpest bends behind `from`, up to `last`; `from` itself when none exceeds `to_beat`.
  int Sharpest(int kind, int from, int direction, int last, int to_beat) const {
    int sharpest = from;
    for (int position = from + direction; direction * (last - position) >= 0; position += direction) {
      if (Bend(kind, position) <= to_beat) continue;
      to_beat = Bend(kind, position);
      sharpest = position;
    }
    return sharpest;
  }

  /// The same from `first` on; it stays there when the signal doesn't bend that way at all.
  int SharpestOrFirst(int kind, int first, int direction, int last) const {
    return Sharpest(kind, first, direction, last, std::max(Bend(kind, first), 0));
  }

  /// Goes down a limb to the baseline, and on to the sharpest foot.
  int FootOfLimb(int top, int direction, int duration) const {
    const int last = top + direction * SearchWidth(duration);
    int position = top + direction;
    while (direction * (last - position) > 0 && signal_[position] > baseline_) position += direction;
    return Sharpest(kFoot, position, direction, last, Bend(kFoot, position));
  }

  /// The minimum behind a short fall is an S wave, and the swing ends where the signal has come back from it.
  int EndBehindShortFall(int index) const {
    const int bottom = trace_.swings[index].min_position;
    if (index == trace_.count) return bottom + trace_.typical_fall;
    if (signal_[bottom + Dur40] <= signal_[bottom] + 20) return bottom;
    const int width = SearchWidth(trace_.swings[index + 1].max_position - bottom);
    return SharpestOrFirst(kShoulder, bottom + 2, kForwards, bottom + width);
  }

  /// Goes back up a fall, to the baseline and at least halfway; on a slow fall further, to a sharper shoulder.
  int ShoulderOfFall(int top, int bottom) const {
    const int fall = bottom - top;
    const int first = bottom - (SearchWidth(fall) < 15 ? fall : SearchWidth(fall));
    const int level = std::max(baseline_, RoundHalfEven(0.5 * (signal_[bottom] + signal_[top])));
    int position = bottom - 1;
    int sharpest_passed = 0;
    while (position > first && signal_[position] < level) {
      sharpest_passed = std::max(sharpest_passed, Bend(kShoulder, --position));
    }
    return fall > Dur100 ? Sharpest(kShoulder, position, kBackwards, first + 1, sharpest_passed) : position;
  }

  /// Goes up the rise to the baseline, and on to the sharpest shoulder.
  int EndOfDownwardSwing(int index) const {
    const int bottom = trace_.swings[index].min_position;
    const int rise = index < trace_.count ? trace_.swings[index + 1].max_position - bottom : trace_.typical_cycle;
    const int last = bottom + SearchWidth(rise);
    int position = bottom + 1;
    while (position < last && signal_[position] < baseline_) ++position;
    return Sharpest(kShoulder, position, kForwards, last - 1, Bend(kShoulder, position));
  }

  const WindowLead signal_;
  const SwingTrace& trace_;
  const int baseline_;
};

/// Two swings have to be far apart at both of their ends; of three, a steady drift of either end is enough.
bool Drifts(int lead, const SwingTrain& train) {
  const WindowLead signal(lead);
  for (const int direction : {1, -1}) {
    const auto step = [&](int SwingLandmarks::*landmark, int index) {
      return direction * (signal[train.swings[index + 1].*landmark] - signal[train.swings[index].*landmark]);
    };
    const auto is_steady = [&](int SwingLandmarks::*landmark) {
      return step(landmark, 1) > 50 && step(landmark, 2) > 50;
    };
    const bool drifts = train.count == 2 ? step(&SwingLandmarks::start, 1) > 100 && step(&SwingLandmarks::end, 1) > 100
                                         : is_steady(&SwingLandmarks::start) || is_steady(&SwingLandmarks::end);
    if (drifts) return true;
  }
  return false;
}

}  // namespace

SwingTrain PlaceSwingLandmarks(int lead, const SwingTrace& trace) {
  if (trace.count == 0) return {};
  const LandmarkSearch search(lead, trace);
  SwingTrain train{.count = trace.count};
  for (int index = 1; index <= trace.count; ++index) {
    train.swings[index] = trace.points_up ? search.OfUpwardSwing(index) : search.OfDownwardSwing(index);
  }
  return Drifts(lead, train) ? SwingTrain{} : train;
}

}  // namespace ecg::detection
