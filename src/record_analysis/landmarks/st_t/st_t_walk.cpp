#include <cmath>
#include <cstdlib>

#include "record_analysis/landmarks/st_t/st_t_steps.h"

namespace ecg::right_side {
namespace {

/// A polyline that needs more vertices to reach the T apex follows noise.
constexpr int kLastVertexOfSt = 17;
/// A limb of the U wave takes at most so many samples (120 ms).
constexpr int kLongestULimb = 30;

class StTWalk : StTStep, VertexWalk {
 public:
  StTWalk(StTCycle& st_t, const TVertices& apexes, int& vertex) : StTStep(st_t), VertexWalk(vertex), apexes_(apexes) {}

  bool Run();

 private:
  enum class Phase { kSt, kTApex, kLastLimb, kSecondApex, kSecondLimb, kTEnd, kURise, kUApex, kUFall, kDone, kDrifts };

  Phase CrossSt();
  Phase MarkTApex();
  Phase FollowLastLimb();
  Phase MarkSecondApex();
  Phase FollowSecondLimb();
  Phase MarkTEnd();
  Phase FollowURise();
  Phase MarkUApex();
  Phase FollowUFall();

  bool TurnsIntoT() const;
  bool LimbEndsHere() const;
  bool LimbResumes() const;
  int OnsetOfNextCycleIfNear() const;

  const TVertices apexes_;
};

bool StTWalk::Run() {
  for (Phase phase = Phase::kSt;;) {
    // clang-format off
    switch (phase) {
      case Phase::kSt:         phase = CrossSt(); break;
      case Phase::kTApex:      phase = MarkTApex(); break;
      case Phase::kLastLimb:   phase = FollowLastLimb(); break;
      case Phase::kSecondApex: phase = MarkSecondApex(); break;
      case Phase::kSecondLimb: phase = FollowSecondLimb(); break;
      case Phase::kTEnd:       phase = MarkTEnd(); break;
      case Phase::kURise:      phase = FollowURise(); break;
      case Phase::kUApex:      phase = MarkUApex(); break;
      case Phase::kUFall:      phase = FollowUFall(); break;
      case Phase::kDone:       return true;
      case Phase::kDrifts:     return false;
    }
    // clang-format on
  }
}

// ---- ST segment

/// The last vertex that turns away from T is the ST point, the last one that turns into T its onset.
StTWalk::Phase StTWalk::CrossSt() {
  int previous_angle = apexes_.entry_angle;
  while (Advance() && vertex_ <= kLastVertexOfSt) {
    const int angle = TowardsT(vertex_);
    const int bend = BendTowardsT(vertex_);
    const int vertices_to_apex = apexes_.first - vertex_;

    if (vertices_to_apex == 0) {
      if (!t_onset_.IsSet()) t_onset_.at = Sample(-1);
      return Phase::kTApex;
    }
    if (vertices_to_apex == 1) {
      if (angle > previous_angle && bend > 0) t_onset_.at = Sample();
      if (!t_onset_.IsSet() && angle < previous_angle && bend < 0) st_point_.at = Sample();
      return Phase::kTApex;
    }
    if (vertices_to_apex == 2 && angle > 40 && (bend > BendTowardsT(vertex_ + 1) || bend > 10)) {
      t_onset_.at = Sample();  // a steep upstroke of two segments
      return Phase::kTApex;
    }

    if (angle <= 0) {
      SetLandmarkAtApex(st_point_.landmark, vertex_);
    } else if (TurnsIntoT()) {
      t_onset_.at = Sample();
    }
    previous_angle = angle;
  }
  return Phase::kDone;
}

/// The shorter the segment, the sharper its bend must be, unless the next one goes on that way.
bool StTWalk::TurnsIntoT() const {
  const int bend = BendTowardsT(vertex_);
  if (bend <= 10 || TowardsT(vertex_) <= 6) return false;
  const int length = Length();
  return length >= 11 || (length == 10 && bend > 20) || (length >= 5 && bend > 30) ||
         TowardsT(vertex_ + 1) - TowardsT(vertex_ - 1) > 15;
}

// ---- T wave

StTWalk::Phase StTWalk::MarkTApex() {
  vertex_ = apexes_.first;
  SetLandmarkAtApex(t_apex_.landmark, vertex_);
  return apexes_.second == 0 ? Phase::kLastLimb : Phase::kSecondApex;
}

StTWalk::Phase StTWalk::FollowLastLimb() {
  while (Advance()) {
    if (!LimbEndsHere()) continue;
    if (!LimbResumes()) return Phase::kTEnd;
    vertex_ += 2;
  }
  t_end_.at = D2;
  return Phase::kDone;
}

/// The limb ends where it runs out flat. That of a tall wave ends at a sharp bend near the baseline already.
bool StTWalk::LimbEndsHere() const {
  const int angle = TowardsT(vertex_);
  const bool still_falls = angle <= -7 || (angle <= -4 && Length() <= 20);
  if (!still_falls) return true;
  if (angle <= -20) return false;

  const bool has_long_tail = vertex_ < VertexCount() && std::abs(Height(1)) < 20 && Length() > 20;
  const bool is_near_baseline = std::abs(Height()) < 10 || has_long_tail;
  const auto ends_steep_fall_from = [&](int top) {
    return angle - TowardsT(top) >= 36 && sign_ * (VertexHeight(top) - Height()) >= 41;
  };
  return is_near_baseline && (ends_steep_fall_from(vertex_ - 1) || ends_steep_fall_from(vertex_ - 2));
}

/// Whether the flat stretch is only a step well above the baseline.
bool StTWalk::LimbResumes() const { return TowardsT(vertex_ + 1) < -11 && (Height() > 7 || Height(1) > 7); }

/// A trough behind an upright T wave is a phase only when it lies below the baseline. At a fast rate the window may end
/// on the next P wave, so that the line to the next complex has to confirm it.
StTWalk::Phase StTWalk::MarkSecondApex() {
  vertex_ = apexes_.second;
  if (sign_ > 0 && Height() > -2) return Phase::kTEnd;

  if (const int next_onset = OnsetOfNextCycleIfNear(); next_onset > 0) {
    LevelLine line = CurrentBaseline();
    line.slope = SlopeOf(Level(next_onset) - line.level, next_onset - line.origin);
    if (std::abs(line.slope) > kSteepestBaseline) return Phase::kDrifts;
    const int position = Sample();
    if (sign_ > 0 && line.HeightOf(Level(position), position) > -2) return Phase::kTEnd;
  }
  SetLandmarkAtApex(second_t_.landmark, vertex_);
  return Phase::kSecondLimb;
}

/// 0 = it is far away or not known.
int StTWalk::OnsetOfNextCycleIfNear() const {
  if (!HasNextCycle() || RRInterval[pass_][cycle_] >= 180) return 0;
  int onset = CycleLandmarkTable[lead_][cycle_ + 1][Landmark::kQrsOnset];
  if (onset <= 0) onset = CommonQrsOnset[pass_][cycle_ + 1];
  return onset > 0 ? NearestValue(onset) : 0;
}

/// Goes on until the signal turns again. The U wave is always upright: behind a negative second phase that turn is its
/// apex, behind a positive one its foot.
StTWalk::Phase StTWalk::FollowSecondLimb() {
  while (Advance()) {
    if (TowardsT(vertex_) >= -5) continue;
    if (sign_ > 0) return Phase::kUApex;
    SetLandmarkAtKink(t_end_.landmark, vertex_);
    return Phase::kURise;
  }
  const int last = vertex_ - 1;
  const bool has_run_out = VertexKink(last) > second_t_.at && std::abs(SegmentAngle(last)) < 10;
  t_end_.at = has_run_out ? VertexKink(last) : int{D2};
  return Phase::kDone;
}

/// A further wave follows when the signal turns the way of T again, at once or at the next vertex.
StTWalk::Phase StTWalk::MarkTEnd() {
  SetLandmarkAtKink(t_end_.landmark, vertex_);
  if (TowardsT(vertex_) <= 3) {
    if (!Advance() || Sample() > t_end_.at + 20 || TowardsT(vertex_) < 3) return Phase::kDone;
  }
  return sign_ < 0 ? Phase::kUApex : Phase::kURise;
}

// ---- U wave

StTWalk::Phase StTWalk::FollowURise() {
  while (Advance()) {
    if (Angle() > 3) continue;
    if (Sample() > t_end_.at + kLongestULimb) return Phase::kDone;
    if (Angle() <= -3) return Phase::kUApex;

    SetLandmarkAtKink(u_apex_.landmark, vertex_);  // a flat top
    return Angle(1) < -2 ? Phase::kUFall : Phase::kDone;
  }
  const int last = vertex_ - 1;
  const bool has_run_out = VertexKink(last) > t_end_.at && SegmentAngle(last) < 10;
  u_end_.at = has_run_out ? VertexKink(last) : NearestValue(D2);
  return Phase::kDone;
}

StTWalk::Phase StTWalk::MarkUApex() {
  SetLandmarkAtApex(u_apex_.landmark, vertex_);
  return Phase::kUFall;
}

StTWalk::Phase StTWalk::FollowUFall() {
  while (Advance()) {
    if (Sample() > u_apex_.at + kLongestULimb || Angle() >= -3) {
      SetLandmarkAtKink(u_end_.landmark, vertex_);
      return Phase::kDone;
    }
  }
  const int last = vertex_ - 1;
  const bool has_run_out = VertexKink(last) > u_apex_.at && SegmentAngle(last) > -10;
  u_end_.at = has_run_out ? VertexKink(last) : NearestValue(D2);
  return Phase::kDone;
}

}  // namespace

bool WalkOverStT(StTCycle& st_t, const TVertices& apexes, int& vertex) { return StTWalk(st_t, apexes, vertex).Run(); }

}  // namespace ecg::right_side
