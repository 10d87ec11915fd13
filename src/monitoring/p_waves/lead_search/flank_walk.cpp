#include "monitoring/p_waves/lead_search/flank_walk.h"

#include <algorithm>
#include <climits>

#include "recording/recorder_constants.h"

namespace ecg::atrial::lead_search {
namespace {

/// Sees every wave upright, so that a flank always leads down. Places are distances from the start of the walk.
template <int polarity>
class FlankWalker {
 public:
  FlankWalker(WindowLead signal, const FlankWalk& walk) : signal_(signal), walk_(walk) { TakeFoot(0, Height(0)); }

  /// Visits one place after the other while any of these holds: it lies within span and bound; IsOnFlank; or, in a
  /// positive wave, IsShortOfLevel.
  int FindFoot(int peak) {
    const int sure_steps = std::min(walk_.span - 1, room_);
    int place = 1;
    for (; place <= sure_steps; ++place) Visit(place);
    for (; IsOnFlank(place) || (polarity > 0 && IsShortOfLevel(place, peak)); ++place) Visit(place);
    return walk_.start + walk_.step * foot_;
  }

 private:
  static constexpr int kBelowAnySample = -32'000;
  /// Samples within which a descent of one unit, and one of two, has to come; see Visit. On the flat flank of a
  /// negative wave two units are never too late.
  static constexpr int kTimeForOne = 2;
  static constexpr int kTimeForTwo = 4;
  static constexpr int kFlatTimeForTwo = polarity > 0 ? 8 : INT_MAX / 2;

  int HeightAt(int position) const { return polarity * signal_[position]; }
  int Height(int place) const { return HeightAt(walk_.start + walk_.step * place); }
  int Level() const { return IsPosition(walk_.level_position) ? HeightAt(walk_.level_position) : kBelowAnySample; }

  /// Tells whether the flank may still go on at a place beyond the span or the bound.
  bool IsOnFlank(int place) const {
    if (place > room_) return false;
    // The samples since the foot that led nowhere.
    const int idle = place - foot_ - 1;
    if (idle <= 2) return true;
    if (Height(place) < Level()) return false;
    return idle <= Dur20 || (idle <= Dur30 && Height(place + 2) < lowest_ - 2);
  }

  /// Tells whether the walk has only come to a terrace, with a part of the flank still to come. Never so beyond 60 ms
  /// from the start, or more than two samples past the bound.
  bool IsShortOfLevel(int place, int peak) const {
    if (!IsPosition(walk_.level_position) || place > std::min<int>(Dur60, room_ + 2)) return false;
    const int level = Level();
    const int height = Height(place);
    const bool has_arrived =
        height - level <= 5 && (lowest_ - level < 4 || !IsPosition(peak) || HeightAt(peak) - height > 3);
    return !has_arrived;
  }

  /// Takes a place for the foot if the flank leads there. The further it lies from the present foot, the more the
  /// signal has to descend, or it is the drift of the baseline. A flat flank is given more time:
  ///   1 unit within 2 samples, on a gentle flank 3, on a flat one 4;
  ///   2 units within 4 samples, on a flat flank 8, or any number in a negative wave;
  ///   3 units at any distance.
  void Visit(int place) {
    const int height = Height(place);
    // The sum is right because the time for one unit never ends after that for two.
    const int least_descent = 1 + (place > last_for_one_) + (place > last_for_two_);
    if (lowest_ - height >= least_descent) TakeFoot(place, height);
  }

  void TakeFoot(int place, int height) {
    foot_ = place;
    lowest_ = height;
    steepest_ = std::max(steepest_, Height(place - 2) - height);
    const bool is_gentle = steepest_ < 3;
    const bool is_flat = steepest_ < 2;
    last_for_one_ = place + kTimeForOne + is_gentle + is_flat;  // a flat flank is gentle, too
    last_for_two_ = place + kTimeForTwo + is_flat * (kFlatTimeForTwo - kTimeForTwo);
  }

  const WindowLead signal_;
  const FlankWalk& walk_;
  /// The place of the bound.
  const int room_ = walk_.step * (walk_.bound - walk_.start);

  int foot_ = 0;
  int lowest_ = 0;
  /// Largest descent within two samples so far.
  int steepest_ = 0;
  /// The last places at which a descent of one unit, and one of two, continues the flank.
  int last_for_one_ = 0;
  int last_for_two_ = 0;
};

}  // namespace

int FollowRisingWave(WindowLead signal, const FlankWalk& walk, int peak) {
  return FlankWalker<kUpwards>(signal, walk).FindFoot(peak);
}

int FollowFallingWave(WindowLead signal, const FlankWalk& walk) {
  return FlankWalker<kDownwards>(signal, walk).FindFoot(kNoPosition);
}

}  // namespace ecg::atrial::lead_search
