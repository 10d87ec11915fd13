#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/landmarks/st_t/st_t_steps.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg::right_side {
namespace {

struct Bump {
  int trough;  ///< before it
  int top;
  int height;
};

/// Follows the limb behind the larger phase of T. Where its fall slows down abruptly, a P wave may begin. "Fall" and
/// "rise" are meant as for an upright phase.
class ShoulderSearch : StTStep {
 public:
  using StTStep::StTStep;

  void Run();

 private:
  /// A stretch of one block on the limb.
  struct Step {
    int from;
    int rise;
  };
  std::optional<Step> StepFrom(int position) const;
  std::optional<Step> StepBehind(const Step& step) const;

  int FindShoulder() const;
  std::optional<Bump> BumpBehind(int shoulder) const;
  bool IsWave(const Bump& bump) const;
  void Take(const Bump& bump);
  void PreferApexAtHalfCycle(const Bump& bump);
  bool FallsAgainBehind(int trough) const;

  int Above(int position, int reference) const { return polarity_ * (Level(position) - Level(reference)); }

  const bool is_second_phase_ = second_t_.IsSet() && SecondPhaseIsLarger();
  const int polarity_ = is_second_phase_ ? -sign_ : sign_;
  const int apex_ = is_second_phase_ ? second_t_.at : t_apex_.at;
  const int end_ = is_second_phase_ ? int{u_end_.at} : second_t_.AtOr(u_end_);
};

void ShoulderSearch::Run() {
  const int shoulder = FindShoulder();
  const std::optional<Bump> bump = shoulder > 0 ? BumpBehind(shoulder) : std::nullopt;
  if (!bump) return;

  if (IsWave(*bump)) {
    Take(*bump);
  } else if (Above(shoulder, end_) > 10 && FallsAgainBehind(bump->trough)) {
    HiddenAtrialWavePeak = t_apex_.at;  // the shoulder is the T wave, and what stands on it the atrial one
  }
}

std::optional<ShoulderSearch::Step> ShoulderSearch::StepFrom(int position) const {
  const std::optional<int> to = ValueFrom(position + kBlockLength);
  if (!to) return std::nullopt;
  return Step{position, Above(*to, position)};
}

std::optional<ShoulderSearch::Step> ShoulderSearch::StepBehind(const Step& step) const {
  const std::optional<int> from = ValueFrom(step.from + kBlockLength);
  return from ? StepFrom(*from) : std::nullopt;
}

/// 0 = none.
int ShoulderSearch::FindShoulder() const {
  for (std::optional<Step> step = StepFrom(apex_); step;) {
    const std::optional<Step> next = StepBehind(*step);
    if (!next || next->from >= end_ - 5) break;
    const int slowing = next->rise - step->rise;
    if ((slowing >= 3 && next->rise > -5) || (slowing >= 10 && next->rise > -10)) return next->from;
    step = next;
  }
  return 0;
}

std::optional<Bump> ShoulderSearch::BumpBehind(int shoulder) const {
  const std::optional<int> behind = ValueFrom(shoulder + kBlockLength);
  if (!behind) return std::nullopt;

  int top = *behind;
  for (int i = *behind; i < end_ - 5; ++i) {
    if (HasValue(i) && Above(i, top) > 0) top = i;
  }
  int trough = shoulder;
  for (int i = shoulder - 5; i < top; ++i) {
    if (HasValue(i) && Above(i, trough) < 0) trough = i;
  }
  int fall = 0;
  for (int i = top; i <= std::min(top + 15, end_); ++i) {
    if (HasValue(i)) fall = std::max(fall, Above(top, i));
  }
  return Bump{trough, top, RoundHalfEven((Above(top, trough) + fall) * 0.5)};
}

/// Whether the bump is more than noise or the flat end of the limb.
bool ShoulderSearch::IsWave(const Bump& bump) const {
  if (bump.height < AtrialActivityLevel[lead_] || bump.top - bump.trough > 30) return false;
  const bool sits_on_limb = Above(bump.trough, end_) >= 10;
  const bool rivals_apex = bump.height > 5 && std::abs(Above(apex_, bump.top)) <= 20;
  const bool stands_off_end = bump.height > 2 && std::abs(Above(bump.top, end_)) >= 8;
  const bool apex_is_like_p = polarity_ > 0 && Above(apex_, bump.trough) <= 40 && PointedApexNear(lead_, apex_) > 0;
  return sits_on_limb || rivals_apex || stands_off_end || apex_is_like_p;
}

void ShoulderSearch::Take(const Bump& bump) {
  HiddenAtrialWaveHeight = bump.height;
  if (polarity_ > 0) {
    HiddenAtrialWaveStart = bump.trough;
    HiddenAtrialWavePeak = bump.top;
    PreferApexAtHalfCycle(bump);
  } else {
    // The atrial wave is taken to be upright, and on an inverted limb that is the trough.
    HiddenAtrialWaveStart = std::max(bump.trough - 10, apex_);
    HiddenAtrialWavePeak = bump.trough;
  }
  if (second_t_.at > bump.trough - 20 && second_t_.at <= bump.trough + 20) second_t_.at = 0;
}

/// In a fast rhythm with every second atrial wave conducted, the one of the two humps is atrial that lies half a cycle
/// behind the P wave.
void ShoulderSearch::PreferApexAtHalfCycle(const Bump& bump) {
  const bool first_p_is_higher = LandmarkAmplitude[Landmark::kFirstPApex] > LandmarkAmplitude[Landmark::kPApex];
  const WavePoint p(first_p_is_higher ? Landmark::kFirstPApex : Landmark::kPApex);
  if (!p.IsSet() || !HasNextCycle() || RRInterval[pass_][cycle_] >= 120) return;

  const int expected = p.at + RoundHalfEven(RRInterval[pass_][cycle_] * 0.5);
  const int miss = std::abs(apex_ - expected);
  if (miss >= 10 || std::abs(bump.top - expected) <= miss) return;
  HiddenAtrialWavePeak = apex_;
  HiddenAtrialWaveStart = apex_ - 10 > j_point_.at ? apex_ - 10 : apex_ - 5;
  HiddenAtrialWaveHeight = std::min<int>(p.height, Above(apex_, bump.trough));
}

/// Whether the limb, once it stops flattening, still has some way to fall.
bool ShoulderSearch::FallsAgainBehind(int trough) const {
  for (std::optional<Step> step = StepFrom(trough); step;) {
    const std::optional<Step> next = StepBehind(*step);
    if (!next || next->from > end_ - 5) break;
    const int slowing = next->rise - step->rise;
    if (slowing <= 0) return Above(next->from, end_) >= (slowing >= -1 ? 12 : 9);
    step = next;
  }
  return false;
}

}  // namespace

void FindShoulderOfT(StTCycle& st_t) { ShoulderSearch(st_t).Run(); }

}  // namespace ecg::right_side
