// The walk has passed two humps with a dip between them (for an inverted apex: upside down). Which of the three belong
// to the P wave?
//
//             earlier hump        main hump
//                  /\                /\            the earlier hump is Landmark::kEarlierPApex,
//        onset ___/  \___  dip  ____/  \___ end    the dip is Landmark::kFirstPApex
//                        \_____/

#include <algorithm>
#include <cstdlib>

#include "record_analysis/landmarks/p_wave/p_delineation.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg::p_landmarks {
namespace {

class ShapeDecision : public PStepBase {
 public:
  using PStepBase::PStepBase;

  PStep Decide() {
    DrawBaselineUnderHumps();
    MeasureHumps();

    if (EarlierHumpIsFarAndNoLarger()) return CutOffEarlierHump();
    if (OnsetIsTheRealApex()) return ShiftAllPointsEarlier();

    // One swing is far larger than the two others.
    if (Dwarfs(rise_, lesser_swing_, main_)) return KeepEarlierHump();
    if (Dwarfs(main_, lesser_swing_, rise_)) return KeepMainHump();
    if (Dwarfs(lesser_swing_, rise_, main_)) return KeepDip();
    if (Dwarfs(greater_swing_, rise_, main_)) return KeepGreaterSwing();

    // The dip is only a notch in one wave.
    if (lesser_swing_ <= 0.5 * main_ && lesser_swing_ <= 0.5 * rise_ && BeforeQrs(p_earlier_apex_) <= 30) {
      if (main_ == earlier_) p_apex_ = p_earlier_apex_;  // so near the QRS, a tie goes to the earlier hump
      JoinHumps();
      return is_final_ && BeforeQrs(p_onset_) > 66 ? FinishWithOneHump() : TakeOnsetForDip();
    }
    if (lesser_swing_ < 0.3 * main_ && lesser_swing_ < 0.3 * rise_ && HumpDistance() <= 15) {
      JoinHumps();
      const bool nothing_before = is_final_ || p_onset_ <= 0 || (p_limit_ != 0 && p_onset_ <= p_limit_ + 2);
      return nothing_before ? FinishWithOneHump() : TakeOnsetForDip();
    }

    if (HumpsAreAlikeButTooLong()) return KeepLaterWave();
    if (rise_ <= lesser_swing_ && rise_ <= main_) return DropLowEarlierHump();
    if (HumpsAreSeparateWaves()) return EarlierWaveWins() ? KeepEarlierHump() : BeginAtDip();
    if (main_ < rise_ && main_ < lesser_swing_) {
      const bool too_long = main_ > 3 && BeforeQrs(p_first_apex_) > 30 && BeforeQrs(p_onset_) > 50;
      return too_long ? KeepLaterWave() : DropLowMainHump();
    }
    if (lesser_swing_ <= 14 && HumpDistance() < 30) return KeepNotchedWave();
    return KeepLaterWave();
  }

 private:
  void DrawBaselineUnderHumps() {
    int start = D1;
    if (p_onset_ > D1 && is_final_) {
      start = p_onset_;
      D1Level = Level(p_onset_);
    }
    if (r_foot_ == 0) r_foot_ = qrs_onset_;
    if (const int end = p_end_ > 0 ? p_end_ : qrs_onset_; end > 0) {
      BaselineOrigin = end;
      BaselineLevel = Level(end);
    }
    BaselineSlope = SlopeOf(BaselineLevel - D1Level, BaselineOrigin - start);
  }

  void MeasureHumps() {
    onset_ = sign_ * AmplitudeAt(lead_, p_onset_);
    earlier_ = sign_ * AmplitudeAt(lead_, p_earlier_apex_);
    dip_ = sign_ * AmplitudeAt(lead_, p_first_apex_);
    main_ = sign_ * AmplitudeAt(lead_, p_apex_);
    rise_ = earlier_ - onset_;
    lesser_swing_ = std::min(earlier_, main_) - dip_;
    greater_swing_ = std::max(earlier_, main_) - dip_;
  }

  // ---- What the humps look like

  static bool Dwarfs(int swing, int one, int other) { return swing >= 2.5 * one && swing >= 2.5 * other; }
  int BeforeQrs(int position) const { return qrs_onset_ - position; }
  int HumpDistance() const { return p_apex_ - p_earlier_apex_; }

  bool EarlierHumpIsFarAndNoLarger() const {
    const bool is_near = HumpDistance() < 25 && p_apex_ - p_onset_ < 35;
    return BeforeQrs(p_first_apex_) >= 30 && !is_near && main_ > 0.7 * rise_;
  }

  /// The inverted apex is next to nothing, and the walk has stopped on top of an upright wave.
  bool OnsetIsTheRealApex() const { return sign_ < 0 && !is_final_ && -onset_ > 1.5 * main_ && main_ <= 2; }

  bool HumpsAreAlikeButTooLong() const {
    const bool alike = earlier_ < 1.8 * main_ && earlier_ > 0.5555555555555556 * main_ && std::abs(dip_) < main_;
    const int dip_distance = BeforeQrs(p_first_apex_);
    return alike && (dip_distance > 62 || (p_onset_ > 0 && BeforeQrs(p_onset_) > 55 && dip_distance >= 30));
  }

  bool HumpsAreSeparateWaves() const {
    if (HumpDistance() >= 30 && std::abs(dip_) < 3) return true;
    const int main_swing = main_ - dip_;
    return HumpDistance() >= 25 && rise_ < 1.6 * main_swing && 1.6 * rise_ > main_swing && dip_ < 0;
  }

  /// The nearer the later wave lies to the QRS, the less it takes to outdo it.
  bool EarlierWaveWins() const {
    const int main_distance = BeforeQrs(p_apex_);
    const int earlier_distance = BeforeQrs(p_earlier_apex_);
    if (main_distance < 25 && earlier_distance <= 50 && earlier_ >= main_) return true;
    if (main_distance < 30 && earlier_distance < 61 && earlier_ >= 1.4 * main_) return true;
    return earlier_ >= 1.7 * main_ || (!is_final_ && main_distance < 20 && main_ - dip_ < 5);
  }

  // ---- Ways to go on

  PStep BeginAtDip() {
    p_onset_ = Take(p_first_apex_);
    p_earlier_apex_ = 0;
    return PStep::kFinishWalk;
  }

  /// P begins at the earlier hump. The dip is its first phase or, after MakeFirstPhaseMain, its apex.
  PStep BeginAtEarlierHump() {
    p_onset_ = Take(p_earlier_apex_);
    return PStep::kFinishWalk;
  }

  /// The earlier hump was a ripple on the first phase.
  PStep SeekAnotherEarlierHump() {
    p_onset_ = 0;
    p_earlier_apex_ = 0;
    return PStep::kSeekEarlierApex;
  }

  /// One hump is left, and nothing more is looked for before it.
  PStep FinishWithOneHump() {
    p_first_apex_ = 0;
    return PStep::kFinishWalk;
  }

  /// One hump is left, but its onset may be just another dip: the walk goes on from there.
  PStep TakeOnsetForDip() {
    p_first_apex_ = Take(p_onset_);
    return PStep::kSeekEarlierApex;
  }

  void JoinHumps() {
    if (main_ < earlier_) p_apex_ = p_earlier_apex_;
    p_earlier_apex_ = 0;
  }

  // ---- The decisions

  PStep CutOffEarlierHump() {
    choice_.fallback = 0;
    const bool dip_is_upright_phase = sign_ < 0 && earlier_ - dip_ > 2;
    return std::abs(dip_) < std::abs(earlier_) && !dip_is_upright_phase ? BeginAtDip() : BeginAtEarlierHump();
  }

  PStep ShiftAllPointsEarlier() {
    MakeFirstPhaseMain();
    p_first_apex_ = p_earlier_apex_;
    p_earlier_apex_ = Take(p_onset_);
    return PStep::kSeekEarlierOnset;
  }

  PStep KeepEarlierHump() {
    p_apex_ = Take(p_earlier_apex_);
    p_end_ = p_first_apex_;
    return is_final_ ? FinishWithOneHump() : TakeOnsetForDip();
  }

  PStep KeepMainHump() {
    if (is_final_) return lesser_swing_ > 0.25 * main_ ? BeginAtEarlierHump() : BeginAtDip();
    const bool far_enough = p_apex_ - p_onset_ >= 20 && BeforeQrs(p_onset_) >= 40;
    return far_enough ? BeginAtDip() : SeekAnotherEarlierHump();
  }

  PStep KeepDip() {
    MakeFirstPhaseMain();
    if (is_final_) return BeginAtEarlierHump();
    p_onset_ = 0;
    p_earlier_apex_ = 0;
    while (vertex_ >= 2 && Sample() < p_apex_ - 2) --vertex_;
    return PStep::kSeekOnset;
  }

  PStep KeepGreaterSwing() {
    const bool leads_to_main_hump = rise_ <= main_ && earlier_ < main_ && BeforeQrs(p_apex_) >= 8;
    if (leads_to_main_hump) {
      return !is_final_ && BeforeQrs(p_earlier_apex_) < 45 ? SeekAnotherEarlierHump() : BeginAtEarlierHump();
    }
    MakeFirstPhaseMain();
    if (is_final_) return BeginAtEarlierHump();
    p_first_apex_ = p_earlier_apex_;
    return SeekAnotherEarlierHump();
  }

  /// An inverted apex right at the QRS is rather the end of an upright wave.
  PStep KeepLaterWave() {
    if (sign_ >= 0 || p_end_ != 0) return BeginAtDip();
    MakeFirstPhaseMain();
    return BeginAtEarlierHump();
  }

  PStep DropLowEarlierHump() {
    if (is_final_) return BeginAtEarlierHump();
    const bool is_no_noise =
        AtrialActivityLevel[lead_] <= 0 && std::max(std::abs(dip_), std::abs(main_)) <= 2 * std::abs(rise_);
    return r_foot_ - p_earlier_apex_ <= 38 || is_no_noise ? SeekAnotherEarlierHump() : BeginAtEarlierHump();
  }

  /// The earlier hump and the dip are the two phases of P.
  PStep DropLowMainHump() {
    if (!is_final_) return ShiftAllPointsEarlier();
    MakeFirstPhaseMain();
    p_first_apex_ = Take(p_earlier_apex_);
    return PStep::kFinishWalk;
  }

  PStep KeepNotchedWave() {
    if (BeforeQrs(p_apex_) > 14) MarkNotchedP();
    JoinHumps();
    if (is_final_ || (r_foot_ - p_onset_ > 38 && 2 * rise_ < main_)) {
      return 1.4 * rise_ < main_ ? BeginAtDip() : FinishWithOneHump();
    }
    return onset_ >= 0 ? FinishWithOneHump() : TakeOnsetForDip();
  }

  const bool is_final_ = search_.onset_is_final;

  /// Heights above the baseline, counted in the direction of the main hump.
  int onset_ = 0;
  int earlier_ = 0;
  int dip_ = 0;
  int main_ = 0;
  /// From the onset to the earlier hump; from the dip to the lower and to the higher hump.
  int rise_ = 0;
  int lesser_swing_ = 0;
  int greater_swing_ = 0;
};

}  // namespace

PStep DecideShape(PDelineation& search) { return ShapeDecision(search).Decide(); }

}  // namespace ecg::p_landmarks
