#include <algorithm>
#include <cmath>

#include "base/rounding.h"
#include "record_analysis/qrs/qrs_search_steps.h"

namespace ecg {
namespace {

/// Walks from the R peak backwards: down the upstroke of R to its foot, up a Q wave before it, and down the rising limb
/// of a wave before that.
///
/// Everything is seen in the direction of the walk, against the time: an upstroke drops, the descent of Q climbs. A
/// Step function only says by how many samples a walk goes on; 0 ends it. Heights are in units of 10 microvolts, and a
/// sample is 4 ms.
class StartSearch {
 public:
  StartSearch(const QrsSearchWindow& window, const QrsSwings& swings, QrsPoints& points)
      : signal_(window), swings_(swings), points_(points) {}

  void Run() {
    if (!FindFoot()) {
      points_.foot = points_.onset = points_.r_peak;
      return;
    }
    while (const int step = StepUpQ(signal_.common_onset, 2)) i_ -= step;
    if (!FindEarlierWave()) return;
    WalkDownEarlierWave();
    if (!TakeEarlierWave()) return;

    // The earlier wave may have a Q before it in its turn.
    while (const int step = StepUpQ(0, 1)) i_ -= step;
    const bool well_above_isoline = signal_[i_] >= level_ + 10;
    if (HasClimbedQWave() || well_above_isoline) points_.onset = i_;
  }

 private:
  // ---- Down the upstroke of R

  /// False when R has no upstroke: the complex begins with its fall.
  bool FindFoot() {
    i_ = points_.r_peak - 1 < signal_.first ? points_.r_peak : points_.r_peak - 1;
    for (Walk walk = Walk::kGoesOn; walk == Walk::kGoesOn;) walk = MoveTowardsFoot();

    const int height = signal_[points_.r_peak] - signal_[i_];
    const bool small_but_steep = height >= 2 && static_cast<double>(height) / (points_.r_peak - i_) >= 0.9;
    const bool rises = height >= 5 || small_but_steep;
    if (!rises && signal_[i_] < level_ + 7) return false;
    points_.foot = i_;
    return true;
  }

  enum class Walk { kGoesOn, kEnds };

  Walk MoveTowardsFoot() {
    level_ = signal_.IsolineAt(i_, kNoLevel);
    if (const int step = StepDownUpstroke()) return MoveBack(step);
    if (!HasRoom(7) || RestsOnIsoline()) return Walk::kEnds;

    // The upstroke has come to a halt off the isoline. A steep drop farther back is the rising limb of an earlier peak.
    // Where that is a mere notch, the rules that follow apply from the new place before it.
    if (Drop(7) >= 20) {
      CrossEarlyPeak(7);
      if (HasEarlyWave()) return Walk::kGoesOn;
    }
    if (!HasRoom(12)) return Walk::kEnds;
    const bool is_slurred = Drop(10) > 10;
    if (is_slurred) return MoveBack(5);
    for (const int span : {15, 20}) {
      if (!HasRoom(span)) return Walk::kEnds;
      if (DropBetween(span - 10, span) < 40) continue;
      CrossEarlyPeak(span);
      if (HasEarlyWave()) return Walk::kGoesOn;
    }
    return MoveBack(StepOverShoulderOfR());
  }

  Walk MoveBack(int step) {
    i_ -= step;
    return step > 0 ? Walk::kGoesOn : Walk::kEnds;
  }

  /// An upstroke drops by about a unit with each sample, or more; a baseline doesn't.
  int StepDownUpstroke() const {
    if (!HasRoom(4)) return 0;
    if (Drop(1) > 1) return 1;
    if (Drop(2) > 2) return 2;
    if (Drop(3) > 3 || Drop(4) > 3) return 3;
    // On the isoline a drop that lies farther back belongs to the P wave.
    if (!HasRoom(5) || RestsOnIsoline()) return 0;
    if (Drop(5) > 4) return 5;
    return HasRoom(7) && Drop(6) > 10 ? 5 : 0;
  }

  bool RestsOnIsoline() const { return OnIsoline(0, 7) && OnIsoline(2, 7) && OnIsoline(5, 7); }

  /// The upstroke of a wide complex may be level for 40 ms. Such a shoulder lies off the isoline, and the signal drops
  /// clearly before it.
  int StepOverShoulderOfR() const {
    if (i_ - 15 < 1) return 0;  // the peak that was no wave lay at the very start of the record
    const bool is_pq_segment = OnIsoline(10, 12) && OnIsoline(7, 12) && OnIsoline(5, 12);
    if (is_pq_segment) return 0;
    const bool drops_far = Drop(15) > 15 && (DropBetween(10, 15) > 10 || DropBetween(5, 15) > 20);
    const bool drops_steeply = Drop(15) > 5 && (DropBetween(10, 15) > 20 || DropBetween(5, 15) > 12);
    return drops_far || drops_steeply ? 10 : 0;
  }

  /// Goes on before the highest of the next `span` samples, and notes that peak as a wave before R when the trough
  /// between them is deep enough.
  void CrossEarlyPeak(int span) {
    int peak = i_ - 2;
    for (int k = i_ - 3; k >= i_ - span; --k) {
      if (signal_[k] > signal_[peak]) peak = k;
    }
    i_ = peak - 2;

    int trough = peak;
    for (int k = peak + 1; k < points_.r_peak; ++k) {
      if (signal_[k] < signal_[trough]) trough = k;
    }
    const bool is_wave = signal_[peak] - signal_[trough] >= 15;
    points_.early_peak = is_wave ? peak : 0;
    points_.early_trough = is_wave ? trough : 0;
  }

  bool HasEarlyWave() const { return points_.early_peak != 0; }

  // ---- Up a Q wave

  /// A Q wave climbs by about two units with each sample. From `common_onset` on (0 = not known) other leads are within
  /// their complex, and half of that will do. A climb of one unit is the rounded start of Q when the signal doesn't lie
  /// more than `slack` higher farther back.
  int StepUpQ(int common_onset, int slack) const {
    if (!HasRoom(2)) return 0;
    if (Climb(1) > 1) return 1;
    if (common_onset > 0 && i_ >= common_onset && Climb(1) > 0) return 1;
    const bool levels_off = Climb(1) == 1 && Climb(5) <= slack;
    if (levels_off) return 1;
    if (Climb(2) >= 4) return 2;
    if (common_onset > 0 && i_ > common_onset && Climb(2) > 1) return 2;
    if (!HasRoom(4)) return 0;
    if (Climb(3) >= 6) return 3;
    if (Climb(4) >= 8) return 4;
    return HasRoom(5) && Climb(5) >= 8 ? 5 : 0;
  }

  /// Whether the way from the foot up to here is too deep and too long for noise.
  bool HasClimbedQWave() const { return signal_[i_] - signal_[points_.foot] >= 4 && points_.foot - i_ >= 2; }

  // ---- A wave before R or Q

  /// Decides what the complex starts with. True when that may be a wave before R (or before Q): then the walk stands at
  /// its top, which is the onset for the time being.
  bool FindEarlierWave() {
    if (signal_.has_isoline) {
      if (EarlierFallReachesFoot()) {
        const int top = swings_.earlier_fall.top;
        if (OffIsoline(top) < OffIsoline(points_.foot)) {
          points_.onset = top;
          return false;
        }
        const bool is_high = signal_[top] > level_ + 15;
        if (is_high && RiseFromIsoline(top, points_.foot) != nullptr) return StartAt(top);
      }
      if (signal_[i_] > level_ + 5) {
        if (const Swing* rise = RiseFromIsoline(i_, i_)) return StartAt(rise->top);
      }
    }
    if (HasClimbedQWave()) {
      points_.onset = i_;
      return RisesBeforeQ();
    }
    SetOnsetAtFoot();
    return false;
  }

  /// Whether the fall that was first taken for R is the steep descent to the foot of R.
  bool EarlierFallReachesFoot() const {
    const Swing& fall = swings_.earlier_fall;
    return fall.top > 0 && fall.top < i_ && fall.bottom > points_.foot - 7 && fall.bottom > fall.top &&
           fall.Steepness() > 1.9;
  }

  /// The latest steep rise that starts nearer to the isoline than the walk stands. Its bottom and its top lie before
  /// the given samples.
  const Swing* RiseFromIsoline(int bottom_before, int top_before) const {
    for (const Swing& rise : swings_.rises) {
      if (rise.IsSteepBefore(points_.foot) && rise.bottom < bottom_before && rise.top < top_before &&
          OffIsoline(rise.bottom) < OffIsoline(i_)) {
        return &rise;
      }
    }
    return nullptr;
  }

  /// Whether the start of the Q wave is itself the top of a wave.
  bool RisesBeforeQ() const {
    if (!HasRoom(5)) return false;
    const bool far_above_isoline = signal_.has_isoline && signal_[i_] > level_ + 20;
    if (far_above_isoline) return true;
    if (BelowIsoline(1)) return false;
    for (int distance = 1; distance <= 5; ++distance) {
      const int depth = Drop(distance);
      if (depth > 3) return true;
      if (depth == 3 && signal_.common_onset > 0 && i_ - distance >= signal_.common_onset) return true;
    }
    return false;
  }

  /// The complex starts with R. What is flat at the foot is left out, but not with an R so small that it is flat
  /// itself.
  void SetOnsetAtFoot() {
    const int width = points_.r_peak - points_.foot;
    const bool is_small = width >= 3 && width < 10 && signal_[points_.r_peak] - signal_[points_.foot] <= 10;
    if (!is_small) {
      while (points_.foot < points_.r_peak && signal_[points_.foot + 1] <= signal_[points_.foot] + 1) ++points_.foot;
    }
    points_.onset = points_.foot;
  }

  void WalkDownEarlierWave() {
    for (Walk walk = Walk::kGoesOn; walk == Walk::kGoesOn;) {
      level_ = signal_.IsolineAt(i_, kNoLevel);
      walk = MoveBack(StepDownEarlierWave());
    }
  }

  /// This wave may as well be the end of P, so its limb has to be twice as steep as the upstroke of R, except where
  /// other leads are within their complex.
  int StepDownEarlierWave() const {
    const int common_onset = signal_.common_onset;
    if (!HasRoom(1)) return 0;
    if (Drop(1) > 1) return 1;
    if (common_onset > 0 && i_ >= common_onset && Drop(1) > 0) return 1;
    if (!HasRoom(2)) return 0;
    if (Drop(2) >= 4) return 2;
    if (common_onset > 0 && i_ > common_onset && Drop(2) > 1) return 2;
    if (!HasRoom(3)) return 0;
    if (Drop(3) >= 6) return 3;
    // A wider step never leads below the isoline: the wave has begun where it left it.
    for (const int distance : {4, 5}) {
      if (!HasRoom(distance) || BelowIsoline(distance)) return 0;
      if (Drop(distance) >= 8) return distance;
    }
    if (!HasRoom(10) || BelowIsoline(7)) return 0;
    return Drop(10) >= 20 ? 7 : StepOverShoulderOfEarlierWave();
  }

  /// As with R, but the drop before the shoulder has to be clearer still.
  int StepOverShoulderOfEarlierWave() const {
    const bool is_pq_segment = OnIsoline(10, 12) && OnIsoline(5, 12);
    if (is_pq_segment) return 0;
    const bool drops_far = Drop(15) > 25 && DropBetween(10, 15) > 10;
    const bool drops_steeply = Drop(15) > 5 && (DropBetween(10, 15) > 25 || DropBetween(5, 15) > 20);
    return drops_far || drops_steeply ? 10 : 0;
  }

  /// The walk went from the top of an earlier wave (the onset so far) to its start. Takes the wave into the complex
  /// when it is high, steep and narrow enough, otherwise puts the onset behind it.
  bool TakeEarlierWave() {
    const int top = points_.onset;
    if (IsPartOfQrs(top)) {
      points_.early_peak = top;
      points_.early_trough = points_.foot;
      points_.foot = points_.onset = i_;
      return true;
    }
    points_.onset = signal_[i_] > signal_[points_.foot] + 7 ? RoundHalfEven(0.5 * (i_ + top)) : points_.foot;
    return false;
  }

  bool IsPartOfQrs(int top) const {
    const int width = top - i_;
    const int height = signal_[top] - signal_[i_];
    // Within the common QRS, or when that isn't known, a smaller wave will do.
    const bool within_qrs = i_ >= signal_.common_onset - 1;
    if (points_.foot - i_ < 6 || width < 2) return false;
    if (height < (within_qrs ? 4 : 6)) return false;
    if (static_cast<double>(height) / width < (within_qrs ? 1.0 : 1.4)) return false;
    if (width >= 5) return true;

    // So short a limb may be noise on a slope: nothing shortly before it may reach half its height.
    const int half_height = signal_[top] - RoundHalfEven(0.5 * height);
    for (int k = std::max(top - 10, signal_.first); k < i_; ++k) {
      if (signal_[k] > half_height) return false;
    }
    return true;
  }

  bool StartAt(int top) {
    i_ = points_.onset = top;
    return true;
  }

  // ---- The signal, by its distance before the place where the walk stands

  bool HasRoom(int distance) const { return i_ - distance >= signal_.first; }
  int Before(int distance) const { return signal_[i_ - distance]; }
  int DropBetween(int near, int far) const { return Before(near) - Before(far); }
  int Drop(int distance) const { return DropBetween(0, distance); }
  int Climb(int distance) const { return -Drop(distance); }
  bool BelowIsoline(int distance) const { return Before(distance) < level_; }
  bool OnIsoline(int distance, int tolerance) const {
    return Before(distance) > level_ - tolerance && Before(distance) < level_ + tolerance;
  }

  float OffIsoline(int sample) const { return std::abs(signal_[sample] - level_); }

  /// Stands for the isoline when there is none: every sample lies far above it.
  static constexpr float kNoLevel = -32'000.0F;

  const QrsSearchWindow& signal_;
  const QrsSwings& swings_;
  QrsPoints& points_;
  /// Where the walk stands.
  int i_ = 0;
  /// The isoline where the last walk along an upstroke took its last step.
  float level_ = kNoLevel;
};

}  // namespace

void FindQrsStart(const QrsSearchWindow& window, const QrsSwings& swings, QrsPoints& points) {
  StartSearch(window, swings, points).Run();
}

}  // namespace ecg
