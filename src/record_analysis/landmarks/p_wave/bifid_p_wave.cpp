#include "record_analysis/landmarks/p_wave/bifid_p_wave.h"

#include "base/rounding.h"
#include "record_analysis/landmarks/left_landmarks.h"

namespace ecg {
namespace {

/// The highest sample of a walk so far.
struct RunningTop {
  int position = 0;
  int level = kMissingSample;
  /// Samples since then.
  int age = 0;

  void Pass(int sample, int value) {
    if (value > level) {
      *this = {.position = sample, .level = value};
    } else {
      ++age;
    }
  }
};

class HumpSearch : LeftLandmarks {
 public:
  explicit HumpSearch(int lead) : LeftLandmarks(lead) {}

  void Run() const {
    if (p_onset_ >= p_end_) return;
    const int first = FirstHump();
    if (first != 0 && SecondHump(first) - first > 8) MarkNotchedP();
  }

 private:
  /// Measured from the chord between onset and end, a hump has more than half the height of the wave.
  bool StandsOut(const RunningTop& top, int least_height) const {
    const int onset_level = RecordLevel(p_onset_);
    const LevelLine chord{p_onset_, onset_level, SlopeOf(RecordLevel(p_end_) - onset_level, p_end_ - p_onset_)};
    const int height = top.level - RoundHalfEven(chord.LevelAt(top.position));
    return top.position > 0 && height > least_height && static_cast<float>(height) > 0.5F * positive_p_;
  }

  int RiseBehind(int position) const { return RecordLevel(position + 4) - RecordLevel(position); }

  /// The limb rises steeply, stops, and rises again before the apex.
  bool IsShoulder(int position) const {
    const int rise = RiseBehind(position);
    if (position < p_onset_ + 5 || rise > 1 || rise + 4 > RecordLevel(position) - RecordLevel(position - 5))
      return false;
    for (int i = position + 4; i < p_apex_; ++i) {
      if (RiseBehind(i) >= rise + 3) return true;
    }
    return false;
  }

  /// 0 = none.
  int FirstHump() const {
    RunningTop top;
    for (int i = p_onset_ + 3; i < p_end_ - 3; ++i) {
      top.Pass(i, RecordLevel(i));
      if (top.age == 0 || !StandsOut(top, 5)) continue;
      const bool has_fallen = RecordLevel(i) < top.level || RecordLevel(i - 1) < top.level;
      const bool plateau_ends_in_rise = top.age >= 4 && RiseBehind(i) > 3;
      if (top.age <= 2 ? IsShoulder(top.position) : has_fallen || plateau_ends_in_rise) return top.position;
    }
    return 0;
  }

  /// Seen from the end of the wave; 0 = none.
  int SecondHump(int first) const {
    RunningTop top;
    for (int i = p_end_ - 3; i > first + 3; --i) {
      top.Pass(i, RecordLevel(i));
      if (top.age < 3 || !StandsOut(top, 9)) continue;
      if (RecordLevel(i) < top.level || RecordLevel(i + 2) < top.level || top.age >= 4) return top.position;
    }
    return 0;
  }
};

}  // namespace

void DetectBifidPWave(int lead) { HumpSearch(lead).Run(); }

}  // namespace ecg
