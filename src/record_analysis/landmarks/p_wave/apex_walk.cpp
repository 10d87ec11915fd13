// From the QRS onset over the PQ segment to the end of the P wave, and up to its apex.

#include <cmath>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/landmarks/p_wave/p_delineation.h"

namespace ecg::p_landmarks {
namespace {

class ApexWalk : public PStepBase {
 public:
  using PStepBase::PStepBase;

  /// The first segment is the PQ segment, or already the limb of a P wave that reaches the QRS.
  PStep LeaveQrs() {
    if (VerticesLeft() <= 0 || Sample(1) < D1) return PStep::kFinishWalk;
    if (Length() >= 4 && Angle() > 8) {
      sign_ = 1;
      return PStep::kSeekApex;
    }
    if (IsFlatForItsLength()) return PStep::kCrossPqSegment;
    sign_ = SignOfAngle();
    const bool turns_back = AngleTowardsApex(1) <= -5 || (AngleTowardsApex(1) <= -3 && Length(1) <= 12);
    return turns_back ? PStep::kSeekApex : PStep::kCrossPqSegment;
  }

  PStep CrossPqSegment() {
    if (!Advance()) return PStep::kFinishWalk;
    if (IsWithinPqSegment()) return PStep::kCrossPqSegment;
    SetLandmarkAtKink(Landmark::kPEnd, vertex_);
    sign_ = SignOfAngle();
    if (sign_ == 0) return PStep::kCrossPqSegment;
    if (HasNextVertex()) return PStep::kSeekApex;

    // The window ends within the wave. That is a P wave only where it is known to rise from the T wave.
    if (p_limit_ > 0 && FollowsTClosely(p_end_)) {
      p_apex_ = NearestValue(RoundHalfEven((p_limit_ + p_end_) * 0.5));
    } else {
      DropWave();
    }
    return PStep::kFinishWalk;
  }

  PStep SeekApex() {
    if (!Advance()) return PStep::kRejected;
    SetLandmarkAtApex(Landmark::kPApex, vertex_);
    choice_.ForgetFallback();
    const bool long_and_flat = Length() > 24 && (Steepness() < 4 || (Steepness() == 4 && LeadCount >= 2));
    const bool flat_at_qrs = Length() >= 10 && Steepness() < 4 && qrs_onset_ - p_apex_ <= 10;
    return long_and_flat || flat_at_qrs ? JudgeStep() : Climb();
  }

 private:
  int SignOfAngle() const { return FloatSign(static_cast<float>(Angle())); }

  bool IsFlatForItsLength() const {
    return Steepness() < (Length() < 7 ? 20 : Length() <= 12 ? 8 : Length() <= 25 ? 5 : 3);
  }

  bool IsWithinPqSegment() const {
    if (VerticesLeft() < 2) return false;
    const bool is_ripple =
        std::abs(Height() - Height(1)) < 3 && std::abs(Level(Sample(1)) - Level(Sample())) < 3 && Length() < 7;
    const bool steeper_one_follows = Steepness(1) > Steepness() || (VerticesLeft() > 2 && Steepness(2) > Steepness());
    return (Steepness() < 7 || is_ripple) && (steeper_one_follows || qrs_onset_ - Sample() == 10);
  }

  bool FollowsTClosely(int position) const {
    return cycle_ > 1 && BeginsOnT() && position - CycleLandmarkTable[lead_][cycle_ - 1][Landmark::kUEnd] < 30;
  }

  void DropWave() {
    p_apex_ = 0;
    p_end_ = 0;
  }

  /// The signal stays at the level of the supposed apex: this is a step rather than a wave.
  PStep JudgeStep() {
    const int before_qrs = qrs_onset_ - p_apex_;
    const int over_qrs_onset = Level(p_apex_) - Level(qrs_onset_);
    if (before_qrs > 0 && before_qrs < 20 && std::abs(over_qrs_onset) > 10) {
      // So high a step so near is the beginning of the QRS; a steep one downwards leads into a Q wave.
      if (over_qrs_onset >= before_qrs && q_apex_ == 0 && r_apex_ > qrs_onset_) q_apex_ = qrs_onset_;
      qrs_onset_ = p_apex_;
    } else if (before_qrs > 0 && p_end_ != 0) {
      const int step = std::abs(Level(p_apex_) - Level(p_end_));
      const bool returns_slowly = AngleTowardsApex() <= -3 || Length() <= 10;
      if (step >= 3 && returns_slowly) {
        if (before_qrs > 20 || (before_qrs > 10 && Length() > 24)) return PStep::kFinishWalk;
      } else if (step > 5 && qrs_onset_ - p_end_ < 20) {
        // The flat stretch is the baseline, and the wave lies between it and the QRS.
        ShiftTowardsQrs(p_end_, -sign_);
        return PStep::kComplete;
      }
    }
    DropWave();
    return PStep::kCrossPqSegment;
  }

  PStep Climb() {
    if (!HasNextVertex()) {
      const bool has_no_apex = AngleTowardsApex() >= 0 && p_end_ > 0;
      if (has_no_apex && !FollowsTClosely(p_apex_)) DropWave();
      return PStep::kFinishWalk;
    }
    if (AngleTowardsApex(-1) - AngleTowardsApex() > 20) NoteKnee();
    if (search_.first_rising_vertex == 0) search_.first_rising_vertex = vertex_;
    if (AngleTowardsApex() < 1) return PStep::kSeekOnset;

    const bool steepens = AngleTowardsApex(-1) < AngleTowardsApex();
    if (!steepens) {
      const bool is_shoulder = Length() > 9 && Steepness() < 3 && Steepness(1) > 13;
      if (is_shoulder) NoteNotch();
    } else if (vertex_ == search_.first_rising_vertex) {
      // A slight slope before the real rise still belongs to the PQ segment.
      const float slope = Sample() < p_end_ ? SlopeOf(Level(Sample()) - Level(p_end_), p_end_ - Sample()) : 0.0F;
      if (std::abs(slope) <= 0.3) SetLandmarkAtKink(Landmark::kPEnd, vertex_);
    } else if (AngleTowardsApex(-1) < sign_ * SegmentAngle(search_.first_rising_vertex)) {
      NoteNotch();  // the limb had flattened and now rises again
    }
    return PStep::kSeekApex;
  }

  /// Two knees 40 ms apart are two humps.
  void NoteKnee() {
    if (search_.first_knee == 0) {
      search_.first_knee = vertex_;
    } else if (VertexSample(search_.first_knee) - Sample() > 9) {
      NoteNotch();
    }
  }

  void NoteNotch() const {
    if (qrs_onset_ - p_apex_ > 14) MarkNotchedP();
  }
};

}  // namespace

PStep LeaveQrs(PDelineation& search) { return ApexWalk(search).LeaveQrs(); }
PStep CrossPqSegment(PDelineation& search) { return ApexWalk(search).CrossPqSegment(); }
PStep SeekApex(PDelineation& search) { return ApexWalk(search).SeekApex(); }

}  // namespace ecg::p_landmarks
