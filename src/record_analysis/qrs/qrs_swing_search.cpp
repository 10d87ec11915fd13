#include <algorithm>

#include "record_analysis/qrs/qrs_search_steps.h"

namespace ecg {
namespace {

/// Goes through the window once, from one steep limb to the next. The Step methods tell by how many samples the top or
/// the bottom of a limb moves, 0 = it has reached its place.
class SwingSearch {
 public:
  explicit SwingSearch(const QrsSearchWindow& window) : signal_(window) {}

  QrsSwings Run() {
    int i = signal_.first;
    while (i < signal_.last - 5) {
      ++i;
      // A rise that was just followed to its top must not be found again.
      const int rise = i > swings_.rises[0].top + 4 ? SteepDistance(signal_.Before(i)) : 0;
      if (rise > 0) {
        i = TakeRise(i, i - rise);
        continue;
      }
      const int fall = SteepDistance(signal_.After(i));
      if (fall > 0) i = TakeFall(i, i + fall);
    }
    return swings_;
  }

 private:
  /// The distance at which a sample lies clearly lower, 0 = none does.
  static int SteepDistance(const auto& neighbour) {
    for (int distance = 1; distance <= 4; ++distance) {
      if (neighbour(0) > neighbour(distance) + 5) return distance;
    }
    return 0;
  }

  /// Records the rise; the search goes on at its top.
  int TakeRise(int top, int bottom) {
    while (const int step = StepDownToRise(top, bottom)) top -= step;
    while (const int step = StepUpRise(top)) top += step;
    while (const int step = StepDownRise(bottom)) bottom -= step;
    swings_.rises[1] = swings_.rises[0];
    swings_.rises[0] = {top, bottom, signal_[top] - signal_[bottom]};
    return top;
  }

  /// Back to where the rise reached its height first.
  int StepDownToRise(int top, int bottom) const {
    const auto before = signal_.Before(top);
    if (before(1) >= before(0)) return 1;
    if (top - 2 > bottom && before(2) >= before(0)) return 2;
    return 0;
  }

  int StepUpRise(int top) const {
    const auto after = signal_.After(top);
    const int level = after(0);
    if (top + 3 > signal_.last) return 0;
    if (after(1) > level + 1) return 1;
    if (after(2) > level + 2) return 2;
    if (after(2) < level - 4 && after(2) < after(1)) return 0;
    if (after(3) > level + 4) return 3;
    if (top + 5 > signal_.last) return 0;
    if (after(4) > level + 4 || after(5) > level + 4) return 3;
    return 0;
  }

  int StepDownRise(int bottom) const {
    const auto before = signal_.Before(bottom);
    const int level = before(0);
    if (bottom - 3 < signal_.first) return 0;
    if (before(1) < level - 1) return 1;
    if (before(2) < level - 2) return 2;
    if (before(2) > level + 4 && before(2) > before(1)) return 0;
    if (before(3) < level - 8) return 3;
    if (bottom - 5 < signal_.first) return 0;
    if (before(4) < level - 4 || before(5) < level - 4) return 3;
    return 0;
  }

  /// Judges the fall; the search goes on behind it.
  int TakeFall(int top, int bottom) {
    top = LastTopOfFall(top, bottom);
    while (const int step = StepUpFall(top)) {
      top -= step;
      if (step >= kLeap) top = LastTopOfFall(top, bottom);
    }
    while (const int step = StepDownFall(bottom)) bottom += step;

    const Swing fall{top, bottom, signal_[top] - signal_[bottom]};
    if (IsBetterThanR(fall)) {
      if (swings_.r.amplitude > 0 && top - swings_.r.top < 25) swings_.earlier_fall = swings_.r;
      swings_.r = fall;
    } else if (top - swings_.r.top < 30) {
      swings_.smaller_fall = fall;
    }
    return bottom + 2;
  }

  /// On to where the signal stands at the height of the top for the last time before it falls.
  int LastTopOfFall(int top, int bottom) const {
    for (;;) {
      const auto after = signal_.After(top);
      if (after(1) >= after(0)) {
        top += 1;
      } else if (top + 2 <= bottom && after(2) >= after(0)) {
        top += 2;
      } else {
        return top;
      }
    }
  }

  int StepUpFall(int top) const {
    const auto before = signal_.Before(top);
    const int level = before(0);
    const int first = signal_.first;
    if (top - 3 < first) return 0;
    if (before(1) > level && top > signal_.common_onset) return 1;
    if (before(1) > level + 1) return 1;
    if (before(2) > level + 2) return 2;
    if (before(2) < level - 4 && before(2) < before(1)) return 0;
    if (before(3) > level + 4) return 3;
    if (top - 15 < first && level > signal_.IsolineAt(top, -32'000.0F) - 12) return 0;
    if (top - 5 < first) return 0;
    if (before(4) > level + 4 || before(5) > level + 4) return 3;

    // A slurred fall may have begun much earlier, unless a trough lies in between.
    if (top - 20 < first) return 0;
    if (before(kLeap) > level + 5) return DipsBefore(top, kLeap) ? 0 : kLeap;
    if (top - 25 < first) return 0;
    return before(kWideLeap) > level + 5 && !DipsBefore(top, kWideLeap) ? kWideLeap : 0;
  }

  bool DipsBefore(int top, int leap) const {
    const auto before = signal_.Before(top);
    for (int distance = 1; distance < leap; ++distance) {
      if (before(distance) < before(0) - 5) return true;
    }
    return false;
  }

  int StepDownFall(int bottom) const {
    const auto after = signal_.After(bottom);
    const int level = after(0);
    if (bottom + 3 > signal_.last) return 0;
    if (after(1) < level - 1) return 1;
    if (after(2) < level - 2) return 2;
    if (after(2) > level + 4 && after(2) > after(1)) return 0;
    if (after(3) < level - 8) return 3;
    // The last bit of the fall, right before the signal rises again.
    if (after(1) < level && std::max({after(2), after(3), after(4)}) > after(1) + 3) return 1;
    if (after(2) < level && std::max(after(3), after(4)) > after(2) + 3 && after(5) + 4 > after(2)) return 2;
    if (level < signal_.IsolineAt(bottom, 600.0F)) return 0;
    if (bottom + 5 > signal_.last) return 0;
    if (after(4) < level - 4 || after(5) < level - 4) return 3;
    return 0;
  }

  /// R is the greatest fall. Of two that are about equally great, a narrower and higher one is better.
  bool IsBetterThanR(const Swing& fall) const {
    const Swing& r = swings_.r;
    if (fall.amplitude > 1.5F * r.amplitude) return true;
    return fall.amplitude > 1 / 1.1 * r.amplitude && r.top > 0 && static_cast<double>(r.Width()) / fall.Width() > 1.1 &&
           signal_[fall.top] > signal_[r.top];
  }

  /// Steps in samples, so wide that they pass over notches.
  static constexpr int kLeap = 10;
  static constexpr int kWideLeap = 15;

  const QrsSearchWindow& signal_;
  QrsSwings swings_;
};

}  // namespace

QrsSwings FindQrsSwings(const QrsSearchWindow& window) { return SwingSearch(window).Run(); }

}  // namespace ecg
