#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/landmarks/st_t/st_t_steps.h"

namespace ecg::right_side {
namespace {

/// Where the walk to the sharpest bend stopped. Angles are towards T.
struct BendWalk {
  int position;
  float leaving;
  float arriving;
  float sharpest_bend;
};

/// Goes back from the T apex, block by block, to where the upstroke begins.
class TOnsetSearch : StTStep {
 public:
  using StTStep::StTStep;

  void Run();

 private:
  int FootOfUpstroke() const;
  void JudgeShortSt();
  bool FirstPhaseIsSt(float last_angle) const;
  std::optional<BendWalk> PlaceOnsetAtBend(int foot);
  void MoveOnsetOutOfDip();
  void TakeDipAt(int position);
  void TakeHumpBefore(int position);
  void TakeNotchOfUpstroke();
  void PlaceStPoint();

  // One or two blocks away; beside the QRS, where the samples lie otherwise, the next one with a value.
  int BackWithinSt(int position, int step, int least_step) const;
  std::optional<int> Back(int position) const {
    return HasValue(position - 5) ? position - 5 : ValueUpTo(position - 3);
  }
  std::optional<int> Ahead(int position, int step = 5, int least_step = 3) const {
    return HasValue(position + step) ? position + step : ValueFrom(position + least_step);
  }

  /// Angle of a chord against the baseline.
  float Angle(int from, int to) const { return static_cast<float>(ChordDegrees(from, to) - B0); }
  float AngleTowardsT(int from, int to) const { return static_cast<float>(sign_) * Angle(from, to); }

  const int j_ = j_point_.at;
  /// Samples from the J point to the T apex.
  const int span_ = t_apex_.at - j_;
};

void TOnsetSearch::Run() {
  st_point_.at = 0;
  t_onset_.at = 0;
  const int foot = FootOfUpstroke();
  if (foot - j_ <= 10) {
    JudgeShortSt();
    return;
  }

  const std::optional<BendWalk> walk = PlaceOnsetAtBend(foot);
  if (!walk) return;
  if (t_onset_.at - j_ < 15) {
    if (AngleTowardsT(j_, t_onset_.at) < 0) MoveOnsetOutOfDip();
    return;
  }

  // The bend is one towards T already. With the sign of T once more, it all but keeps inverted T waves out of the
  // search for a wave before their onset.
  const float upward_bend = static_cast<float>(sign_) * walk->sharpest_bend;
  if (walk->arriving < 0 && walk->leaving > 10 && upward_bend > 20) {
    TakeDipAt(walk->position);
    TakeHumpBefore(walk->position);
  }
  if (span_ > 30 && upward_bend > 15) TakeNotchOfUpstroke();
  PlaceStPoint();
}

/// The result has no value only when it lies before the J point.
int TOnsetSearch::BackWithinSt(int position, int step, int least_step) const {
  if (HasValue(position - step)) return position - step;
  int back = position - least_step;
  while (back > j_ && !HasValue(back)) --back;
  return back;
}

/// Where the rise from block to block, seen from the apex, has passed its steepest part and clearly lessens.
int TOnsetSearch::FootOfUpstroke() const {
  int position = BackWithinSt(t_apex_.at, 5, 2);
  int reference = Level(t_apex_) - Level(position);
  for (;;) {
    int before = BackWithinSt(position, 5, 2);
    if (before < j_) return position;
    int rise = Level(position) - Level(before);

    const int loss = sign_ * (reference - rise);
    if (loss > 1) {
      if (loss > 2 || position < j_ + 10) return position;
      // So small a loss may be noise: two blocks on either side decide.
      before = BackWithinSt(position, 10, 7);
      rise = Level(position) - Level(before);
      const std::optional<int> after = Ahead(position, 10, 7);
      if (!after || sign_ * (Level(*after) - Level(position) - rise) > 1) return position;
    }
    if (sign_ * rise > reference) reference = rise;
    position = before;
  }
}

/// The upstroke begins at the J point, so that T has no onset. If it is convex, it has an ST point.
void TOnsetSearch::JudgeShortSt() {
  const int start = NearestValue(j_ + 5);
  const int middle = NearestValue(j_ + RoundHalfEven(span_ * 0.5));
  if (middle - start < 3 || t_apex_.at - 5 <= middle) return;
  const int end = BackWithinSt(t_apex_.at, 5, 3);
  if (end - middle < 3) return;

  const float convexity = AngleTowardsT(start, middle) - AngleTowardsT(middle, end);
  const float least_convexity = second_t_.IsSet() ? 6.0F : Angle(middle, end) > 15 ? 12.0F : 9.0F;
  if (convexity < least_convexity) return;

  std::optional<int> st_point = NearestValue(j_ + RoundHalfEven(span_ * 0.75) - 5);
  if (*st_point <= j_) st_point = Ahead(j_);
  const std::optional<int> after = st_point ? Ahead(*st_point) : std::nullopt;
  if (!after) return;

  if (FirstPhaseIsSt(Angle(*st_point, *after))) {
    st_point_.CopyFrom(t_apex_);
    t_apex_.TakeOver(second_t_);
    sign_ = -sign_;
  } else if (AngleTowardsT(*st_point, *after) < 30) {
    st_point_.at = *st_point;
  }
}

/// An early, round and smaller first phase is a domed ST segment.
bool TOnsetSearch::FirstPhaseIsSt(float last_angle) const {
  const bool is_early_dome = (std::abs(last_angle) < 20 && span_ <= 30) || (std::abs(last_angle) < 30 && span_ <= 25);
  return second_t_.IsSet() && SecondPhaseIsLarger() && is_early_dome;
}

/// Goes on from the foot while the signal still rises; the onset stays out of the first quarter behind the J point.
std::optional<BendWalk> TOnsetSearch::PlaceOnsetAtBend(int foot) {
  const std::optional<int> after = Ahead(foot);
  std::optional<int> before = Back(foot);
  if (!after || !before) return std::nullopt;

  BendWalk walk{foot, AngleTowardsT(foot, *after), AngleTowardsT(*before, foot), 0};
  walk.sharpest_bend = walk.leaving - walk.arriving;
  int onset = foot;
  while (walk.arriving >= 2) {
    walk.position = *before;
    if (walk.position <= j_ + 5 || walk.position - j_ < 0.25 * span_) break;
    before = Back(walk.position);
    if (!before) return std::nullopt;
    walk.leaving = walk.arriving;
    walk.arriving = AngleTowardsT(*before, walk.position);

    const float bend = walk.leaving - walk.arriving;
    if (bend > walk.sharpest_bend) {
      onset = walk.position;
      walk.sharpest_bend = bend;
    } else if (bend > 0.5F * walk.sharpest_bend && walk.leaving > 20) {
      onset = walk.position;  // a lesser bend, but from here on the signal is as steep as a T wave
    }
    if (bend <= 1 && walk.arriving <= 15) break;
  }
  t_onset_.at = onset;
  return walk;
}

/// The bend is the bottom of a short sagging ST segment: T begins where the signal is back at the level of the J point.
void TOnsetSearch::MoveOnsetOutOfDip() {
  std::optional<int> onset = ValueFrom(t_onset_.at + 5);
  while (onset && *onset < t_apex_.at - 10 && sign_ * (Level(*onset) - Level(j_)) < 0) onset = ValueFrom(*onset + 1);
  if (!onset) return;
  st_point_.at = t_onset_.at;
  t_onset_.at = *onset;
}

// ---- Atrial waves in the ST segment

/// A dip right before the upstroke may be an inverted P wave.
void TOnsetSearch::TakeDipAt(int position) {
  const std::optional<int> near = ValueUpTo(position - 5);
  const std::optional<int> far = near ? ValueUpTo(*near - 5) : std::nullopt;
  if (!far) return;
  const int rim = sign_ * (Level(*far) - Level(*near)) > 0 ? Level(*far) : Level(*near);
  if (sign_ * (rim - Level(position)) >= 5) {
    HiddenAtrialWavePeak = position;
    HiddenAtrialWaveHeight = Level(position) - rim;
  }
}

/// When the polyline has a hump before that dip, the hump is the wave.
void TOnsetSearch::TakeHumpBefore(int position) {
  int dip = 1;
  while (HasVertex(dip) && VertexSample(dip) < position) ++dip;
  const auto has_room_before = [&](int vertex) { return vertex > 2 && VertexSample(vertex - 2) > j_; };
  if (dip < 4 || !HasVertex(dip) || !has_room_before(dip)) return;

  int top = dip - 1;
  while (has_room_before(top) && BendTowardsT(top - 1) < BendTowardsT(top)) --top;
  int foot = top - 1;
  while (has_room_before(foot) && BendTowardsT(foot - 1) > BendTowardsT(foot)) --foot;
  if (BendTowardsT(top) >= -10 || BendTowardsT(foot) <= 10 || position - VertexSample(top) > 20) return;

  const auto height_above = [&](int vertex) {
    return std::abs(Level(VertexSample(top)) - Level(VertexSample(vertex)));
  };
  HiddenAtrialWavePeak = VertexSample(top);
  HiddenAtrialWaveStart = VertexSample(foot);
  HiddenAtrialWaveHeight = std::max(height_above(foot), height_above(dip));
}

/// The last place before the apex where the polyline turns towards T and right back.
void TOnsetSearch::TakeNotchOfUpstroke() {
  for (int top = 3; top <= VertexCount() - 2; ++top) {
    const bool lies_in_st = VertexSample(top - 1) > j_ && VertexSample(top + 1) < t_apex_.at;
    if (!lies_in_st || BendTowardsT(top - 1) <= 10 || BendTowardsT(top) >= -15) continue;

    const int t_height = std::abs(Level(t_apex_) - Level(t_onset_));
    if (t_apex_.at - t_onset_.at <= 10 && t_height < 25) {
      // What follows is too small for a T wave: the notch is T, and the atrial wave lies at the onset found.
      HiddenAtrialWaveStart = t_onset_.at;
      HiddenAtrialWavePeak = t_onset_.at;
      HiddenAtrialWaveHeight = t_height;
    } else {
      HiddenAtrialWaveStart = VertexSample(top - 1);
      HiddenAtrialWavePeak = VertexSample(top);
      HiddenAtrialWaveHeight = std::abs(Level(VertexSample(top)) - Level(VertexSample(top - 1)));
    }
  }
}

/// The top of a hump in the ST segment, else its middle. A steep hump is an atrial wave and leaves no ST point.
void TOnsetSearch::PlaceStPoint() {
  int top = 0;
  int height = 0;
  for (int i = j_ + 5; i < t_onset_.at - 5; ++i) {
    const int above_onset = sign_ * (Level(i) - Level(t_onset_));
    if (HasValue(i) && above_onset > height) {
      top = i;
      height = above_onset;
    }
  }

  if (top == 0) {
    st_point_.at = NearestValue(j_ + RoundHalfEven((t_onset_.at - j_) * 0.5));
  } else if (height <= 5 || SlopeOf(height, t_onset_.at - top) <= 0.5F) {
    st_point_.at = top;
  } else {
    HiddenAtrialWavePeak = top;
    HiddenAtrialWaveHeight = sign_ * height;
  }
}

}  // namespace

void PlaceTOnset(StTCycle& st_t) { TOnsetSearch(st_t).Run(); }

}  // namespace ecg::right_side
