// Whether the P wave is upright, inverted or biphasic, and the sizes of its phases.

#include <cstdlib>

#include "record_analysis/landmarks/p_wave/bifid_p_wave.h"
#include "record_analysis/landmarks/p_wave/p_delineation.h"

namespace ecg::p_landmarks {
namespace {

// Decides by the sign and relative size of the two phases whether one or both count. A lone or
// dominant phase is measured by itself, comparable ones together, and both ways end in the sum
// from which the duration step goes on. A first phase that is rejected instead becomes the onset,
// and the step returned then sends the search back to an earlier stage, with no size or shape code
// set here.
class KindDecision : public PStepBase {
 public:
  using PStepBase::PStepBase;

  PStep Classify() {
    if (p_apex_ == 0) return PStep::kCorrect;
    if (p_first_apex_ == 0) return MeasureOnePhase();

    // The limits are uneven: before an upright apex a dip of 2 is no phase, but before an inverted
    // one a rise of 2 is.
    const bool first_phase_is_none = (sign_ > 0 && p_first_height_ > -3) || (sign_ < 0 && p_first_height_ < 2);
    if (first_phase_is_none) {
      p_onset_ = Take(p_first_apex_);
      return PStep::kComplete;
    }
    return sign_ > 0 ? JudgeDownThenUp() : JudgeUpThenDown();
  }

 private:
  PStep JudgeDownThenUp() {
    const int depth = -p_first_height_;
    const int height = p_height_;
    const bool dips_before_p_is_due = p_limit_ > 0 && p_first_apex_ <= p_limit_ + 5 && depth < height;
    // A dip of 5 before a height of 20 is dropped, since 4 * 5 <= 20; one of 6 stays unless it
    // comes too early or lies over 20 samples before the apex.
    if (dips_before_p_is_due || 4 * depth <= height || (depth <= height && p_apex_ - p_first_apex_ > 20)) {
      p_onset_ = Take(p_first_apex_);
      p_earlier_apex_ = 0;
      search_.boundary_revised = true;
      return PStep::kFinishWalk;
    }
    if ((depth > height && qrs_onset_ - p_apex_ < 20) || depth >= 4 * height) {
      KeepFirstPhase();
      p_first_height_ = 0;
      return MeasureOnePhase();
    }
    return MeasureTwoPhases(height, depth);
  }

  PStep JudgeUpThenDown() {
    const int height = p_first_height_;
    const int depth = sign_ * p_height_;
    // A slight dip that lasts until the QRS is the PQ segment, lowered by the recovery of the atria.
    const bool dip_is_pq_segment = height > 2 * depth && depth < 4 && LastsUntilQrs();
    if (!dip_is_pq_segment && PhasesAreComparable()) {
      LandmarkLevel[EcgParameter::kPSharpness] = SlopeAngleChange(lead_, sign_ < 0 ? p_first_apex_ : p_apex_);
      return MeasureTwoPhases(height, -p_height_);
    }
    if (dip_is_pq_segment || depth < height + 2) {
      KeepFirstPhase();
    } else {
      // The rise is too small to count, so it marks the onset, but only when far enough before the
      // common QRS onset; otherwise the onset found earlier stands.
      if (common_onset_ - p_first_apex_ >= 26) p_onset_ = p_first_apex_;
      p_first_apex_ = 0;
    }
    return MeasureOnePhase();
  }

  bool LastsUntilQrs() const {
    if (p_end_ > 0) return p_end_ - p_onset_ >= 30 && qrs_onset_ - p_end_ <= 5;
    return qrs_onset_ - p_onset_ >= 30 && p_first_apex_ - p_onset_ <= 20;
  }

  // Above 4 both phases count whatever their ratio, so 5 and 30 pass; smaller ones must differ by
  // less than four times, so 3 and 11 pass but 3 and 12 do not.
  bool PhasesAreComparable() const {
    const int first = p_first_height_;
    const int second = std::abs(p_height_);
    return (first > 4 && second > 4) || (first > 1 && second > 1 && first < 4 * second && second < 4 * first);
  }

  void KeepFirstPhase() {
    p_height_ = p_first_height_;
    MakeFirstPhaseMain();
  }

  PStep MeasureTwoPhases(int height, int depth) {
    WaveKindCodes[EcgLeadCode::kPShape] = WaveCode::kBiphasicP;
    positive_p_ = height;
    negative_p_ = depth;
    return SumPhases();
  }

  PStep MeasureOnePhase() {
    const int sign = sign_ > 0 ? 1 : -1;
    // A wave that ends a little beyond the baseline is measured from its end.
    const bool overshoots = sign * p_end_height_ < 0 && std::abs(p_end_height_) < std::abs(p_height_);
    // An upright height of 10 that ends at -2 gives 12; multiplying by the sign makes an inverted
    // wave's size positive too.
    const int size = sign * (overshoots ? p_height_ - p_end_height_ : int{p_height_});
    if (sign < 0) {
      negative_p_ = size;
      if (negative_p_ > kSmallPSize) WaveKindCodes[EcgLeadCode::kPShape] = WaveCode::kInvertedP;
      return SumPhases();
    }
    positive_p_ = size;
    LandmarkLevel[EcgParameter::kPSharpness] = SlopeAngleChange(lead_, p_apex_);
    if (positive_p_ > kSmallPSize) WaveKindCodes[EcgLeadCode::kPShape] = WaveCode::kUprightP;
    if (size > 5 && !IsNotchedP() && p_onset_ > 0 && p_end_ > 0) DetectBifidPWave(lead_);
    return SumPhases();
  }

  PStep SumPhases() {
    p_size_ = positive_p_ + negative_p_;
    return PStep::kMeasureDuration;
  }
};

}  // namespace

PStep Classify(PDelineation& search) { return KindDecision(search).Classify(); }

}  // namespace ecg::p_landmarks
