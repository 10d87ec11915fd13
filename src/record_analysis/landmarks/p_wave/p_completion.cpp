// Whatever the walk has left is made into a P wave with an onset. The baseline is then drawn from the start of the
// window to the QRS onset, and all landmarks so far are measured against it.

#include <cmath>

#include "record_analysis/landmarks/p_wave/p_delineation.h"

namespace ecg::p_landmarks {
namespace {

class Completion : public PStepBase {
 public:
  using PStepBase::PStepBase;

  PStep FinishWalk() {
    const bool first_phase_is_stray = p_first_apex_ > 0 && p_apex_ - p_first_apex_ > 50 && p_onset_ == 0;
    if (first_phase_is_stray) p_first_apex_ = 0;
    if (p_first_apex_ != 0) return PStep::kComplete;

    const bool is_short_and_inverted =
        sign_ < 0 && qrs_onset_ - p_apex_ < 20 && p_onset_ > 0 && qrs_onset_ - p_onset_ <= 35;
    if (is_short_and_inverted) AddUprightFirstPhase();
    if (p_onset_ == 0 && !BeginsOnT() && HasDeltaWave() && p_apex_ > 0 && qrs_onset_ - p_apex_ < 40) {
      PlaceWaveAtDeltaWave();
    }
    return PStep::kComplete;
  }

  PStep Complete() {
    if (p_apex_ == 0) {
      p_onset_ = 0;
      DropAllButOnset();
    } else if (p_onset_ >= p_apex_) {
      p_apex_ = 0;
      MeasureLandmarks();  // the later steps need the heights of the QRS waves
      return PStep::kDone;
    }

    const bool onset_was_missing = p_onset_ == 0;
    if (!SettleOnset()) return PStep::kRejected;
    const float former_slope = BaselineSlope;
    if (!DrawBaseline()) return PStep::kRejected;
    if (IsTailOfT()) DropAllButOnset();
    MeasureLandmarks();

    if (onset_was_missing) {
      if (EndIsTheRealApex()) {
        ShiftTowardsQrs(p_end_, -sign_);
        return PStep::kComplete;
      }
      if (sign_ * p_height_ < 0) {
        p_apex_ = 0;
        return PStep::kDone;
      }
    }
    if (BeginsOnT()) ReviseWaveOnT();
    if (p_onset_height_ < 0) MeasureTroughsFromOnset();

    // The new baseline falls so much more steeply that it passes above an upright P.
    const bool baseline_is_wrong =
        sign_ > 0 && p_height_ < 0 && BaselineSlope < -0.1 && std::abs(former_slope) < std::abs(BaselineSlope) * 0.75F;
    if (baseline_is_wrong) return PStep::kRejected;
    return search_.search_repeated || search_.boundary_revised ? PStep::kClassify : PStep::kReviseBoundary;
  }

 private:
  /// The onset of a short inverted wave is the apex of an upright phase when the signal rose to it.
  void AddUprightFirstPhase() {
    int lowest = p_onset_;
    for (int i = p_onset_ - 1;; --i) {
      while (!HasValue(i) && i > D1 && i > p_onset_ - 20) --i;
      const bool falls_on = Level(i) < Level(lowest) || (Level(i) == Level(lowest) && p_onset_ - i <= 10);
      if (!HasValue(i) || !falls_on) break;
      lowest = i;
    }
    if (Level(p_onset_) - 2 > Level(lowest)) {
      p_first_apex_ = p_onset_;
      p_onset_ = lowest;
    }
  }

  bool HasDeltaWave() const {
    if (WaveKindCodes[EcgLeadCode::kWpw] == WaveCode::kDeltaWave) return true;
    return cycle_ == kRepresentativeCycle && EcgResult.LeadCodes[lead_][EcgLeadCode::kWpw] == WaveCode::kDeltaWave;
  }

  /// With pre-excitation P runs into the QRS: the supposed apex, which has no onset, is itself the onset.
  void PlaceWaveAtDeltaWave() {
    const bool has_end = p_end_ > 0;
    const int apex = has_end ? int{p_end_} : NearestValue(qrs_onset_ - 3);
    if (!has_end && sign_ > 0 && qrs_onset_ < common_onset_ && q_apex_ == 0 && r_apex_ > common_onset_) {
      qrs_onset_ = NearestValue(common_onset_);
      r_foot_ = qrs_onset_;
    }
    ShiftTowardsQrs(apex, -sign_);
  }

  void DropAllButOnset() {
    p_earlier_apex_ = 0;
    p_first_apex_ = 0;
    p_apex_ = 0;
    p_end_ = 0;
  }

  /// False = an inverted wave that fills the window and has no onset: that is a T wave.
  bool SettleOnset() {
    const int fallback = choice_.fallback;
    if (p_onset_ == 0 && fallback > 0 && p_apex_ > fallback && (p_first_apex_ == 0 || p_first_apex_ >= fallback)) {
      p_onset_ = fallback;
    }
    if (p_onset_ == 0) return GuessOnset();
    if (!BeginsOnT() && qrs_onset_ - p_onset_ > 20) {
      D1 = p_onset_;
      choice_.is_credible = true;
    }
    return true;
  }

  bool GuessOnset() {
    p_onset_ = D1;
    if (p_limit_ > 0) {
      const auto fits_limit = [this](int apex) { return apex == 0 || apex - 10 >= p_limit_; };
      if (p_apex_ > p_limit_ && fits_limit(p_earlier_apex_) && fits_limit(p_first_apex_)) {
        p_onset_ = NearestValue(p_limit_);
      } else if (p_apex_ - p_onset_ >= 30 && sign_ < 0) {
        return false;
      }
    }
    if (qrs_onset_ - p_onset_ > 60 && !BeginsOnT() && (p_end_ == 0 || p_end_ - p_onset_ > 50)) {
      choice_.is_credible = false;
    }
    return true;
  }

  /// False = nothing is left of the window.
  bool DrawBaseline() {
    D1Level = Level(D1);
    if (qrs_onset_ > D1) {
      BaselineOrigin = qrs_onset_;
      BaselineLevel = Level(qrs_onset_);
    }
    if (D1 >= BaselineOrigin) return false;
    BaselineSlope = SlopeOf(BaselineLevel - D1Level, BaselineOrigin - D1);
    SetBaselineAngle(kLeftwards);
    return true;
  }

  /// A long slow rise from far before the QRS is the signal's return from the T wave.
  bool IsTailOfT() const {
    const int length = qrs_onset_ - p_onset_;
    const bool too_long = (length >= 87 && !choice_.is_credible) || length > 250;
    return too_long && p_first_apex_ == 0 && sign_ > 0 && (p_end_ == 0 || RecordLevel(p_onset_) < RecordLevel(p_end_));
  }

  void MeasureLandmarks() {
    for (int landmark = Landmark::kPOnset; landmark <= Landmark::kSecondRApex; ++landmark) {
      const int position = LandmarkVector[landmark];
      LandmarkAmplitude[landmark] = position == 0 ? 0 : AmplitudeAt(lead_, position);
    }
    // The phases of a biphasic wave are so narrow that the means of five samples flatten them.
    if (p_first_apex_ > 3) {
      p_first_height_ = ExactHeight(p_first_apex_, sign_ < 0);
      if (p_apex_ != 0) p_height_ = ExactHeight(p_apex_, sign_ > 0);
    }
  }

  int ExactHeight(int apex, bool is_upright) const {
    return RecordAmplitude(is_upright ? RecordMaxNear(lead_, apex) : RecordMinNear(lead_, apex));
  }

  /// The apex lies where P should only begin, and the end reaches further to the other side of the baseline.
  bool EndIsTheRealApex() const {
    const int end_depth = -sign_ * p_end_height_;
    return p_earlier_apex_ == 0 && p_first_apex_ == 0 && end_depth > 2 && end_depth > sign_ * p_height_ &&
           p_limit_ + 10 > p_apex_ && qrs_onset_ - p_end_ > 10;
  }

  void DropMainPhase() {
    p_apex_ = 0;
    p_height_ = 0;
  }

  void DropFirstPhase() {
    p_first_apex_ = 0;
    p_first_height_ = 0;
  }

  /// On the slope of T the polyline shows bends that are no waves, and hides an upright phase right behind the onset.
  void ReviseWaveOnT() {
    const int sign = sign_ > 0 ? 1 : -1;
    if (sign * p_height_ < 0) DropMainPhase();
    if (sign * p_first_height_ > 0) DropFirstPhase();
    const bool onset_is_highest =
        p_onset_height_ > 0 && p_onset_height_ > p_first_height_ && p_onset_height_ > p_height_;
    if (!onset_is_highest) return;

    const int hidden_apex = NearestValue(p_onset_ + kBlockLength);
    if (p_height_ >= 0 && p_first_height_ >= 0) {
      sign_ = 1;
      p_apex_ = hidden_apex;
      p_height_ = AmplitudeAt(lead_, hidden_apex);
      return;
    }
    sign_ = -1;
    if (p_first_height_ < p_height_) {
      p_apex_ = p_first_apex_;
      p_height_ = p_first_height_;
    }
    p_first_apex_ = hidden_apex;
    p_first_height_ = AmplitudeAt(lead_, hidden_apex);
  }

  /// A trough counts only by what it lies below an onset that is itself below the baseline.
  void MeasureTroughsFromOnset() {
    if (p_first_height_ < 0) {
      p_first_height_ = p_first_height_ - p_onset_height_;
      if (p_first_height_ >= 0) {
        p_onset_ = p_first_apex_;
        DropFirstPhase();
      }
    }
    if (p_height_ < 0) {
      p_height_ = p_height_ - p_onset_height_;
      if (p_height_ >= 0) DropMainPhase();
    }
  }
};

}  // namespace

PStep FinishWalk(PDelineation& search) { return Completion(search).FinishWalk(); }
PStep Complete(PDelineation& search) { return Completion(search).Complete(); }

}  // namespace ecg::p_landmarks
