// The end of T in one lead: where the wave bends most sharply back onto the baseline.

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/angles.h"
#include "base/rounding.h"
#include "monitoring/measurement/t_wave/lead_t_wave.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::t_wave {
namespace {

/// The arc tangent of `count` / 48. Nearly all slopes of a T wave are among a few hundred, and these are known.
double ArcTangentOf48ths(int count) {
  using Known = Table<double, -512, 512>;
  static const Known known = [] {
    Known angles;
    for (int i = Known::kFirst; i <= Known::kLast; ++i) angles[i] = std::atan(i / 48.0);
    return angles;
  }();
  return std::abs(count) <= Known::kLast ? known[count] : std::atan(count / 48.0);
}

/// Angles of the smoothed signal in degrees, seen over `reach` samples to both sides. A change of `scale` in the sum of
/// three samples over that distance is 45 degrees; it is a divisor of 24.
class Angles {
 public:
  static Angles Over20Ms(const LeadTWave& t) { return {t, Dur20, 12}; }
  static Angles Over40Ms(const LeadTWave& t) { return {t, Dur40, 24}; }

  /// Above 0 where the signal turns upwards.
  float Bend(int x) const {
    const double after = ArcTangentOf48ths((t_.SumOf3(x + reach_) - t_.SumOf3(x)) * 2 * weight_);
    const double before = ArcTangentOf48ths((t_.SumOf3(x) - t_.SumOf3(x - reach_)) * 2 * weight_);
    return static_cast<float>((after - before) * kDegreesPerRadian);
  }
  /// The change of the signal behind x less the one before it. It has the sign of Bend, and takes no angles.
  int Turn(int x) const { return t_.SumOf3(x + reach_) + t_.SumOf3(x - reach_) - 2 * t_.SumOf3(x); }
  float Rise(int x) const {
    const double angle = ArcTangentOf48ths((t_.SumOf3(x + reach_) - t_.SumOf3(x - reach_)) * weight_);
    return static_cast<float>(angle * kDegreesPerRadian);
  }

 private:
  Angles(const LeadTWave& t, int reach, int scale) : t_(t), reach_(reach), weight_(24 / scale) {}

  const LeadTWave& t_;
  int reach_;
  int weight_;
};

/// The result of a search for a bend; without one it is no position and 0 degrees.
struct Corner {
  int position = kNoPosition;
  float bend = 0;
};

/// Walks down the last flank of T. The "return" of a point is how far the signal has come back there from the peak.
class FlankWalk {
 public:
  FlankWalk(const LeadTWave& t, const Phase& phase)
      : t_(t),
        angles_(Angles::Over20Ms(t)),
        sign_(phase.sign),
        size_(phase.Size()),
        start_(phase.position + 2),
        top_(t.signal[start_]) {}

  /// Goes down the flank. Where it levels off and more than 0.3 of the wave is over, T may end (Consider); where it
  /// gets steeper again, an end that may be a shoulder is given up. Stops when the signal has settled.
  Corner FindEnd() {
    const int least_return = Share(0.3);
    for (int x = start_; x < t_.window_end; ++x) {
      // Once there is an end, a place that isn't further down is passed over before its bend is looked at: Continues
      // would refuse it.
      const int return_to_exceed = HasEnd() ? so_far_ : least_return;
      if (ReturnAt(x) > return_to_exceed && LevelsOffAt(x)) {
        Consider(x);
      } else if (HasEnd() && may_be_shoulder_ && SteepensAt(x)) {
        end_ = {};
      }
      if (HasEnd() && HasSettled(x)) break;
    }
    return end_;
  }

 private:
  bool HasEnd() const { return IsPosition(end_.position); }
  bool LevelsOffAt(int x) const { return sign_ * angles_.Turn(x) > 0; }
  bool SteepensAt(int x) const { return sign_ * angles_.Turn(x) < 0; }
  int ReturnAt(int x) const { return sign_ * (top_ - t_.signal[x]); }
  /// How much further the signal has come back at x than at the present end.
  int Gain(int x) const { return ReturnAt(x) - so_far_; }
  /// `ReturnAt(x) > Share(s)` says that more than s of the wave is over: a return is a whole number, so the limit may
  /// be cut off to one. This holds for > only.
  int Share(double share) const { return static_cast<int>(share * size_); }

  /// Tells whether the flank goes on behind the present end: x lies much further down, or the way there is too steep
  /// for a mere drift. No clause may hold without a Gain above 0: FindEnd doesn't ask about such places.
  bool Continues(int x, float bend) const {
    if (ReturnAt(x) > 1.4 * so_far_) return true;
    const float rate = SlopePer5Ms(Gain(x), x - end_.position);
    return (rate > 0.35 && ReturnAt(x) > 1.1 * so_far_) || rate > 2.0 || (bend > end_.bend && rate > 1.3);
  }

  /// Makes x the end if there is none yet. Otherwise three things must hold: the flank goes on to x; x bends at least
  /// 0.75 times as sharply as the present end; and x is still the same corner (less than 5 units further down), or its
  /// return is more than 1.25 times as large. The last is asked first, because a bend takes two arc tangents. A corner
  /// keeps the sharpest of its bends.
  void Consider(int x) {
    const bool same_corner = HasEnd() && Gain(x) < 5;
    if (HasEnd() && !same_corner && ReturnAt(x) <= 1.25 * so_far_) return;
    const float bend = angles_.Bend(x) * static_cast<float>(sign_);
    if (HasEnd() && (bend < 0.75 * end_.bend || !Continues(x, bend))) return;

    end_ = {x, same_corner ? std::max(bend, end_.bend) : bend};
    so_far_ = ReturnAt(x);
    may_be_shoulder_ = IsEarlyAndHalfway();
  }

  /// An early bend halfway down is only a shoulder when the flank gets steeper again.
  bool IsEarlyAndHalfway() const {
    const bool halfway = so_far_ < 0.6 * size_ || (so_far_ < 0.7 * size_ && std::abs(t_.baseline_slope) < 0.1);
    return end_.position - t_.onset < MonitorExpectedQt && halfway;
  }

  /// Tells whether the signal stays level behind the present end, up to the sample after x. The more of the wave is
  /// over, the shorter that stretch may be.
  bool HasSettled(int x) const {
    const int distance = x + 1 - end_.position;
    if (distance <= Dur30) return false;  // the limit of the first clause below; the others ask for more
    const int gain = Gain(x + 1);
    const int here = ReturnAt(x);
    const bool drifts = std::abs(t_.baseline_slope) > 0.1;
    return (gain < 10 && here > Share(0.9)) ||
           (distance > Dur50 && gain < 15 && (so_far_ > Share(0.8) || here > Share(0.85))) ||
           (distance > Dur60 && gain < 7 && drifts && (so_far_ > Share(0.65) || here > Share(0.75)));
  }

  const LeadTWave& t_;
  const Angles angles_;
  const int sign_;
  const int size_;
  const int start_;
  const int top_;
  Corner end_;
  /// Of the present end: its return, and IsEarlyAndHalfway.
  int so_far_ = 0;
  bool may_be_shoulder_ = false;
};

// ---- An inverted T that runs out into a low, late hump

bool EndsInLateHump(const LeadTWave& t) {
  const bool low_hump = t.IsBiphasic() && t.negative.position < t.positive.position && t.positive.amplitude < 25;
  return low_hump && t.t_end - t.onset > MonitorExpectedQt + Dur100 && t.t_end - t.negative.position > Dur200;
}

/// Going back from the hump: the sharpest upward turn before the steepest part of the rise.
Corner FootOfRise(const LeadTWave& t) {
  const Angles angles = Angles::Over40Ms(t);
  const int earliest = t.onset + RoundHalfEven(0.5 * MonitorExpectedQt);
  Corner foot;
  float steepest = 0;
  for (int x = t.positive.position - Dur40; x > t.negative.position && x > earliest; --x) {
    if (const float rise = angles.Rise(x); rise > steepest) {
      steepest = rise;
      foot.bend = 0;
    } else if (const float bend = angles.Bend(x); bend > foot.bend) {
      foot = {x, bend};
    }
  }
  return foot;
}

/// The sharpest downward turn behind the steepest part of the rise.
Corner TopOfRise(const LeadTWave& t, int first, int last) {
  const Angles angles = Angles::Over20Ms(t);
  Corner top;
  float steepest = 0;
  for (int x = first; x <= last; ++x) {
    if (const float rise = angles.Rise(x); rise > steepest) {
      steepest = rise;
      top.bend = 0;
    } else if (const float bend = angles.Bend(x); bend < top.bend) {
      top = {x, bend};
    }
  }
  return top;
}

Corner SharpestUpturn(const LeadTWave& t, int first, int last) {
  const Angles angles = Angles::Over20Ms(t);
  Corner sharpest;
  for (int x = first; x <= last; ++x) {
    if (const float bend = angles.Bend(x); bend > sharpest.bend) sharpest = {x, bend};
  }
  return sharpest;
}

/// So late a hump is rather a U wave: T ends behind the first top of the rise. Result: the bend that the last of the
/// searches has found, which need not be that at the end of T.
float EndBeforeLateHump(LeadTWave& t) {
  const Corner foot = FootOfRise(t);
  const int length = t.t_end - foot.position;
  if (!IsPosition(foot.position) || length < Dur200) return foot.bend;

  const int middle = foot.position + RoundHalfEven(0.5 * length);
  const Corner top =
      t.positive.position > middle ? TopOfRise(t, foot.position + Dur20, middle) : Corner{t.positive.position};
  if (!IsPosition(top.position)) return top.bend;

  const Corner end = SharpestUpturn(t, top.position, foot.position + RoundHalfEven(0.7 * length));
  if (!IsPosition(end.position)) return end.bend;
  t.t_end = end.position;
  if (t.positive.position > end.position) {
    t.positive.position = top.position;
    t.positive.amplitude = t.Deviation5(top.position);
    if (t.positive.amplitude < 0.2 * t.negative.Size()) t.positive.Remove();
  }
  return end.bend;
}

// ---- Phases that don't belong to T

bool IsNegligible(const Phase& phase, const Phase& other) {
  return (phase.Size() < 6 && phase.Size() < 0.3 * other.Size()) ||
         (phase.Size() < 10 && phase.Size() < 0.2 * other.Size());
}

/// A ripple in the last 75 ms of the window.
void DropLateRipple(LeadTWave& t) {
  if (!t.IsBiphasic()) return;
  const Phase& first = t.FirstPhase();
  Phase& last = t.LastPhase();
  const bool tiny = last.Size() < 4 && last.Size() < first.Size();
  if (last.position <= t.nominal_window_end - Dur25 - Dur50 || !(tiny || IsNegligible(last, first))) return;
  last.Remove();
  if (t.window_end > last.position) t.window_end = last.position;
}

/// A first phase that is only a ripple of the ST segment, or its level.
void DropStSegmentPhase(LeadTWave& t) {
  if (!t.IsBiphasic()) return;
  Phase& first = t.FirstPhase();
  const bool early_ripple = IsNegligible(first, t.LastPhase()) && first.position - t.onset < 0.5 * MonitorExpectedQt;
  const int beyond_st = first.sign * (t.signal[first.position] - t.signal[t.qrs_end + Dur30]);
  const bool stands_out = beyond_st >= 6 || (beyond_st >= 3 && beyond_st >= 0.2 * first.Size());
  if (early_ripple || !stands_out) first.Remove();
}

/// No T wave ends that steeply: it is the QRS of an early beat.
bool IsNextQrs(const LeadTWave& t, const Phase& phase) {
  if (phase.position >= t.window_end) return false;
  const int height = phase.sign * (t.signal[phase.position] - t.signal[t.window_end]);
  const float slope = std::abs(t.signal.Slope(phase.position, t.window_end));
  return height > (phase.sign > 0 ? 50 : 120) && slope > 12.0;
}

/// Ends the window where the wave has left the level of the baseline.
void CutOff(LeadTWave& t, Phase& phase) {
  const int level = t.signal[t.baseline_point];
  t.window_end = phase.position;
  while (t.window_end > t.points[kQrsEndPoint] && phase.sign * (t.signal[t.window_end - 1] - level) > 0) --t.window_end;
  phase.Remove();
}

// ---- The search

/// Follows the last phase to its end; without a bend an end that was found before stays. Result: the bend.
float FollowLastPhase(LeadTWave& t) {
  const bool ends_negative =
      t.negative.Exists() && (!t.positive.Exists() || t.negative.position > t.positive.position + 2);
  const Corner end = FlankWalk(t, ends_negative ? t.negative : t.positive).FindEnd();
  if (IsPosition(end.position)) {
    t.t_end = end.position;
    t.window_end = end.position;
  }
  return EndsInLateHump(t) ? EndBeforeLateHump(t) : end.bend;
}

void StorePhase(LeadTWave& t, const Phase& phase, int element) {
  t.points[element] = phase.position;
  t.complex.SetA[t.lead][element] = phase.amplitude;
  t.complex.SetB[t.lead][element] = phase.position - t.points[kOnsetPoint];
}

}  // namespace

void FindTEnd(LeadTWave& t) {
  while (t.HasPhase()) {
    DropLateRipple(t);
    const float bend = FollowLastPhase(t);
    DropStSegmentPhase(t);
    if (IsNextQrs(t, t.LastPhase())) {
      CutOff(t, t.LastPhase());
      continue;
    }

    StorePhase(t, t.FirstPhase(), kFirstTElement);
    if (t.IsBiphasic()) StorePhase(t, t.LastPhase(), kSecondTElement);
    t.complex.SetC[t.lead][kTEndElement] = std::abs(RoundHalfEven(bend));
    return;
  }
}

}  // namespace ecg::t_wave
