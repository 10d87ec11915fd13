#include "record_analysis/delineation/lead/cycle_polyline.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/delineation/lead/polyline_segments.h"
#include "record_analysis/delineation_signal.h"
#include "record_analysis/qrs/qrs_point_search.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

/// Walks from one sample with a value to the next and keeps the direction of the segment that it is drawing. A step
/// that leaves this direction opens a bend. A sharp bend is a vertex at once; a gentle one must be confirmed by the
/// next step and is followed to its end, since it has its vertex somewhere in the middle.
///
/// Steps are one sample long within the QRS and a block long outside: rules on their length tell the two apart.
class PolylineWalk {
 public:
  PolylineWalk(int lead, int cycle, int direction)
      : lead_(lead), cycle_(cycle), direction_(direction), segments_(lead, direction) {}

  void Run() {
    for (Phase phase = Start(); phase != Phase::kDone;) phase = RunPhase(phase);
  }

 private:
  enum class Phase { kWalk, kOpenBend, kConfirmBend, kFollowBend, kPlaceVertex, kReachWindowEnd, kDone };

  /// A step: the sample from which it starts, its angle, and how much that differs from the direction before it.
  struct Turn {
    int position = 0;
    float angle = 0.0F;
    float change = 0.0F;
  };
  static constexpr int kMaxTurns = 10;

  Phase RunPhase(Phase phase) {
    switch (phase) {
      case Phase::kWalk:
        return Walk();
      case Phase::kOpenBend:
        return OpenBend();
      case Phase::kConfirmBend:
        return ConfirmBend();
      case Phase::kFollowBend:
        return FollowBend();
      case Phase::kPlaceVertex:
        return PlaceVertex();
      case Phase::kReachWindowEnd:
        CloseSegment(direction_ == kLeftwards ? D1 : D2);
        break;
      case Phase::kDone:
        break;
    }
    return Phase::kDone;
  }

  int Level(int sample) const { return segments_.Level(sample); }
  bool HasValue(int sample) const { return Level(sample) != kMissingSample; }
  float Angle(int from, int to) const { return static_cast<float>(segments_.ChordAngle(from, to)); }
  int Point(int point) const { return QrsPointTable[point][lead_][cycle_]; }
  bool LiesBeyond(int sample, int other) const { return (sample - other) * direction_ > 0; }
  int StepLength() const { return std::abs(current_ - step_.position); }
  void Reject() const { CycleRejected[lead_][cycle_] = kCycleRejected; }

  /// False when the walk is over. One step may pass the end of the window.
  bool StepToValidSample() {
    if (current_ < D1 || current_ > D2) return false;
    do {
      current_ += direction_;
      if (current_ < 1 || (current_ > D2 && current_ > RecordLength)) return false;
    } while (!HasValue(current_));
    return true;
  }

  /// The angle of the step is that of the line from a sample to the current one.
  void MeasureStep(int from, float reference_angle) {
    step_.angle = Angle(from, current_);
    step_.change = step_.angle - reference_angle;
  }

  // ---- Segments

  /// The first segment is the far flank of R.
  Phase Start() {
    const int r_peak = AveragedCyclePass != 0 ? int{QrsSearchPoints[kRPeak]} : Point(kRPeak);
    int start = FootOfFarFlank(r_peak);
    if (start == 0 || start == r_peak) {
      start = r_peak - direction_;
      while (!HasValue(start) && (direction_ == kLeftwards ? start <= D2 : start >= D1)) start -= direction_;
    }
    // In a disturbed lead the R peak can lie outside its complex. It would become a vertex.
    if (!HasValue(r_peak) || std::abs(Level(start)) >= -kMissingSample) {
      Reject();
      return Phase::kDone;
    }
    Polyline.B[1] = start;
    current_ = r_peak;
    before_step_ = r_peak;
    return BeginSegment(start, Angle(start, r_peak));
  }

  int FootOfFarFlank(int r_peak) const {
    if (AveragedCyclePass != 0) return QrsSearchPoints[direction_ == kLeftwards ? kTroughAfterR : kFootOfRise];
    int foot = direction_ == kLeftwards ? Point(kTroughAfterR) : std::max(Point(kFootOfRise), Point(kQrsOnset));
    if (LiesBeyond(r_peak, foot)) return foot;
    foot = r_peak - 2 * direction_;
    while (!HasValue(foot) && (direction_ == kLeftwards ? foot < RecordLength : foot > 0)) foot -= direction_;
    return foot;
  }

  Phase BeginSegment(int anchor, float angle) {
    anchor_ = anchor;
    segment_angle_ = angle;
    const bool is_steep = std::abs(angle) > 45;
    small_bend_ = is_steep ? 9 : 6;
    large_bend_ = is_steep ? 15 : 13;
    turns_[1].change = 0.0F;
    return Phase::kWalk;
  }

  Phase Walk() {
    step_.position = current_;
    if (!StepToValidSample()) return Phase::kReachWindowEnd;
    MeasureStep(step_.position, segment_angle_);

    const int vertex = Polyline.B[Polyline.jk];
    const bool still_at_vertex =
        std::abs(step_.position - vertex) == 1 && std::abs(Level(step_.position) - Level(vertex)) <= 2;
    if (still_at_vertex) return ExtendSegment();
    if (std::abs(step_.change) <= small_bend_) return SteepFlankSlackens() ? Phase::kOpenBend : ExtendSegment();

    // Waves before the R peak set in gently: the bend has begun with the step before when that turned the same way.
    if (direction_ == kLeftwards && small_bend_ < 8 && step_.change * turns_[1].change > 0) {
      step_ = turns_[1];
      current_ = behind_turns_;
    }
    return Phase::kOpenBend;
  }

  /// Near the vertical a few degrees are much: high up on the rise of R they are the top of a delta wave.
  bool SteepFlankSlackens() const {
    if (direction_ != kLeftwards || segment_angle_ >= -80 || step_.change <= 0) return false;
    const int level = Level(step_.position);
    if (Level(Polyline.B[Polyline.jk]) - level <= 50 || level - BaselineLevelAt(step_.position) < 40) return false;
    if (step_.change > 5) return true;
    int above = step_.position + 3;
    while (!HasValue(above) && above < RecordLength) ++above;
    return step_.angle - Angle(above, step_.position) > 3.5F;
  }

  Phase ExtendSegment() {
    segment_angle_ = static_cast<float>((segment_angle_ + segments_.ChordAngle(anchor_, current_)) / 2);
    KeepAsFirstTurn();
    return Phase::kWalk;
  }

  /// Returns the sample at which the segment ends, 0 = the cycle is rejected.
  int CloseSegment(int end) const {
    if (!HasValue(end)) end = NearestValidSample(lead_, end);
    const int start = segments_.OpenStart();
    // A vertex right at the end of the window gets a short segment beyond it.
    if (end == start && (end <= D1 || end >= D2) && current_ >= 1 && current_ <= ExtendedLength) {
      end = NearestValidSample(lead_, end + 4 * direction_);
    }
    if (end == start) {
      Reject();
      return 0;
    }
    segments_.Close(end);
    return end;
  }

  // ---- Bends

  void KeepAsFirstTurn() {
    turns_[1] = step_;
    turn_count_ = 1;
    behind_turns_ = current_;
  }
  /// A change of direction, above 0 when it goes the way of the bend.
  float AlongBend(float change) const { return turns_[1].change < 0 ? -change : change; }

  Phase OpenBend() {
    KeepAsFirstTurn();
    return IsSharpBend() || HasLeftQrs() ? Phase::kPlaceVertex : Phase::kConfirmBend;
  }

  bool IsSharpBend() const {
    const float change = std::abs(step_.change);
    if (segment_angle_ < -80 || change > 80 || (change > 30 && StepLength() > 1)) return true;

    // The means of blocks have little noise, so that less is enough.
    if (StepLength() <= 2 || std::abs(before_step_ - step_.position) <= 2) return false;
    if (change > large_bend_ && std::abs(segment_angle_) <= 70) return true;
    const bool outside_qrs = current_ < Point(kQrsOnset) || current_ > Point(kQrsEnd);
    const bool levels_off = step_.angle * static_cast<float>(FloatSign(segment_angle_)) < 10.5F;
    return outside_qrs && change > 10.5F && std::abs(segment_angle_) <= 45 && levels_off;
  }

  /// The walk has reached the edge of the complex, and the last closed segment began within it.
  bool HasLeftQrs() const {
    const int edge = Point(direction_ == kLeftwards ? kQrsOnset : kQrsEnd);
    return Polyline.jk >= 2 && !LiesBeyond(edge, current_) && LiesBeyond(edge, Polyline.B[Polyline.jk - 1]);
  }

  /// Looks at the step of the bend and the next one together.
  Phase ConfirmBend() {
    before_step_ = step_.position;
    step_.position = current_;
    if (!StepToValidSample()) return Phase::kReachWindowEnd;
    const bool got_steeper = step_.angle * static_cast<float>(FloatSign(segment_angle_)) > std::abs(segment_angle_);
    if (got_steeper) segment_angle_ = step_.angle;
    MeasureStep(before_step_, segment_angle_);

    const float bend = AlongBend(step_.change);
    if (bend > small_bend_ - 2) return Phase::kFollowBend;
    if (bend >= 0) return ExtendSegment();
    if (bend < -large_bend_) {  // the true bend goes the other way
      KeepAsFirstTurn();
      return Phase::kFollowBend;
    }
    MeasureStep(step_.position, segment_angle_);
    return std::abs(step_.change) > small_bend_ ? Phase::kOpenBend : DropBend();
  }

  /// The bend was noise. If the signal goes on turning the other way, the last step is walked again.
  Phase DropBend() {
    before_step_ = current_;
    if (!StepToValidSample()) return Phase::kReachWindowEnd;
    MeasureStep(before_step_, step_.angle);
    current_ = AlongBend(step_.change) < 0 ? step_.position : before_step_;
    return ExtendSegment();
  }

  Phase FollowBend() {
    current_ = behind_turns_;
    do {
      step_.position = current_;
      if (!StepToValidSample()) break;
      MeasureStep(step_.position, turns_[turn_count_].angle);
      if (BendIsOver() || turn_count_ == kMaxTurns) break;
      turns_[++turn_count_] = step_;
      behind_turns_ = current_;
    } while (!HasLeftQrs() && std::abs(step_.position - turns_[1].position) <= 10);
    return Phase::kPlaceVertex;
  }

  bool BendIsOver() const {
    const float bend = AlongBend(step_.change);
    if (bend < 0 || (bend < 5 && std::abs(current_ - turns_[1].position) > 2)) return true;
    return StepLength() >= 6 && bend < 0.5F * AlongBend(turns_[1].change);
  }

  // ---- Vertices

  Phase PlaceVertex() {
    const Turn sharpest = SharpestTurn();
    const Turn last = turns_[turn_count_];
    const bool has_corner = std::abs(sharpest.change) > 50;
    const bool ends_steep_flank = std::abs(segment_angle_) > 60 && !has_corner;
    const int isoline_point = ends_steep_flank ? 0 : IsolinePointOfBend();
    const int apex = ends_steep_flank ? 0 : ApexOfBend();
    const int chosen = ends_steep_flank ? turns_[1].position : apex > 0 && !has_corner ? apex : sharpest.position;

    const int vertex = CloseSegment(chosen);
    if (vertex == 0 || Polyline.jk >= kMaxVertices) return Phase::kDone;
    const int added = ++Polyline.jk;
    Polyline.B[added] = vertex;
    Polyline.Biz[added] = isoline_point;
    Polyline.Bwer[added] = apex;
    Polyline.StartAngle[added] = RoundHalfEven(last.angle - B0);

    if (std::abs(sharpest.change) > 40 && LiesBeyond(sharpest.position, vertex)) return ResumeAt(sharpest);
    current_ = behind_turns_;
    return BeginSegment(last.position, last.angle);
  }

  /// The bend goes on sharply behind its vertex: what follows that turn is walked again.
  Phase ResumeAt(const Turn& turn) {
    for (Integer* point : {&Polyline.Biz[Polyline.jk], &Polyline.Bwer[Polyline.jk]}) {
      if (LiesBeyond(*point, turn.position)) *point = 0;
    }
    current_ = turn.position;
    return StepToValidSample() ? BeginSegment(turn.position, turn.angle) : Phase::kDone;
  }

  Turn SharpestTurn() const {
    Turn sharpest = turns_[1];
    for (int i = 2; i <= turn_count_; ++i) {
      if (AlongBend(turns_[i].change) > AlongBend(sharpest.change)) sharpest = turns_[i];
    }
    return sharpest;
  }

  /// Where a flat stretch begins behind a wave, or ends before one; 0 = the bend lies between two limbs.
  int IsolinePointOfBend() const {
    const auto is_flat = [](float angle) { return std::abs(angle - B0) <= 13; };
    const auto runs_along_baseline = [&](int i) { return std::abs(turns_[i].angle - B0) < 6.5F; };
    int point = 0;
    if (is_flat(turns_[turn_count_].angle)) {
      for (int i = turn_count_; i >= 1 && runs_along_baseline(i); --i) point = turns_[i].position;
    } else if (is_flat(segment_angle_)) {
      point = turns_[1].position;
      for (int i = 1; i <= turn_count_ && runs_along_baseline(i); ++i) point = turns_[i].position;
    }
    return point;
  }

  /// 0 = the signal doesn't turn back. A trough as high as 10 mV is none.
  int ApexOfBend() const {
    if (turns_[turn_count_].angle * segment_angle_ >= 0) return 0;
    const bool is_peak = segment_angle_ > 0;
    int apex = 0;
    int apex_level = is_peak ? kMissingSample : 1000;
    for (int i = 1; i <= turn_count_; ++i) {
      const int level = Level(turns_[i].position);
      if (is_peak ? level <= apex_level : level >= apex_level) continue;
      apex = turns_[i].position;
      apex_level = level;
    }
    return apex;
  }

  const int lead_;
  const int cycle_;
  const int direction_;
  const polyline_drawing::Segments segments_;

  int current_ = 0;
  /// The step that led there.
  Turn step_;
  /// Where the step before that began, as of the last bend that had to be confirmed.
  int before_step_ = 0;

  // The segment that is being drawn: its running direction, the sample from which that is measured, and the changes of
  // direction that open a bend and that make it a marked one.
  float segment_angle_ = 0.0F;
  int anchor_ = 0;
  float small_bend_ = 0.0F;
  float large_bend_ = 0.0F;

  /// The steps of the bend, and the sample that the last one leads to. Outside a bend the first is the step before.
  Table<Turn, 1, kMaxTurns> turns_{};
  int turn_count_ = 0;
  int behind_turns_ = 0;
};

}  // namespace

int BaselineLevelAt(int sample) {
  return RoundHalfEven(BaselineLevel + BaselineSlope * static_cast<float>(sample - BaselineOrigin));
}

void SetBaselineAngle(int direction) { B0 = direction * AngleOfSlope(BaselineSlope); }

void ApproximatePolyline(int lead, int cycle, int direction) {
  Polyline = CyclePolyline{};
  PolylineWalk(lead, cycle, direction).Run();
}

}  // namespace ecg
