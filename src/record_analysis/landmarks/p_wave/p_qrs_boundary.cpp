// With a short PQ segment, or none, a small wave is easily put on the wrong side of the QRS onset. The first rule that
// finds such a mistake puts it right, and the P wave is completed anew. Rules return whether they have moved anything.

#include <cmath>
#include <cstdlib>

#include "record_analysis/landmarks/p_wave/p_delineation.h"

namespace ecg::p_landmarks {
namespace {

class BoundaryRevision : public PStepBase {
 public:
  using PStepBase::PStepBase;

  PStep Revise() {
    if (TakeFirstRAsP() || TakeTroughAsFootOfR() || TakeTroughAsOnsetOfUprightP()) return Repeat(PStep::kFinishWalk);
    if (FallsFromTAtFastRate() && !MeasureAgainstPreviousQrs()) return PStep::kRejected;
    if (TakeTroughAsQ() || TakeApexAsQrsOnset()) return Repeat(PStep::kFinishWalk);
    if (TakeQAsInvertedP()) return Repeat(PStep::kSeekApex);
    if (q_height_ <= -2 && (TakeQrsOnsetAsUprightP() || MoveQrsOnsetDownToPLevel())) return Repeat(PStep::kFinishWalk);
    if (FindApexBeforeEarlyQrsOnset() || ApexIsNoHigherThanOnset()) {
      TakeQrsOnsetAsInvertedP();
      return Repeat(PStep::kFinishWalk);
    }
    return PStep::kClassify;
  }

 private:
  PStep Repeat(PStep step) {
    search_.boundary_revised = true;
    return step;
  }

  /// Whether the apex stands out from the signal before it, by a clear bend or by its height.
  bool ApexHasOwnFoot() const { return search_.onset_angle_change > 25 || search_.onset_over_apex < -4; }

  /// Where it is known where P should begin, a rule may only move it later if P and QRS both begin too early.
  bool MayMoveWaveLater() const {
    return p_limit_ <= 0 || (p_onset_ <= p_limit_ - 5 && qrs_onset_ <= common_onset_ - 3);
  }

  // ---- A QRS wave is the P wave

  /// Of two R waves the first is broad and comes before the QRS of the other leads.
  bool TakeFirstRAsP() {
    const int start = q_apex_ > 0 ? q_apex_ : qrs_onset_;
    if (second_r_apex_ == 0 || (r_apex_ > common_onset_ && start > common_onset_ - 5)) return false;
    const bool too_late_for_p = p_limit_ > 0 && (start > p_limit_ + 12 || start > common_onset_);
    if (too_late_for_p && VertexSample(1) - start < 50) return false;
    if (s_apex_ - start < 15 || s_apex_ - r_apex_ < 8 || r_apex_ - start < 6) return false;

    int end = r_apex_;
    while (end < s_apex_ && (!HasValue(end) || Level(end) > Level(start))) ++end;
    const bool ends_before_qrs = p_limit_ > 0 && end < common_onset_ + 3;
    const bool is_gentle = SlopeOf(Level(r_apex_) - Level(start), end - start) <= 2.0F;
    const bool has_other_p = p_first_height_ > 8 || p_height_ > 8 || (p_apex_ > 0 && Level(p_apex_) - Level(start) > 8);
    if (!ends_before_qrs && (!is_gentle || has_other_p)) return false;

    const bool dips_behind_apex = p_apex_ > 0 && Level(p_apex_) > Level(qrs_onset_) + 5;
    if (dips_behind_apex && Level(p_apex_) > Level(r_apex_) - 5) {
      // The first R only regains the level before that dip: the dip is an inverted P.
      MakeApexStartOfInvertedP(ApexHasOwnFoot());
      qrs_onset_ = r_apex_;
      q_apex_ = s_apex_;
    } else {
      p_onset_ = dips_behind_apex ? p_apex_ : qrs_onset_;
      p_first_apex_ = dips_behind_apex ? int{qrs_onset_} : 0;
      p_apex_ = r_apex_;
      p_end_ = 0;
      sign_ = 1;
      qrs_onset_ = end;
      q_apex_ = s_apex_ > end ? int{s_apex_} : 0;
    }
    r_foot_ = Take(s_apex_);
    r_apex_ = Take(second_r_apex_);
    WaveKindCodes[EcgLeadCode::kR] = WaveCode::kHasR;
    return true;
  }

  /// The supposed QRS onset becomes the trough of P, the apex its first phase or its onset.
  void MakeApexStartOfInvertedP(bool as_first_phase) {
    if (!as_first_phase) p_onset_ = p_apex_;
    p_first_apex_ = as_first_phase ? int{p_apex_} : 0;
    p_apex_ = qrs_onset_;
    p_end_ = 0;
    sign_ = -1;
  }

  /// A broad shallow Q before the QRS of the other leads, with no P to speak of before it.
  bool TakeQAsInvertedP() {
    if (q_apex_ == 0 || q_apex_ >= r_apex_ || (common_onset_ > 0 && q_apex_ > common_onset_)) return false;
    if (std::abs(p_height_) > 6 || std::abs(p_first_height_) > 5) return false;
    if (SlopeOf(Level(r_apex_) - Level(q_apex_), r_apex_ - q_apex_) <= BaselineSlope) return false;

    const int end = ReturnFromQ();
    const int width = end - qrs_onset_;
    if (width <= 10 || -q_height_ / static_cast<double>(width) > 1.6) return false;
    if (AngleOfChord(Level(end) - Level(q_apex_), end - q_apex_) > 60.0F) return false;

    sign_ = -1;
    p_onset_ = 0;
    p_earlier_apex_ = 0;
    p_first_apex_ = 0;
    p_apex_ = Take(q_apex_);
    const bool first_r_is_end_of_p = second_r_apex_ > 0 && r_height_ - s_height_ < 20 && r_height_ < 30;
    if (first_r_is_end_of_p) {
      WaveKindCodes[EcgLeadCode::kR] = 0;
      p_end_ = r_apex_;
      qrs_onset_ = Take(s_apex_);
      r_apex_ = Take(second_r_apex_);
    } else {
      p_end_ = 0;
      qrs_onset_ = end;
    }
    r_foot_ = qrs_onset_;
    WaveKindCodes[EcgLeadCode::kWpw] = 0;
    vertex_ = 1;
    while (Sample(1) > p_apex_) ++vertex_;
    return true;
  }

  /// Where the rise from Q comes nearest to the level of the QRS onset. Samples without a value count as very low, so
  /// that the place lies within the QRS proper and not on the PQ segment.
  int ReturnFromQ() const {
    const int level = Level(qrs_onset_);
    int i = q_apex_ + 1;
    while (i < r_apex_ && (Level(i + 1) < level || std::abs(Level(i + 1) - level) < std::abs(Level(i) - level))) ++i;
    return i;
  }

  /// A shallow trough and a slow fall into Q: the top between them is the P wave.
  bool TakeQrsOnsetAsUprightP() {
    if (p_height_ >= 0 || p_first_height_ > 0 || search_.onset_over_apex > 4 || !MayMoveWaveLater()) return false;
    if (p_onset_ > 0 && p_apex_ > 0 && Level(p_apex_) + 3 < Level(p_onset_)) return false;
    const bool q_comes_before_qrs = p_limit_ > 0 && q_apex_ < common_onset_ + 2;
    const int fall_length = q_apex_ - qrs_onset_;
    const bool falls_slowly =
        fall_length >= 5 && AngleOfChord(Level(qrs_onset_) - Level(q_apex_), fall_length) <= 50.0F;
    if (!q_comes_before_qrs && !falls_slowly) return false;

    BaselineOrigin = p_apex_;
    BaselineLevel = Level(p_apex_);
    BaselineSlope = SlopeOf(BaselineLevel - D1Level, BaselineOrigin - D1);
    p_first_apex_ = 0;
    ShiftTowardsQrs(qrs_onset_, 1);
    qrs_onset_ = FallThroughBaseline();
    r_foot_ = q_apex_;
    if (q_apex_ == qrs_onset_) q_apex_ = 0;
    return true;
  }

  /// The sample between QRS onset and Q apex that lies nearest to the baseline; the last of equal ones.
  int FallThroughBaseline() const {
    int nearest = q_apex_;
    int least_distance = 32'000;
    for (int i = q_apex_; i > qrs_onset_; --i) {
      if (!HasValue(i)) continue;
      const int distance = std::abs(Level(i) - BaselineLevelAt(i));
      if (distance < least_distance) {
        least_distance = distance;
        nearest = i;
      }
    }
    return nearest;
  }

  /// An upright P falls straight into a deep Q: the QRS begins where it passes the level from which P rose.
  bool MoveQrsOnsetDownToPLevel() {
    if (p_limit_ > 0 && qrs_onset_ >= common_onset_) return false;
    if (q_height_ > -10 || q_apex_ - qrs_onset_ < 5 || p_apex_ == 0 || p_end_ > 0 || sign_ < 0) return false;
    const int foot = p_first_apex_ > 0 ? p_first_apex_ : p_onset_;
    if (foot <= 0 || Level(qrs_onset_) - 5 < Level(foot)) return false;
    for (int i = q_apex_; i > qrs_onset_; --i) {
      if (!HasValue(i) || Level(i) < Level(foot)) continue;
      qrs_onset_ = i;
      if (q_apex_ == i) r_foot_ = Take(q_apex_);
      return true;
    }
    return false;
  }

  /// The QRS begins well before that of the other leads, in a trough. Looks for the point from which the signal falls
  /// into it, and leaves that in p_apex_.
  bool FindApexBeforeEarlyQrsOnset() {
    const int trough = Level(qrs_onset_);
    if (common_onset_ - qrs_onset_ < 5 || RecordLevel(common_onset_) - trough >= 30) return false;
    if (p_apex_ > 0 && qrs_onset_ - p_apex_ <= 15 && Level(p_apex_) - trough > 7) return true;
    for (int vertex = VertexCount(); vertex >= 2; --vertex) {
      const int position = VertexSample(vertex);
      const bool is_near = qrs_onset_ - position > 5 && qrs_onset_ - position < 25;
      if (is_near && SegmentAngle(vertex - 1) - 7 > SegmentAngle(vertex) && RecordLevel(position) - trough > 7) {
        p_apex_ = position;
        return true;
      }
    }
    return false;
  }

  /// An upright P that doesn't rise but only falls, right into the QRS.
  bool ApexIsNoHigherThanOnset() const {
    if (p_height_ < 4 || ApexHasOwnFoot() || !MayMoveWaveLater() || q_apex_ > 0) return false;
    const bool is_distinct = p_height_ >= 7 || p_apex_ - p_onset_ < 10;
    const bool is_near_or_raised = qrs_onset_ - p_apex_ <= 20 || p_onset_height_ >= 0.5 * p_height_;
    const bool has_no_pq_segment = p_end_ <= 0 || qrs_onset_ - p_end_ < 10;
    return is_distinct && is_near_or_raised && has_no_pq_segment &&
           (p_onset_ <= 0 || Level(p_onset_) + 3 >= Level(p_apex_));
  }

  /// The QRS then begins where the signal regains the level of the former apex.
  void TakeQrsOnsetAsInvertedP() {
    int end = qrs_onset_;
    while (Level(end) < Level(p_apex_) && end < r_apex_ && end < common_onset_) {
      ++end;
      while (!HasValue(end) && end < r_apex_) ++end;
    }
    MakeApexStartOfInvertedP(p_height_ > 4 && p_apex_ - p_onset_ <= 20);
    p_earlier_apex_ = 0;
    qrs_onset_ = end;
    r_foot_ = end;
    q_apex_ = 0;
  }

  // ---- A phase of P belongs to the QRS, or is none

  /// The signal hardly falls into the trough but rises from it to the QRS onset: that is the slow start of R.
  bool TakeTroughAsFootOfR() {
    if (p_apex_ == 0 || p_height_ >= 0 || q_apex_ > 0 || qrs_onset_ - p_apex_ >= 15) return false;
    const bool hardly_falls = Level(p_apex_) >= Level(p_onset_) + 0.4 * p_height_;
    const bool rises_beyond_onset = Level(qrs_onset_) >= Level(p_onset_) - 0.4 * p_height_;
    if (!hardly_falls || !rises_beyond_onset || (p_first_apex_ == 0 && qrs_onset_ - p_onset_ > 20)) return false;

    const int foot = StartOfRiseFromTrough();
    if (Level(qrs_onset_) - Level(foot) > MinWaveHeight) MarkDeltaWave();
    qrs_onset_ = foot;
    p_end_ = 0;
    if (p_first_apex_ != 0) sign_ = -sign_;
    p_apex_ = Take(p_first_apex_);
    return true;
  }

  int StartOfRiseFromTrough() const {
    int later = qrs_onset_;
    for (int i = qrs_onset_ - 1; i >= p_apex_; --i) {
      if (!HasValue(i)) continue;
      if (SlopeOf(Level(later) - Level(i), later - i) < 0.5F && Level(later) - Level(p_apex_) < 5) return later;
      later = i;
    }
    return p_apex_;
  }

  /// The same further from the QRS: the rise is that of an upright P. Behind a real trough it is a delta wave.
  bool TakeTroughAsOnsetOfUprightP() {
    if (p_apex_ == 0 || p_height_ >= 0 || q_height_ < -3 || p_first_apex_ > 0 || qrs_onset_ - p_apex_ >= 40)
      return false;
    const int fall = Level(p_onset_) - Level(p_apex_);
    const int rise = Level(qrs_onset_) - Level(p_apex_);
    if (2 * fall > rise) return false;
    if (fall > 6) {
      MarkDeltaWave();
      return false;
    }
    int highest = qrs_onset_;
    int highest_level = kMissingSample;
    for (int i = p_apex_ + 1; i <= qrs_onset_ - 2; ++i) {
      if (Level(i) > highest_level) {
        highest_level = Level(i);
        highest = i;
      }
    }
    ShiftTowardsQrs(highest, 1);
    return true;
  }

  /// A short deep trough that begins with the QRS of the other leads, in a complex without Q.
  bool TakeTroughAsQ() {
    const bool has_first_phase = p_first_apex_ > 0;
    const int start = has_first_phase ? p_first_apex_ : p_onset_;
    if ((has_first_phase && p_first_height_ > 2) || p_height_ > -6 || q_height_ < -2) return false;
    if (start < common_onset_ - 2 || qrs_onset_ - start >= 20) return false;
    q_apex_ = Take(p_apex_);
    qrs_onset_ = start;
    r_foot_ = start;
    p_onset_ = 0;
    p_first_apex_ = 0;
    p_end_ = 0;
    return true;
  }

  /// The signal doesn't rise to the apex, but drops from it just when the QRS of the other leads begins.
  bool TakeApexAsQrsOnset() {
    if (q_height_ < -2 || p_apex_ == 0 || p_apex_ < common_onset_ - 4) return false;
    const bool has_first_phase = p_first_apex_ != 0;
    if (has_first_phase && (p_first_height_ <= 0 || p_first_height_ - p_height_ >= 0.4 * p_first_height_)) return false;
    const int top = has_first_phase ? p_first_apex_ : p_apex_;
    const int top_height = has_first_phase ? p_first_height_ : p_height_;
    const bool hardly_rises = Level(top) - Level(p_onset_) < 0.4 * top_height;
    const bool drops = Level(top) - Level(qrs_onset_) > 10 || (p_end_ > 0 && Level(top) - Level(p_end_) > 10);
    if (!hardly_rises || qrs_onset_ - top >= 13 || !drops) return false;

    q_apex_ = p_end_ > 0 && Level(p_end_) < Level(qrs_onset_) ? p_end_ : qrs_onset_;
    qrs_onset_ = Take(p_apex_);
    p_earlier_apex_ = 0;
    p_onset_ = 0;
    return true;
  }

  // ---- The baseline begins on the T wave

  bool FallsFromTAtFastRate() const {
    if (cycle_ < 2 || RRInterval[pass_][cycle_] > 180) return false;
    const bool begins_on_t = CyclePoint[Landmark::kTEnd][pass_][cycle_ - 1] + 10 >= p_onset_;
    return begins_on_t && p_height_ <= -6 && (p_end_ <= 0 || Level(p_end_) + 7 <= Level(p_onset_));
  }

  /// The QRS onset before is the nearest point at rest. An onset above the line from there belongs to an upright phase.
  /// False = that line is too steep to measure anything.
  bool MeasureAgainstPreviousQrs() {
    int anchor = CycleLandmarkTable[lead_][cycle_ - 1][Landmark::kQrsOnset];
    if (anchor <= 0) anchor = NearestValue(CommonQrsOnset[pass_][cycle_ - 1]);
    const LevelLine line{anchor, Level(anchor), SlopeOf(BaselineLevel - Level(anchor), BaselineOrigin - anchor)};
    if (std::abs(line.slope) > 0.5F) return false;
    if (line.HeightOf(Level(p_onset_), p_onset_) <= 4) return true;

    // When the same onset comes back, its upright phase has been refused; offering it again would never end.
    if (p_first_apex_ == 0 && p_onset_ != search_.onset_on_t_wave) {
      search_.onset_on_t_wave = p_onset_;
      if (Level(p_onset_ + kBlockLength) > Level(p_onset_)) {
        p_first_apex_ = p_onset_ + kBlockLength;
      } else {
        p_first_apex_ = p_onset_;
        p_onset_ = NearestValue(p_first_apex_ - kBlockLength);
      }
    }
    for (int landmark = Landmark::kPOnset; landmark <= Landmark::kPEnd; ++landmark) {
      const int position = LandmarkVector[landmark];
      if (position > 0) LandmarkAmplitude[landmark] = line.HeightOf(Level(position), position);
    }
    return true;
  }
};

}  // namespace

PStep ReviseBoundary(PDelineation& search) { return BoundaryRevision(search).Revise(); }

}  // namespace ecg::p_landmarks
