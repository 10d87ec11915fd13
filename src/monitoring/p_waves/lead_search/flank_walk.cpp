#include "monitoring/p_waves/lead_search/flank_walk.h"

#include <algorithm>

#include "recording/recorder_constants.h"

namespace ecg::atrial::lead_search {
namespace {

/// Sees every wave upright, so that a flank always leads down.
class FlankWalker {
 public:
  FlankWalker(WindowLead signal, const FlankWalk& walk, int polarity)
      : signal_(signal), walk_(walk), polarity_(polarity) {}

  int Foot() const { return foot_; }

  /// Tells whether the flank may still go on at the present position.
  bool IsOnFlank() const {
    if (RoomLeft() < 0) return false;
    if (idle_ <= 2 || Walked() < walk_.span) return true;
    if (Height(position_) < level_) return false;
    return idle_ <= Dur20 || (idle_ <= Dur30 && Height(position_ + 2 * walk_.step) < lowest_ - 2);
  }

  /// Tells whether the walk has only come to a terrace, with a part of the flank still to come.
  bool IsShortOfLevel(int peak) const {
    if (!IsPosition(walk_.level_position)) return false;
    const int height = Height(position_);
    const bool has_arrived =
        height - level_ <= 5 && (lowest_ - level_ < 4 || !IsPosition(peak) || Height(peak) - height > 3);
    return !has_arrived && Walked() <= Dur60 && RoomLeft() >= -2;
  }

  /// Takes the present position for the foot if the flank leads there, and moves on.
  void Step() {
    const int height = Height(position_);
    if (ContinuesFlank(lowest_ - height)) {
      foot_ = position_;
      lowest_ = height;
      steepest_ = std::max(steepest_, DescentTo(position_));
      idle_ = 0;
    } else {
      ++idle_;
    }
    position_ += walk_.step;
  }

 private:
  static constexpr int kBelowAnySample = -32'000;

  int Height(int position) const { return polarity_ * signal_[position]; }
  int DescentTo(int position) const { return Height(position - 2 * walk_.step) - Height(position); }
  int Walked() const { return walk_.step * (position_ - walk_.start); }
  int RoomLeft() const { return walk_.step * (walk_.bound - position_); }

  /// A small descent has to come soon, or it is the drift of the baseline. A flat flank is given more time.
  bool ContinuesFlank(int descent) const {
    if (descent == 1) return idle_ < 2 || (idle_ == 2 && steepest_ < 3) || (idle_ == 3 && steepest_ < 2);
    if (descent == 2) return idle_ < 4 || (steepest_ < 2 && (idle_ < 8 || polarity_ < 0));
    return descent > 2;
  }

  const WindowLead signal_;
  const FlankWalk walk_;
  const int polarity_;
  const int level_ = IsPosition(walk_.level_position) ? Height(walk_.level_position) : kBelowAnySample;

  int position_ = walk_.start + walk_.step;
  int foot_ = walk_.start;
  int lowest_ = Height(foot_);
  /// Largest descent within two samples so far.
  int steepest_ = DescentTo(foot_);
  /// Number of samples since the foot that led nowhere.
  int idle_ = 0;
};

}  // namespace

int FollowRisingWave(WindowLead signal, const FlankWalk& walk, int peak) {
  FlankWalker walker(signal, walk, 1);
  while (walker.IsOnFlank() || walker.IsShortOfLevel(peak)) walker.Step();
  return walker.Foot();
}

int FollowFallingWave(WindowLead signal, const FlankWalk& walk) {
  FlankWalker walker(signal, walk, -1);
  while (walker.IsOnFlank()) walker.Step();
  return walker.Foot();
}

}  // namespace ecg::atrial::lead_search
