#include "record_analysis/landmarks/qrs_waves.h"

#include <algorithm>
#include <cstdlib>

#include "record_analysis/landmarks/left_landmarks.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg {
namespace {

// Slopes within a QRS complex, in degrees.
constexpr int kModerate = 17;
constexpr int kSteep = 30;
constexpr int kVerySteep = 43;

/// A first half of the QRS with more vertices than this is noise.
constexpr int kLastQrsVertex = 20;

class QrsWalk : LeftwardWalk {
 public:
  QrsWalk(int lead, int& vertex) : LeftwardWalk(lead, vertex) {}

  /// False = the polyline shows no QRS complex.
  bool Run() {
    vertex_ = 1;
    Phase phase = Phase::kClimb;
    while (phase != Phase::kDone && phase != Phase::kRejected) phase = RunPhase(phase);
    if (phase == Phase::kRejected) return false;
    CorrectOnset();
    return true;
  }

 private:
  enum class Phase { kClimb, kNoLimb, kDescend, kLeaveQ, kDone, kRejected };

  Phase RunPhase(Phase phase) {
    switch (phase) {
      case Phase::kClimb:
        return Climb();
      case Phase::kNoLimb:
        return JudgeApexWithoutLimb();
      case Phase::kDescend:
        return Descend();
      case Phase::kLeaveQ:
        return LeaveQ();
      default:
        return phase;
    }
  }

  // ---- What the walk notes on its way

  static void MarkNotch() { WaveKindCodes[EcgLeadCode::kRs] = WaveCode::kNotchedQrs; }

  bool TurnsBetweenUnequalVertices() const { return std::abs(Height(1) - Height()) >= 8 && Angle(-1) * Angle() < 0; }

  bool IsLowOnTheLimb(int height) const {
    return height < r_height_ - 20 && (height < kDeltaWaveHeight || height < 0.6 * r_height_);
  }

  /// A bend of the limb that stands out from the noise, yet lies far below the apex, is where a delta wave ends.
  bool IsDeltaWaveHeight(int height) const { return height > MinWaveHeight && IsLowOnTheLimb(height); }

  void NoteDeltaWaveHere() const {
    if (IsDeltaWaveHeight(Height())) MarkDeltaWave();
  }

  /// A vertex well above the present one is a peak of its own.
  void NoteDeltaWaveAhead(int ahead) const {
    if (IsDeltaWaveHeight(Height(ahead)) && Height(ahead) < Height() + 15) MarkDeltaWave();
  }

  void NoteNotch() const {
    if (Length() > 2 || TurnsBetweenUnequalVertices()) MarkNotch();
  }

  bool LiesBeforeQrs(int ahead) const { return Sample(ahead) < common_onset_ - 7; }

  // ---- Up to the R apex

  Phase Climb() {
    if (!Advance()) return Phase::kRejected;
    SetLandmarkAtApex(Landmark::kRApex, vertex_);
    r_height_ = Height();
    const bool still_rises_within_qrs =
        Angle() > 10 && VerticesLeft() > 0 && Sample(1) > common_onset_ - 3 && Length() <= 10;
    if (Angle() > kSteep || still_rises_within_qrs) return Phase::kClimb;

    if (Angle() < -kSteep) return AcceptR();
    if (VerticesLeft() == 0) return Steepness() >= kModerate ? Phase::kRejected : Phase::kNoLimb;
    if (LiesBeforeQrs(1) || Length() > 15) return Phase::kNoLimb;
    if (Angle() < -kModerate && Height() - Height(1) > 5) return AcceptR();
    return CrossFlatTop();
  }

  /// A short flat segment follows the apex: the top of a notched R, or already the PQ segment.
  Phase CrossFlatTop() {
    if (VerticesLeft() < 2) return Phase::kRejected;
    if (LiesBeforeQrs(2)) return Phase::kNoLimb;
    if (Angle(1) >= -kSteep) {
      if (VerticesLeft() >= 3 && LiesBeforeQrs(3)) return Phase::kNoLimb;
      if (Angle(2) > kSteep) {
        MarkNotch();
        return Phase::kClimb;
      }
      if (Angle(2) > -33) return Phase::kNoLimb;
      NoteNotch();
      NoteDeltaWaveAhead(2);
      ++vertex_;
    }
    return LeaveTop();
  }

  Phase LeaveTop() {
    NoteNotch();
    if (vertex_ > 2) NoteDeltaWaveAhead(1);
    return Height(1) > Height() ? Phase::kClimb : AcceptR();
  }

  static Phase AcceptR() {
    WaveKindCodes[EcgLeadCode::kR] = WaveCode::kHasR;
    return Phase::kDescend;
  }

  /// Whether the signal lies clearly below this vertex all over the place where P and the PQ segment should be.
  bool StandsAboveThePWave() const {
    bool any = false;
    for (int ahead = 1; ahead <= VerticesLeft(); ++ahead) {
      const int distance = Sample() - Sample(ahead);
      if (distance <= 31 || distance >= 87) continue;
      if (Height(ahead) > Height() - 15) return false;
      any = true;
    }
    return any;
  }

  /// No steep limb leads up to the apex. Unless a slow one does, the complex has no R and begins here.
  Phase JudgeApexWithoutLimb() {
    if (StandsAboveThePWave() && VerticesLeft() > 1) {
      ++vertex_;
      return LeaveTop();
    }
    if (Angle() < -kModerate) return AcceptR();
    if (VerticesLeft() > 0 && Sample(1) > common_onset_ - 7 && Angle(1) < -kModerate && Angle() < -5) {
      ++vertex_;
      return AcceptR();
    }
    WaveKindCodes[EcgLeadCode::kR] = WaveCode::kNoR;
    r_foot_ = r_apex_;
    const bool has_slight_rise = Angle() < -8;
    qrs_onset_ = NearestValue(Sample() - (has_slight_rise ? 4 : 2));
    if (has_slight_rise) QrsOnsetShiftedFlag[lead_] = 1;
    return Phase::kDone;
  }

  // ---- Down the limb of R

  Phase Descend() {
    if (++vertex_ > kLastQrsVertex) return Phase::kRejected;
    if (VerticesLeft() < 0) return BeginAtWindowStart();
    if (Angle() < -kSteep) {
      if (Angle() > Angle(-1) + 10) NoteSlur();
      return Phase::kDescend;
    }

    const bool gains_no_height = VerticesLeft() != 0 && Height() >= Height(1) - 5;
    if (Angle() > kSteep && !gains_no_height && Sample(1) > common_onset_ - 5) return AcceptQ();

    if (LimbFlattensIntoSlope() && IsDeltaWaveHeight(Height())) {
      MarkDeltaWave();
      return Phase::kDescend;
    }
    if (VerticesLeft() > 0) return JudgeFoot();
    if (Steepness() < kModerate) return BeginAtFoot();
    return Angle() < 0 ? BeginAtWindowStart() : AcceptQ();
  }

  /// The limb is still steep but less so than before. When that lasts, over one segment or several, R is slurred.
  void NoteSlur() const {
    const int two_lengths = Length() + Length(1);
    const int marked_bend = Angle(-1) + 30;
    const bool is_marked = Height() >= 21 || Angle() > marked_bend || Angle(1) > marked_bend;

    if (Length() > 5 || (Angle(1) < -kSteep && Height(1) >= MinWaveHeight && two_lengths > 5)) {
      if (is_marked) NoteDeltaWaveHere();
      if (Angle(1) < Angle()) MarkNotch();
    }
    if (Angle(2) < -kSteep && two_lengths + Length(2) > 5 && (is_marked || Angle(2) > marked_bend)) NoteDeltaWaveHere();

    if (Length() > 1 && Length(1) > 1 && two_lengths > 5 && IsLowOnTheLimb(Height())) {
      const bool next_falls_on = VerticesLeft() >= 2 && Angle(1) < -kModerate && Height(1) > MinWaveHeight;
      const bool next_but_one_falls_on = VerticesLeft() >= 3 && Angle(2) < -20 && Height(2) > MinWaveHeight;
      if (next_falls_on || next_but_one_falls_on) MarkDeltaWave();
    }
  }

  bool LimbFlattensIntoSlope() const {
    if (Angle() >= -kModerate || Angle() <= Angle(-1)) return false;
    const bool slope_goes_on = Angle(1) < -kModerate && Angle(1) > Angle(-1) + 25 && Length(1) < 15;
    return (Length() >= 4 && Length() <= 19) || slope_goes_on;
  }

  /// The limb is no longer steep. This is a step on it, the foot of R on the baseline, or the trough of a Q wave.
  Phase JudgeFoot() {
    const bool rounds_off = Angle() < Angle(1) && Angle() < -22 && Length() < 5;
    if (rounds_off) return Phase::kDescend;
    // The baseline was drawn from a point on the limb, so its nearness says nothing.
    if (OriginRise > 0 && FallsOnBehindStep(20)) {
      MarkDeltaWave();
      MarkNotch();
      ++vertex_;
      return Phase::kDescend;
    }
    if (Height() > -7 && Height() < 5 && Length() > 4) return BeginAtFoot();
    if (IsStepWithinQrs()) {
      NoteDeltaWaveAhead(1);
      if (Height(1) - Height() >= 4 || std::abs(Height()) > 5) MarkNotch();
      ++vertex_;
      return Phase::kDescend;
    }
    if (const int ahead = LimbBehindNotch(); ahead > 0) {
      NoteDeltaWaveAhead(ahead);
      MarkNotch();
      vertex_ += ahead - 1;
      return Phase::kDescend;
    }
    return JudgeTrough();
  }

  bool FallsOnBehindStep(int least_fall) const {
    return (Angle(1) < -least_fall && Length() <= 10) || (Angle(1) < -kModerate && Length() < 6);
  }

  bool IsStepWithinQrs() const {
    const bool within_qrs = Sample(2) > common_onset_ || (Sample(2) > common_onset_ - 3 && Height(1) > 20);
    const bool flatter_than_both_sides = Angle(-1) < Angle() && Angle(1) < Angle();
    return VerticesLeft() >= 2 && within_qrs && Length() > 2 && flatter_than_both_sides && FallsOnBehindStep(kSteep);
  }

  /// How many vertices ahead the limb falls on very steeply from well above the baseline; 0 = it doesn't.
  int LimbBehindNotch() const {
    for (int ahead = 1; ahead <= 3 && ahead < VerticesLeft(); ++ahead) {
      const int distance = Sample() - Sample(ahead);
      const bool high_for_its_distance =
          (distance < 25 && Height(ahead) >= 41) || (distance < 15 && Height(ahead) > MinWaveHeight);
      if (Angle(ahead) < -kVerySteep && Height(ahead) < Height() + 15 && high_for_its_distance) return ahead;
    }
    return 0;
  }

  /// The limb has ended. A Q wave needs a rise that is short, steep enough and within the QRS of the other leads.
  Phase JudgeTrough() {
    if (LiesBeforeQrs(1) || Length() > 17) return BeginAtFoot();
    const bool rise_ends_soon =
        Angle(1) < Angle() || (Length() + Length(1) < 11 && Angle(2) < Angle(1) && Angle(2) < Angle());
    if (Angle() > kModerate && rise_ends_soon) return AcceptQ();

    const bool r_is_tiny = Level(r_apex_) - Level(Sample()) < 15;
    if (r_is_tiny && Angle() < kModerate && Sample(2) <= common_onset_) return BeginAtFoot();
    if (Sample(1) < common_onset_ - 1 && AngleToHorizontal() < 6.0F) return BeginAtFoot();
    const bool has_round_bottom = (Length() < 5 && Angle(1) > kSteep) || (Length() == 5 && Angle(1) > kVerySteep);
    if (has_round_bottom) return AcceptQ();

    if (VerticesLeft() > 1) {
      if (HasVerySteepSegmentAhead()) {
        if (Height() < 0 && Angle() > 0) return AcceptQ();
        MarkNotch();
        return Phase::kDescend;
      }
      const bool is_no_wave = (Angle(1) > 0 && Angle(2) > -kSteep) || (Angle(1) < 0 && Angle(2) > kSteep);
      if (LiesBeforeQrs(2) || Steepness(1) < kSteep || is_no_wave) return BeginAtFoot();
    }

    // The complex goes on, so this was a notch.
    NoteDeltaWaveHere();
    NoteNotch();
    if (Angle(1) < Angle() && Angle(1) < Angle(-1)) MarkNotch();
    if (Angle() < 0) return Phase::kDescend;
    if (Height(1) <= Height()) ++vertex_;
    return AcceptQ();
  }

  float AngleToHorizontal() const { return static_cast<float>(Angle()) + B0; }

  bool HasVerySteepSegmentAhead() const {
    for (int ahead = 1; ahead < VerticesLeft() && Sample(ahead) > common_onset_ - 3; ++ahead) {
      if (Steepness(ahead) > kVerySteep) return true;
    }
    return false;
  }

  // ---- Out of the Q wave

  Phase AcceptQ() const {
    SetLandmarkAtApex(Landmark::kQApex, vertex_);
    return Phase::kLeaveQ;
  }

  Phase LeaveQ() {
    if (++vertex_ > kLastQrsVertex) return Phase::kRejected;
    if (VerticesLeft() < 0) return BeginAtWindowStart();
    const bool rises_on_to_baseline = Angle() > kModerate && Angle(-1) - Angle() < 30 && Height(1) < 2;
    if (Angle() > kSteep || rises_on_to_baseline) return Phase::kLeaveQ;

    if (FallsFromAPeak()) {
      --vertex_;
      return AcceptEarlierR();
    }
    if (VerticesLeft() > 1 && Length(1) < 20) {
      const bool falls_behind_top = Angle(1) < -kSteep || (Angle(1) < -kModerate && Length(1) > 2 && Height() > 3);
      if (Length() < 6 && falls_behind_top) return AcceptEarlierR();
      const bool rises_behind_step = Angle(1) > kVerySteep || (Angle(1) > kSteep && Length(1) > 2);
      if (Length() < 5 && Height() < -4 && rises_behind_step) return Phase::kLeaveQ;
    }
    if (common_onset_ > 0 && (FallsWithinQrs(1) || FallsWithinQrs(2))) return Phase::kLeaveQ;

    SetLandmarkAtKink(Landmark::kQrsOnset, vertex_);
    if (qrs_onset_ < Sample()) qrs_onset_ = Sample();
    if (q_apex_ == 0) r_foot_ = qrs_onset_;
    return Phase::kDone;
  }

  /// The flatter the fall, the more it takes to tell it from the end of a P wave.
  bool FallsFromAPeak() const {
    if (Angle() < -kVerySteep) return true;
    if (Angle() < -kSteep && Length() > 2 && Length() < 10) return true;
    if (Height() <= 2) return false;
    return (Angle() < -25 && Length() > 2 && Length() < 20) || (Angle() < -10 && Length() < 15);
  }

  bool FallsWithinQrs(int ahead) const {
    return ahead < VerticesLeft() && Angle(ahead) < -kModerate && Sample(ahead) > common_onset_;
  }

  /// What was taken for Q is an S between two R waves. Of three peaks the middle one is dropped if it is the lower.
  Phase AcceptEarlierR() {
    const bool keep_second_r =
        WaveKindCodes[EcgLeadCode::kR] == WaveCode::kRsr && Level(r_apex_) < Level(second_r_apex_);
    if (!keep_second_r) second_r_apex_ = r_apex_;
    if (!keep_second_r || Level(q_apex_) <= Level(s_apex_)) s_apex_ = q_apex_;
    WaveKindCodes[EcgLeadCode::kR] = WaveCode::kRsr;
    q_apex_ = 0;
    SetLandmarkAtApex(Landmark::kRApex, Angle() < 1 ? vertex_ : vertex_ + 1);
    ++vertex_;
    return Phase::kDescend;
  }

  // ---- The onset

  Phase BeginAtWindowStart() {
    qrs_onset_ = NearestValue(D1 + 1);
    return Phase::kDone;
  }

  /// R rises straight from the PQ segment, at most with a slight dip before it.
  Phase BeginAtFoot() {
    const auto has_left_baseline = [this] {
      return std::abs(Height()) >= 11 && std::abs(Height()) > std::abs(Height(-1)) && Steepness(-1) < kSteep;
    };
    while (vertex_ >= 2 && has_left_baseline()) --vertex_;
    r_foot_ = Sample();
    qrs_onset_ = Sample();

    const bool is_dip = Angle() > 6 && AngleToHorizontal() > 6.0F && Length() < 10;
    if (!is_dip) return Phase::kDone;
    if (r_apex_ - r_foot_ == 1 && Level(r_apex_) - Level(r_foot_) < 6) {
      // An R of one low sample is only the corner at which the complex sets off downwards.
      r_foot_ = r_apex_;
      qrs_onset_ = r_apex_;
    } else if (Height() < -1) {
      q_apex_ = Sample();
      qrs_onset_ = NearestValue(Sample() - 2);
      QrsOnsetShiftedFlag[lead_] = 1;
      if (Level(qrs_onset_) - Level(q_apex_) < 2) qrs_onset_ = Take(q_apex_);
      ++vertex_;
    }
    return Phase::kDone;
  }

  /// A vertex may lie on the last mean before the complex: the signal tells where the first wave really sets off.
  void CorrectOnset() {
    if (qrs_onset_ == 0) qrs_onset_ = q_apex_ >= 1 ? q_apex_ : r_foot_ >= 1 ? r_foot_ : r_apex_;
    if (qrs_onset_ == r_foot_ && !HasValue(qrs_onset_ + 1)) MoveFootOverFlatGap();
    if (qrs_onset_ < q_apex_) MoveOnsetToFallOfQ();
    if (q_apex_ <= qrs_onset_) q_apex_ = 0;
  }

  void MoveFootOverFlatGap() {
    int next = qrs_onset_ + 1;
    while (next <= RecordLength && !HasValue(next)) ++next;
    if (HasValue(next) && std::abs(Level(next) - Level(qrs_onset_)) < next - qrs_onset_) r_foot_ = next;
  }

  void MoveOnsetToFallOfQ() {
    int onset = qrs_onset_ + 1;
    if (HasValue(onset) && Level(onset) < Level(qrs_onset_) - 1) return;
    // From a sample without a value nothing falls, so the onset always gets over the gap.
    for (int next = onset + 1; next <= q_apex_; ++next) {
      if (!HasValue(next)) continue;
      if (Level(next) < Level(onset) - (next - 1 - onset)) break;
      onset = next;
    }
    qrs_onset_ = onset;
  }
};

}  // namespace

void DelineateQrsWaves(int& vertex, int lead, int cycle) {
  MinWaveHeight = std::clamp<int>(LeadLevelMax[lead], 8, 15);
  if (!QrsWalk(lead, vertex).Run()) RejectCycle(lead, cycle);
}

}  // namespace ecg
