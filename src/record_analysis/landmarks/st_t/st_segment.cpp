#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/landmarks/st_t/st_t_steps.h"

namespace ecg::right_side {
namespace {

/// The level of the ST segment is that of the J point, unless the segment shows a better place: a flat stretch, or the
/// end of a short slope.
class StMeasures : StTStep {
 public:
  using StTStep::StTStep;

  void Run();

 private:
  bool FlattensBehind(int position) const;
  void AimSignAtApex(int position) { sign_ = ChordSlope(position, t_apex_.at) > 0 ? 1 : -1; }
  void CheckTOnset();
  void MeasureTAboveSt();
  void NoteFallFromJPoint();

  int FindFlatStretch() const;
  void MeasureFlatStretch(int start);
  void MeasureSlopingSt();
  void TakeLevelBehindQrsTail();
  void MeasureAroundStPoint();
  void FindTOnset();
  void MeasureConvexity(int start);
  void CheckEndOfQrs();

  const int j_ = j_point_.at;
  Single& level_ = LandmarkLevel[EcgParameter::kSt];
  Single& angle_ = LandmarkLevel[EcgParameter::kStAngle];
  Single& convexity_ = LandmarkLevel[EcgParameter::kStConvexity];
  Single& t_above_st_ = LandmarkLevel[EcgParameter::kTAboveSt];
  SmallInt& form_code_ = WaveKindCodes[EcgLeadCode::kStForm];
};

void StMeasures::Run() {
  form_code_ = WaveCode::kPlainSt;
  level_ = j_point_.height;
  if (t_apex_.IsSet()) {
    CheckTOnset();
    MeasureTAboveSt();
    NoteFallFromJPoint();
    if (const int flat = FindFlatStretch(); flat > 0 && flat - j_ <= 35) {
      MeasureFlatStretch(flat);
    } else {
      MeasureSlopingSt();
    }
  }
  CheckEndOfQrs();
}

// ---- Where ST ends and T begins

/// Whether the way to the T apex is gentle from here on, and gentler than before: then no T wave stands out from ST.
bool StMeasures::FlattensBehind(int position) const {
  const double before = ChordSlope(j_, position);
  const double after = ChordSlope(position, t_apex_.at);
  return sign_ * after < sign_ * before - 0.14 && std::abs(after) < 0.62;
}

void StMeasures::CheckTOnset() {
  if (t_onset_.at <= j_ || t_onset_.at >= t_apex_.at) {
    t_onset_.at = 0;
    return;
  }
  AimSignAtApex(t_onset_.at);
  if (FlattensBehind(t_onset_.at)) t_onset_.at = 0;
}

void StMeasures::MeasureTAboveSt() {
  t_above_st_ = t_onset_.IsSet() ? t_apex_.height - t_onset_.height : 0;
  if (t_onset_.IsSet() || st_point_.IsSet()) return;

  // The middle of the way to the apex stands in for both. The baseline's origin moves there and keeps its level; the
  // levels that follow are taken against that line.
  const int middle = NearestValue(j_ + RoundHalfEven((t_apex_.at - j_) * 0.5));
  BaselineOrigin = middle;
  if (middle <= j_ || middle >= t_apex_.at) return;

  AimSignAtApex(middle);
  if (!FlattensBehind(middle)) {
    t_above_st_ = Level(t_apex_) - Level(middle);
  } else if (std::abs(ChordSlope(middle, t_apex_.at)) < 0.55) {
    st_point_.at = middle;
    st_point_.height = AmplitudeOf(st_point_.landmark);
  }
}

/// A raised J point from which the signal falls before it rises to T is the top of a J wave.
void StMeasures::NoteFallFromJPoint() {
  if (j_code_ >= WaveCode::kJWave || j_point_.height <= 4 || t_apex_.height - j_point_.height <= 15) return;
  const std::optional<int> next = ValueFrom(j_ + 3);
  const int fall = next ? Level(j_) - Level(*next) : 0;
  if (fall > 0) {
    j_code_ = WaveCode::kJWave;
    j_point_.height -= fall;
  }
}

// ---- A flat segment

/// The first of four block means in a row that are about equal, 0 = none.
int StMeasures::FindFlatStretch() const {
  const int last = t_onset_.IsSet() ? int{t_onset_.at} : t_apex_.at - 10;
  int first = j_ + 5;
  while (first <= last && !(HasValue(first) && (last - first) % kBlockLength == 0)) ++first;

  for (int i = first; i <= last; i += kBlockLength) {
    const auto differ = [&](int block, int other, int tolerance) {
      return std::abs(Level(i + block * kBlockLength) - Level(i + other * kBlockLength)) > tolerance;
    };
    if (!HasValue(i) || differ(1, 0, 1) || (differ(2, 0, 1) && differ(2, 1, 1))) continue;
    if (!differ(3, 0, 2) || !differ(3, 2, 1)) return i;
    if (!differ(-1, 0, 1)) return i - kBlockLength;
  }
  return 0;
}

void StMeasures::MeasureFlatStretch(int start) {
  const LevelLine baseline = CurrentBaseline();
  float sum = 0;
  for (const int i : {start, start + 5, start + 10}) sum += static_cast<float>(Level(i)) - baseline.LevelAt(i);
  const int level = RoundHalfEven(sum * 0.33333334F);

  level_ = level;
  if (!t_onset_.IsSet() && !st_point_.IsSet()) t_above_st_ = t_apex_.height - level;
  st_point_.at = 0;
  convexity_ = 0;
  angle_ = ChordAngle(start, start + 15);
}

// ---- A sloping or curved segment

void StMeasures::MeasureSlopingSt() {
  if (!st_point_.IsSet()) TakeLevelBehindQrsTail();
  if (st_point_.at >= t_apex_.at) st_point_.at = 0;

  // The angle leaves out the bend at the J point, and in a long segment that into the T wave.
  const int start = NearestValue(j_ + 5);
  int end = t_onset_.AtOr(t_apex_);
  if (t_onset_.at - j_ > 30) end = NearestValue(t_onset_.at - 10);
  if (start < end) angle_ = ChordAngle(start, end);

  if (st_point_.IsSet()) {
    MeasureAroundStPoint();
    return;
  }
  if (!t_onset_.IsSet()) {
    FindTOnset();
    if (start + 10 <= t_onset_.at) angle_ = ChordAngle(start, t_onset_.at);
  }
  MeasureConvexity(start);
}

/// When the last limb of the QRS runs out only behind the J point, the level is taken there.
void StMeasures::TakeLevelBehindQrsTail() {
  const int position = NearestValue(j_ + 6);
  const int next = NearestValue(position + 6);
  if (position <= j_ || next <= position) return;
  const float before = ChordAngle(j_, position);
  const float after = ChordAngle(position, next);
  const bool runs_out = last_s_.IsSet() ? before > 3 && after < before : before < -3 && after > before;
  if (runs_out) level_ = AmplitudeAt(lead_, position);
}

void StMeasures::MeasureAroundStPoint() {
  const float before = ChordAngle(j_, st_point_.at);
  const float after = ChordAngle(st_point_.at, t_onset_.AtOr(t_apex_));
  convexity_ = before - after;
  if (before * after < 0 && std::abs(before) > 6 && std::abs(after) > 6) {
    form_code_ = before > 0 ? WaveCode::kDomedSt : WaveCode::kSaggingSt;
  } else if (st_point_.at - j_ >= 10 && std::abs(before) < std::abs(angle_)) {
    angle_ = before;
  }

  const bool levels_off =
      std::abs(convexity_) > 6 && std::abs(after) < std::abs(before) && static_cast<float>(sign_) * after < 6;
  if (!t_onset_.IsSet() || levels_off) level_ = st_point_.height;

  // A segment that goes away from T, to the other side of the baseline, counts with its farther level.
  const int farthest = std::min(sign_ * t_onset_.height, sign_ * st_point_.height);
  const bool runs_against_t = farthest < 0 && farthest < sign_ * j_point_.height;
  const bool st_point_is_farther = std::abs(level_) < static_cast<float>(std::abs(st_point_.height));
  if (runs_against_t && (st_point_is_farther || std::abs(before) > 10)) level_ = st_point_.height;
}

/// The block at which the rise towards T gains most, as long as the signal hasn't gone far that way. A flat block
/// behind it takes it back.
void StMeasures::FindTOnset() {
  int position = NearestValue(j_ + 15);
  const int start_level = Level(position);
  int largest_gain = 0;
  while (position < t_apex_.at && largest_gain < 4 && sign_ * (Level(position) - start_level) < 20) {
    const int next = NearestValue(position + 5);
    const int rise = sign_ * (Level(next) - Level(position));
    const int gain = rise - sign_ * (Level(position) - Level(NearestValue(position - 5)));
    if (rise > 0 && gain > largest_gain) {
      largest_gain = gain;
      t_onset_.at = position;
    } else if (rise <= 1) {
      largest_gain = 0;
      t_onset_.at = 0;
    }
    position = next > position ? next : ValueFrom(position + 5).value_or(position + 5);
  }
  if (!t_onset_.IsSet()) t_onset_.at = NearestValue(position - 5);
}

/// The angle of the first half of the segment less that of the second.
void StMeasures::MeasureConvexity(int start) {
  const int length = t_onset_.at - j_;
  if (length < 15) return;
  const int end = length < 25 ? int{t_onset_.at} : NearestValue(t_onset_.at - 5);
  if (end - start < 20) start = j_;
  const int middle = NearestValue(RoundHalfEven((start + end) * 0.5));
  convexity_ = ChordAngle(start, middle) - ChordAngle(middle, end);
}

// ---- What the segment says about the QRS

void StMeasures::CheckEndOfQrs() {
  // A last S that is hardly deeper than a depressed ST segment is the beginning of that segment.
  Single& last_s_depth = LandmarkLevel[EcgParameter::kSecondS];
  if (last_s_depth + level_ < 5.0F && j_code_ != WaveCode::kJWave) {
    LandmarkLevel[EcgParameter::kS] = LandmarkLevel[EcgParameter::kFirstS];
    last_s_depth = 0;
  }

  // Early repolarisation: a short concave ST segment runs into a tall T wave.
  const bool t_is_tall_and_early = sign_ > 0 && t_apex_.height > 60 && t_apex_.at - j_ <= 55;
  if (j_code_ < WaveCode::kJWave && t_is_tall_and_early && convexity_ <= -4.0F && last_s_depth < 50.0F) {
    j_code_ = WaveCode::kJWave;
  }
}

}  // namespace

void MeasureStSegment(StTCycle& st_t) { StMeasures(st_t).Run(); }

}  // namespace ecg::right_side
