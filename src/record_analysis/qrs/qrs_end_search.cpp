#include "record_analysis/qrs/qrs_search_steps.h"

namespace ecg {
namespace {

/// Walks from the bottom of the fall behind R forwards: up the rise of S, and on as long as further waves follow.
class EndSearch {
 public:
  EndSearch(const QrsSearchWindow& window, const QrsSwings& swings, QrsPoints& points)
      : signal_(window), swings_(swings), points_(points) {}

  void Run() {
    i_ = points_.r_bottom;
    while (StepUp()) {
    }
    points_.end = signal_[i_] - signal_[points_.r_bottom] >= 5 ? i_ : points_.r_bottom;
    if (!GoToNextTop()) return;
    while (EndAtTopOfLateWave() && TakeLateWave()) {
    }
  }

 private:
  /// One step up the rise behind R or behind a late wave. It ends where the signal is back at the isoline: what climbs
  /// far above it is no part of the complex.
  bool StepUp() {
    level_ = LevelAboveIsoline();
    const bool behind_late_wave = points_.late_peak > 0;
    const auto after = signal_.After(i_);
    const int level = after(0);
    const int last = signal_.last;
    if (i_ + 1 > last || after(1) > level_) return false;
    if (i_ == points_.r_bottom && RiseBegins()) return Ahead(1);
    if (after(1) > level + 2) return Ahead(1);
    if (i_ + 2 > last || after(2) > level_) return false;
    if (after(2) > level + 5) return Ahead(2);
    if (i_ + 4 > last || after(4) > (behind_late_wave ? level_ : level_ - kIsolineMargin)) return false;
    if (after(3) > level + 5) return Ahead(3);
    if (i_ + 5 > last || after(5) > level_) return false;
    if (after(4) > level + 5) return Ahead(4);
    if (i_ + 6 > last) return false;
    if (after(5) > level + 7) return Ahead(5);
    return StepUpOverNotch();
  }

  /// The bottom of S is round: a slight rise will do there when a clear one follows.
  bool RiseBegins() const {
    const auto after = signal_.After(i_);
    const int level = after(0);
    return (after(1) > level || after(2) > level) && (after(3) > level + 3 || after(4) > level + 4);
  }

  /// The rise halts for 20 ms. That is only a notch or a slur when it goes on steeply behind it.
  bool StepUpOverNotch() {
    const bool behind_late_wave = points_.late_peak > 0;
    const auto after = signal_.After(i_);
    const int level = after(0);
    const int last = signal_.last;
    if (i_ + 11 > last || after(10) > level_) return false;
    if (after(10) > level + 10 && after(10) > after(5) + 7) return Ahead(5);
    if (after(7) > after(3) + 5) return Ahead(3);
    if (i_ + 16 > last || after(15) > level_) return false;
    if (behind_late_wave) return after(15) > level + 20 && after(15) > after(10) + 20 && Ahead(10);
    if (after(15) > level + 17 && after(15) > after(10) + 13) return Ahead(10);

    // A slurred rise is only followed when the complex is mostly S.
    if (2 * (signal_[points_.r_peak] - signal_[points_.onset]) >= swings_.r.amplitude) return false;
    if (i_ + 20 > last || after(20) > level_) return false;
    if (after(20) > level + 17 && after(20) > after(15) + 15) return Ahead(10);
    if (i_ + 25 > last || after(25) > level_) return false;
    return after(25) > level + 17 && after(25) > after(20) + 15 && Ahead(10);
  }

  /// Goes on to the top of the slow rise that follows. False when there is none that a late wave could begin with.
  bool GoToNextTop() {
    for (;;) {
      const auto after = signal_.After(i_);
      const int level = after(0);
      if (i_ + 2 > signal_.last || i_ > points_.end + 10) return false;
      if (after(1) > level) {
        i_ += 1;
      } else if (after(2) > level + 1) {
        i_ += 2;
      } else if ((after(2) < level - 4 && after(2) < after(1)) || i_ + 5 > signal_.last) {
        break;
      } else if (after(3) > level + 2) {
        i_ += 3;
      } else if (after(4) > level + 3) {
        i_ += 4;
      } else if (after(5) > level + 3) {
        i_ += 5;
      } else {
        break;
      }
    }
    if (i_ > points_.r_bottom) return true;
    // Nothing rises behind R. A second fall may still follow.
    if (i_ >= swings_.smaller_fall.top) return false;
    i_ = swings_.smaller_fall.top;
    return true;
  }

  /// When the signal falls from here on, this is the top of a late wave, and becomes the end for the time being. False
  /// when it doesn't.
  bool EndAtTopOfLateWave() {
    const int limit = signal_[i_] - 2;
    int near_top = i_;
    for (int k = i_ + 1; k <= i_ + 4; ++k) {
      if (k >= signal_.last || signal_[k] > limit) near_top = k;
    }
    for (int k = near_top + 2; k <= near_top + 4 && k < signal_.last; ++k) {
      if (signal_[k] < limit) {
        points_.end = i_;
        return true;
      }
    }
    return false;
  }

  /// Walks over the late wave and sets the end behind it. True when the signal rises again so much that another one may
  /// follow.
  bool TakeLateWave() {
    const int top = points_.end;
    if (!signal_.has_isoline) level_ = -kNoLevel;
    while (StepDownLateWave(top)) {
    }
    if (!IsLateWave(top)) {
      const int trough = points_.late_trough > 0 ? points_.late_trough : points_.r_bottom;
      points_.end = signal_[i_] > signal_[trough] + 5 ? i_ : trough;
      return false;
    }
    points_.late_peak = top;
    points_.end = i_;
    while (StepUp()) {
    }
    if (signal_[i_] - signal_[points_.end] <= 10) return false;
    points_.late_trough = points_.end;
    points_.end = i_;
    return true;
  }

  /// One step down from the top of a late wave. Once it is back near the isoline, the fall is only followed within
  /// about 50 ms of the top.
  bool StepDownLateWave(int top) {
    const auto after = signal_.After(i_);
    const int level = after(0);
    const int last = signal_.last;
    if (i_ + 2 > last || (i_ > top + 12 && level < level_)) return false;
    if (after(1) <= level - 1) return Ahead(1);
    if (after(2) <= level - 2) return Ahead(2);
    if (i_ + 5 > last) return false;
    if (after(3) <= level - 3) return Ahead(3);
    if (after(4) <= level - 4) return Ahead(4);
    if (after(6) <= level - 5) return Ahead(4);

    // The fall halts. It is followed over a notch, but not to far below the isoline or the onset of the complex.
    const int onset_level = signal_[points_.onset];
    const auto too_deep = [&](int distance) {
      return after(distance) < level_ - 10 || after(distance) < onset_level - 10;
    };
    if (i_ + 11 > last || too_deep(10)) return false;
    if (after(10) < level - 10 || after(10) < after(5) - 7) return Ahead(5);
    if (after(7) < after(3) - 5) return Ahead(3);
    if (i_ + 16 > last || too_deep(15)) return false;
    if (after(15) < level - 20 || after(15) < after(10) - 20) return Ahead(10);
    return false;
  }

  /// Whether the descent from the top to here is that of a wave, not the first part of the ST segment or noise.
  bool IsLateWave(int top) const {
    const int height = signal_[top] - signal_[i_];
    const int width = i_ - top;
    if ((i_ - points_.r_bottom < 4 || width < 2) && height < 10) return false;
    if (height < 3) return false;
    if (width >= 5 || height >= 20) return true;
    // A small notch at the start of a steady rise belongs to the T wave.
    for (int k = i_ + 3; k <= i_ + 15 && k < signal_.last; ++k) {
      if (signal_[k - 1] >= signal_[k]) return true;
    }
    return false;
  }

  bool Ahead(int step) {
    i_ += step;
    return true;
  }
  float LevelAboveIsoline() const { return signal_.IsolineAt(i_, kNoLevel - kIsolineMargin) + kIsolineMargin; }

  static constexpr float kIsolineMargin = 30.0F;  // signal units
  /// Stands for the isoline when there is none: out of the signal's reach, above it or, with a minus, below it.
  static constexpr float kNoLevel = 32'000.0F;

  const QrsSearchWindow& signal_;
  const QrsSwings& swings_;
  QrsPoints& points_;
  /// Where the walk stands.
  int i_ = 0;
  /// The limit of the walks: somewhat above the isoline where the last walk upwards took its last step.
  float level_ = kNoLevel;
};

}  // namespace

void FindQrsEnd(const QrsSearchWindow& window, const QrsSwings& swings, QrsPoints& points) {
  EndSearch(window, swings, points).Run();
}

}  // namespace ecg
