#include "record_analysis/landmarks/qrs_end_corrections.h"

#include <algorithm>
#include <cstdlib>

#include "record_analysis/landmarks/cycle_in_lead.h"

namespace ecg::right_side {
namespace {

/// The upstroke of an S wave takes at most so many samples (80 ms).
constexpr int kLongestUpstroke = 20;

class QrsEndCorrection : CycleInLead, VertexWalk {
 public:
  QrsEndCorrection(int& vertex, int lead, int cycle) : CycleInLead(lead, cycle), VertexWalk(vertex) {}

  /// At most one correction is made.
  void Run() {
    if (EndAtSlowSecondR()) return;
    if (SecondRIsTWave()) {
      DropSecondR();
    } else if (IsRestOfWiderComplex()) {
      MoveOnsetToCommonOne();
    } else if (JPointIsUpTheTWave()) {
      MoveJPointToBend();
    }
  }

 private:
  bool EndAtSlowSecondR();
  bool KeepsFalling() const;
  bool SecondRIsTWave() const;
  void DropSecondR();
  bool IsRestOfWiderComplex() const;
  void MoveOnsetToCommonOne();
  bool JPointIsUpTheTWave() const;
  void MoveJPointToBend();
  int NearestToOnsetLevel(int first, int last) const;
};

/// In the right chest leads a high second R that falls slowly is an elevated, coved ST segment: the complex ends at its
/// apex. False = there is none.
bool QrsEndCorrection::EndAtSlowSecondR() {
  if (lead_ < kLeadV1 || lead_ > kLeadV3) return false;
  if (last_s_.IsSet() || !second_r_.IsSet() || j_point_.at - second_r_.at <= 5) return false;

  const int height = AmplitudeOf(second_r_.landmark);
  while (Height(1) > -5 && KeepsFalling()) ++vertex_;
  if (height < 20 || SlopeOf(height, Sample() - second_r_.at) >= 2.1) return false;

  while (KeepsFalling()) ++vertex_;
  const int fall_length = Sample() - second_r_.at;
  if (fall_length <= 13) return false;

  j_point_.at = second_r_.at;
  second_r_.at = 0;
  if (Height() < -5 && fall_length > 30) {
    j_code_ = WaveCode::kLateRFallsBelow;
  } else {
    j_code_ = Height() > 10 ? WaveCode::kLateRStaysAbove : WaveCode::kLateRFallsLevel;
  }
  return true;
}

/// A short gentler stretch doesn't end a fall.
bool QrsEndCorrection::KeepsFalling() const {
  const int angle = Angle();
  if (angle <= -11) return vertex_ < VertexCount();
  return angle <= -6 && vertex_ + 1 < VertexCount() && Angle(1) <= -11 && Length() <= 5;
}

/// A second R that comes late, and is low for its distance, is the T wave. At a fast rate T comes sooner.
bool QrsEndCorrection::SecondRIsTWave() const {
  if (!second_r_.IsSet()) return false;
  const bool is_fast = RecordMeanRR < 140;
  const int distance = second_r_.at - r_.at;
  return j_point_.at - r_.at > (is_fast ? 48 : 60) && distance > (is_fast ? 36 : 40) &&
         AmplitudeOf(second_r_.landmark) < 5 * distance;
}

void QrsEndCorrection::DropSecondR() {
  r_code_ = WaveCode::kHasR;
  end_code_ = WaveCode::kEndBehindS;
  last_s_.at = s_.at;
  s_.at = 0;
  second_r_.at = 0;
  if (last_s_.IsSet()) MoveJPointToBend();
}

/// A small complex that is much narrower than in the other leads, and begins later, has a flat first part.
bool QrsEndCorrection::IsRestOfWiderComplex() const {
  const int expected_end = ExpectedLandmark[Landmark::kJPoint];
  if (CurrentQrsOnset == 0 || expected_end == 0) return false;
  const int width = j_point_.at - qrs_onset_.at;
  if (width > 20 || width > expected_end - CurrentQrsOnset - 15) return false;

  int top = Level(r_);
  if (second_r_.IsSet()) top = std::max(top, Level(second_r_));
  int bottom = Level(j_point_);
  if (last_s_.IsSet()) bottom = std::min(bottom, Level(last_s_));
  if (s_.IsSet()) bottom = std::min(bottom, Level(s_));
  return top - bottom < 31 && CurrentQrsOnset + 10 < qrs_onset_.at;
}

void QrsEndCorrection::MoveOnsetToCommonOne() {
  const int onset = NearestValue(CurrentQrsOnset);
  qrs_onset_.at = onset;
  r_foot_.at = 0;
  if (onset < BaselineOrigin) {
    BaselineOrigin = onset;
    BaselineLevel = Level(onset);
  }

  // What was taken for a P wave there is part of the complex.
  if (LandmarkVector[Landmark::kPEnd] >= onset) LandmarkVector[Landmark::kPEnd] = 0;
  for (int landmark = Landmark::kPOnset; landmark <= Landmark::kPApex; ++landmark) {
    if (LandmarkVector[landmark] >= onset - 10) {
      LandmarkVector[landmark] = 0;
      LandmarkLevel[EcgParameter::kNegativeP] = 0;
    }
  }
}

bool QrsEndCorrection::JPointIsUpTheTWave() const {
  return Level(j_point_) - Level(qrs_onset_) >= 45 && last_s_.IsSet() && j_point_.at - last_s_.at >= kLongestUpstroke;
}

/// Puts the J point where the upstroke of the last S flattens most, once it has come back to the level of the onset.
void QrsEndCorrection::MoveJPointToBend() {
  const int last = last_s_.at + kLongestUpstroke;
  float sharpest = 0;
  for (int i = NearestToOnsetLevel(last_s_.at, last); i <= last; ++i) {
    if (!HasValue(i)) continue;
    const std::optional<int> before = ValueUpTo(i - 2);
    const std::optional<int> after = ValueFrom(i + 2);
    if (!before || !after) continue;
    const float bend = ChordAngle(*before, i) - ChordAngle(i, *after);
    if (bend > sharpest) {
      sharpest = bend;
      j_point_.at = i;
    }
  }
  if (j_point_.at == last_s_.at) {
    last_s_.at = 0;
    end_code_ = WaveCode::kEndAtOnce;
  }
}

/// The J point itself when no sample of first..last is nearer to that level.
int QrsEndCorrection::NearestToOnsetLevel(int first, int last) const {
  const auto distance = [&](int position) { return std::abs(Level(position) - Level(qrs_onset_)); };
  int nearest = j_point_.at;
  for (int i = first; i <= last; ++i) {
    if (HasValue(i) && distance(i) < distance(nearest)) nearest = i;
  }
  return nearest;
}

}  // namespace

void CorrectQrsEnd(int& vertex, int lead, int cycle) { QrsEndCorrection(vertex, lead, cycle).Run(); }

}  // namespace ecg::right_side
