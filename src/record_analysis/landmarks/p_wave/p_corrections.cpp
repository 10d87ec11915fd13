// What is left of the measures of P when noise and the waves of the cycle before are taken into account.

#include <algorithm>

#include "base/rounding.h"
#include "record_analysis/delineation/t_wave_end.h"
#include "record_analysis/landmarks/p_wave/p_candidates.h"
#include "record_analysis/landmarks/p_wave/p_delineation.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg::p_landmarks {
namespace {

class Correction : public PStepBase {
 public:
  using PStepBase::PStepBase;

  PStep Correct() {
    if (FirstRIsDeltaWave()) MarkDeltaWave();
    if (cycle_ > 0) SubtractTpSwing();
    if (IsUWave()) {
      CycleLandmark19Level[lead_][cycle_ - 1] = RoundHalfEven(p_size_);
      DropDurations();
      return PStep::kDone;
    }
    if (!DurationIsCredible()) p_duration_ = 0.0F;
    if (cycle_ == kRepresentativeCycle) return PStep::kDone;

    if (!search_.search_repeated && p_apex_ > 0) {
      const int apex = p_apex_;
      FindPWaveCandidates(pass_, lead_, cycle_, sign_);
      if (p_apex_ > 0 && p_apex_ != apex) {
        search_.search_repeated = true;
        return PStep::kComplete;
      }
    }
    if (RealPHidesInPreviousT()) {
      positive_p_ = 0.0F;
      negative_p_ = 0.0F;
      p_size_ = 0.0F;
      DropDurations();
    }
    return PStep::kDone;
  }

 private:
  float OfPreviousCycle(int parameter) const { return CycleParameters[lead_][cycle_ - 1][parameter]; }

  void DropDurations() {
    pq_ = 0.0F;
    p_duration_ = 0.0F;
  }

  /// A PQ below 120 ms, and a low first R that hardly falls before the tall second one.
  bool FirstRIsDeltaWave() const {
    const bool short_pq = pq_ > 0.0F && pq_ < 30.0F && p_height_ > 5;
    const bool is_low_step =
        r_height_ - s_height_ < 20 && (r_height_ < kDeltaWaveHeight || r_height_ < 0.6 * s_height_);
    return short_pq && is_low_step && second_r_height_ > r_height_ && second_r_height_ > 50;
  }

  /// The waves between T and P ride on P as well; on a long P wave they make less of a difference.
  void SubtractTpSwing() {
    int swing = TpSwing[lead_][cycle_];
    if (swing <= 0) return;
    if (p_duration_ > 15.0F) swing = RoundHalfEven(swing * 0.6);
    positive_p_ = std::max(positive_p_ - static_cast<float>(swing), 0.0F);
    negative_p_ = std::max(negative_p_ - static_cast<float>(swing), 0.0F);
    p_size_ = positive_p_ + negative_p_;
    if (p_size_ < 2.0F) DropDurations();
  }

  /// A long wave far from the QRS that follows a much larger T wave at once and in the same direction.
  bool IsUWave() const {
    if (cycle_ <= 1 || pq_ <= 52.0F || p_onset_ - CycleTEnd[pass_][cycle_ - 1] > 10) return false;
    const bool lead_shows_u_waves = lead_ >= kLeadV1 && lead_ <= kLeadV5;
    const bool is_broad =
        p_duration_ >= 30.0F || (p_duration_ >= 25.0F && LandmarkLevel[EcgParameter::kPSharpness] < 30.0F);
    if (p_duration_ <= 42.0F && !(lead_shows_u_waves && is_broad)) return false;

    const auto dwarfs = [](float t_size, float size) { return t_size > 3.0F && t_size > size * 0.1F * 4.0F; };
    if (sign_ > 0) return negative_p_ == 0.0F && dwarfs(OfPreviousCycle(EcgParameter::kPositiveT), positive_p_);
    return sign_ < 0 && positive_p_ == 0.0F && dwarfs(OfPreviousCycle(EcgParameter::kNegativeT), negative_p_);
  }

  bool DurationIsCredible() const {
    const bool end_is_a_guess =
        p_end_ == 0 && (pq_ >= 60.0F || WaveKindCodes[EcgLeadCode::kPShape] == WaveCode::kBiphasicP);
    const bool drowns_in_noise = p_size_ < kSmallPSize || p_size_ < 1.4 * AtrialActivityLevel[lead_];
    return !end_is_a_guess && !drowns_in_noise && p_duration_ > 10.0F && p_duration_ < 50.0F;
  }

  bool RealPHidesInPreviousT() const {
    if (cycle_ <= 1) return false;
    const float hidden_size = CycleTAmplitude[lead_][cycle_ - 1];
    const auto is_outdone = [hidden_size](float size) { return size < 4.0F && hidden_size > 1.5F * size; };
    return is_outdone(p_size_) && is_outdone(OfPreviousCycle(EcgParameter::kP));
  }
};

}  // namespace

PStep Correct(PDelineation& search) { return Correction(search).Correct(); }

}  // namespace ecg::p_landmarks
