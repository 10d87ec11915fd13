#include "record_analysis/landmarks/p_wave/p_onset_choice.h"

#include <algorithm>
#include <cstdlib>

#include "record_analysis/landmarks/left_landmarks.h"

namespace ecg::p_landmarks {
namespace {

class OnsetJudgement : LeftwardWalk {
 public:
  OnsetJudgement(int lead, int& vertex, OnsetChoice& choice) : LeftwardWalk(lead, vertex), choice_(choice) {}

  void Judge() {
    if (Sample(1) >= 1 ? IsOnset() : IsOnsetAtLastVertex()) p_onset_ = Sample();
    if (p_onset_ == 0) {
      RememberBend();
    } else if (qrs_onset_ > D1) {
      CheckAgainstQrsOnset();
    }
  }

 private:
  int BeforeQrs(int ahead) const { return qrs_onset_ - Sample(ahead); }
  int Bend() const { return std::abs(Angle() - Angle(-1)); }
  bool EndsSteeperStretch() const { return Steepness() <= 0.625 * Steepness(-1) && Length() > 12; }

  /// Degrees up to which a segment is flat: fewer when the P wave is expected to begin well before this vertex.
  int FlatAngle() const {
    const bool too_early_to_stop = p_limit_ > 0 && Sample() - p_limit_ >= 15 && vertex_ < 30;
    const bool nothing_bends_there = (Sample(1) < 1 || p_limit_ - Sample(1) > 10) && p_limit_ - D1 > 10;
    return too_early_to_stop && !nothing_bends_there ? 3 : 5;
  }

  bool IsOnset() const {
    const int flat = FlatAngle();
    // A PQ of 300 ms is long enough: don't be fussy.
    if (BeforeQrs(0) >= 75 && BeforeQrs(1) >= 87) return Steepness() <= flat + 2 && Length() > 10;
    if (Steepness() <= flat) {
      if (Length() > 10 && !IsPlateauOfP(flat)) return true;
      if (IsSharpFoot()) return true;
    }
    return EndsSteeperStretch() && BeforeQrs(0) > 59 && Steepness() <= flat + 5;
  }

  /// The signal moves again right behind the flat segment, still close to the apexes.
  bool IsPlateauOfP(int flat) const {
    const int last_apex = std::max<int>({p_apex_, p_first_apex_, p_earlier_apex_});
    return Steepness(1) >= flat && BeforeQrs(1) < 63 && last_apex - Sample(1) < 21;
  }

  /// A short flat segment will do when the wave leaves it with a clear bend and no other wave lies right before it.
  bool IsSharpFoot() const {
    const bool on_baseline = std::abs(Height()) <= 3 || (Length() == 10 && BeforeQrs(1) > 52);
    if (!on_baseline || Bend() <= 13) return false;
    if (Steepness(1) < 7) return true;
    const bool may_be_within_p = BeforeQrs(1) < 53 && p_apex_ - Sample(1) < 21;
    return Steepness(1) < 15 && Length() >= 10 && !may_be_within_p;
  }

  bool IsOnsetAtLastVertex() const {
    const int flat = FlatAngle();
    // P may then well begin outside the window.
    const bool window_is_short = BeforeQrs(0) < 48 && qrs_onset_ - D1 < 58;
    if (window_is_short) return Steepness() <= flat && Length() > 10;
    return Steepness() <= flat || (Steepness() <= flat + 2 && Length() > 12) || EndsSteeperStretch();
  }

  void RememberBend() {
    const bool is_foot = Steepness(-1) > Steepness() && Bend() > 10 && p_apex_ - Sample() >= 10;
    const bool better_foot_follows =
        Length() <= 10 && VerticesLeft() > 0 && Steepness(1) < Steepness() && std::abs(Angle(1) - Angle()) >= Bend();
    if (!is_foot || better_foot_follows || Bend() <= choice_.fallback_change) return;
    choice_.fallback = Sample();
    choice_.fallback_change = Bend();
  }

  void CheckAgainstQrsOnset() {
    const LevelLine line{qrs_onset_, Level(qrs_onset_), SlopeOf(BaselineLevel - D1Level, BaselineOrigin - D1)};
    B0 = -AngleOfSlope(line.slope);
    const auto height_of = [&](int position) { return position == 0 ? 0 : line.HeightOf(Level(position), position); };
    const int onset_height = height_of(p_onset_);
    if (std::abs(onset_height) > std::abs(Height())) return;
    BaselineOrigin = line.origin;
    BaselineLevel = line.level;
    BaselineSlope = line.slope;

    const int wave_size = std::max(std::abs(height_of(p_apex_)), std::abs(height_of(p_first_apex_)));
    if (p_earlier_apex_ != 0 || wave_size >= onset_height + 2) {
      if (Length(-1) > 44) choice_.is_credible = false;
    } else if ((p_limit_ > 0 && p_onset_ < p_limit_ - 10) || wave_size + 2 < onset_height) {
      p_onset_ = 0;
    }
  }

  OnsetChoice& choice_;
};

}  // namespace

void ChoosePOnsetVertex(int vertex, int lead, OnsetChoice& choice) { OnsetJudgement(lead, vertex, choice).Judge(); }

}  // namespace ecg::p_landmarks
