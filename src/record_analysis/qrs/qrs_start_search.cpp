#include <algorithm>
#include <cmath>

#include "base/rounding.h"
#include "record_analysis/qrs/qrs_search_steps.h"

namespace ecg {
namespace {

/// Walks from the R peak backwards: down the upstroke of R to its foot, up a Q wave before it, and down the rising limb
/// of a wave before that.
class StartSearch {
 public:
  StartSearch(const QrsSearchWindow& window, const QrsSwings& swings, QrsPoints& points)
      : signal_(window), swings_(swings), points_(points) {}

  void Run() {
    if (!FindFoot()) {
      points_.foot = points_.onset = points_.r_peak;
      return;
    }
    while (StepUpQ(signal_.common_onset, 2)) {
    }
    if (!FindEarlierWave()) return;
    while (StepDownEarlierWave()) {
    }
    if (!TakeEarlierWave()) return;
    while (StepUpQ(0, 1)) {
    }
    const int height = signal_[i_] - signal_[points_.foot];
    if ((height >= 4 && points_.foot - i_ >= 2) || signal_[i_] >= level_ + 10) points_.onset = i_;
  }

 private:
  bool FindFoot() {
    i_ = points_.r_peak - 1 < signal_.first ? points_.r_peak : points_.r_peak - 1;
    while (StepDownToFoot()) {
    }
    const int height = signal_[points_.r_peak] - signal_[i_];
    const bool rises = height >= 5 || (height >= 2 && static_cast<double>(height) / (points_.r_peak - i_) >= 0.9);
    if (!rises && signal_[i_] < level_ + 7) return false;
    points_.foot = i_;
    return true;
  }

  bool StepDownToFoot() {
    level_ = signal_.IsolineAt(i_, kNoLevel);
    const int first = signal_.first;
    // Reads from where the walk stands now: SplitOffEarlyPeak moves it.
    const auto before = [this](int distance) { return signal_[i_ - distance]; };

    if (i_ - 4 < first) return false;
    if (before(1) < before(0) - 1) return Back(1);
    if (before(2) < before(0) - 2) return Back(2);
    if (before(3) < before(0) - 3) return Back(3);
    if (before(4) < before(0) - 3) return Back(3);
    if (i_ - 5 < first) return false;
    if (OnIsoline(before(0), 7) && OnIsoline(before(2), 7) && OnIsoline(before(5), 7)) return false;
    if (before(5) < before(0) - 4) return Back(5);
    if (i_ - 7 < first) return false;
    if (before(6) < before(0) - 10) return Back(5);
    if (before(7) <= before(0) - 20 && SplitOffEarlyPeak(7)) return true;
    if (i_ - 12 < first) return false;
    if (before(10) < before(0) - 10) return Back(5);
    if (i_ - 15 < first) return false;
    if (before(15) <= before(5) - 40 && SplitOffEarlyPeak(15)) return true;
    if (i_ - 20 < first) return false;
    if (before(20) <= before(10) - 40 && SplitOffEarlyPeak(20)) return true;
    if (i_ - 15 < 1) return false;  // the peak that was no wave lay at the very start of the record
    if (OnIsoline(before(10), 12) && OnIsoline(before(7), 12) && OnIsoline(before(5), 12)) return false;
    const int far = before(15);
    if (far < before(0) - 15 && (far < before(10) - 10 || far < before(5) - 20)) return Back(10);
    if (far >= before(0) - 5) return false;
    if (far < before(10) - 20 || far < before(5) - 12) return Back(10);
    return false;
  }

  /// The signal falls steeply within the next `span` samples: that may be the rising limb of a wave before R. Goes on
  /// before its peak. True when the trough between that peak and R is deep enough for a wave of its own.
  bool SplitOffEarlyPeak(int span) {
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
    return is_wave;
  }

  /// One step up a Q wave, backwards. From `common_onset` on (0 = not known) the least rise is part of it. A rise of 1
  /// only counts when the signal doesn't lie more than `slack` higher farther back.
  bool StepUpQ(int common_onset, int slack) {
    const auto before = signal_.Before(i_);
    const int level = before(0);
    const int first = signal_.first;
    if (i_ - 2 < first) return false;
    if (before(1) > level + 1) return Back(1);
    if (common_onset > 0 && i_ >= common_onset && before(1) > level) return Back(1);
    if (before(1) == level + 1 && before(5) <= level + slack) return Back(1);
    if (before(2) >= level + 4) return Back(2);
    if (common_onset > 0 && i_ > common_onset && before(2) > level + 1) return Back(2);
    if (i_ - 4 < first) return false;
    if (before(3) >= level + 6) return Back(3);
    if (before(4) >= level + 8) return Back(4);
    if (i_ - 5 < first) return false;
    return before(5) >= level + 8 && Back(5);
  }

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
        if (signal_[top] > level_ + 15 && RiseFromIsoline(top, points_.foot) != nullptr) return StartAt(top);
      }
      if (signal_[i_] > level_ + 5) {
        if (const Swing* rise = RiseFromIsoline(i_, i_)) return StartAt(rise->top);
      }
    }
    const int q_depth = signal_[i_] - signal_[points_.foot];
    if (q_depth >= 4 && points_.foot - i_ >= 2) {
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
    const auto before = signal_.Before(i_);
    if (i_ - 5 < signal_.first) return false;
    if (signal_.has_isoline && before(0) > level_ + 20) return true;
    if (before(1) < level_) return false;
    for (int distance = 1; distance <= 5; ++distance) {
      const int depth = before(0) - before(distance);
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

  bool StepDownEarlierWave() {
    level_ = signal_.IsolineAt(i_, kNoLevel);
    const auto before = signal_.Before(i_);
    const int level = before(0);
    const int first = signal_.first;
    const int common_onset = signal_.common_onset;
    if (i_ - 1 < first) return false;
    if (before(1) < level - 1) return Back(1);
    if (common_onset > 0 && i_ >= common_onset && before(1) < level) return Back(1);
    if (i_ - 2 < first) return false;
    if (before(2) <= level - 4) return Back(2);
    if (common_onset > 0 && i_ > common_onset && before(2) < level - 1) return Back(2);
    if (i_ - 3 < first) return false;
    if (before(3) <= level - 6) return Back(3);
    if (i_ - 4 < first || before(4) < level_) return false;
    if (before(4) <= level - 8) return Back(4);
    if (i_ - 5 < first || before(5) < level_) return false;
    if (before(5) <= level - 8) return Back(5);
    if (i_ - 10 < first || before(7) < level_) return false;
    if (before(10) <= level - 20) return Back(7);
    if (OnIsoline(before(10), 12) && OnIsoline(before(5), 12)) return false;
    const int far = before(15);
    if (far < level - 25 && (far < before(10) - 10 || far < before(5) - 20)) return Back(10);
    if (far >= level - 5) return false;
    if (far < before(10) - 25 || far < before(5) - 20) return Back(10);
    return false;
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

    const int half_height = signal_[top] - RoundHalfEven(0.5 * height);
    for (int k = std::max(top - 10, signal_.first); k < i_; ++k) {
      if (signal_[k] > half_height) return false;
    }
    return true;
  }

  bool Back(int step) {
    i_ -= step;
    return true;
  }
  bool StartAt(int top) {
    i_ = points_.onset = top;
    return true;
  }
  bool OnIsoline(int value, int tolerance) const { return value > level_ - tolerance && value < level_ + tolerance; }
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
