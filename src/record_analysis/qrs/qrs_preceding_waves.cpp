#include <algorithm>
#include <cstdlib>

#include "record_analysis/qrs/qrs_search_steps.h"

namespace ecg {
namespace {

class PrecedingWaves {
 public:
  PrecedingWaves(const QrsSearchWindow& window, const QrsSwings& swings, QrsPoints& points)
      : signal_(window), swings_(swings), points_(points) {}

  void Run() {
    if (!signal_.has_isoline) BeginWithSteepRise();
    DropDescentBeforeFoot();
    DropEarlyPeak();
  }

 private:
  /// Without an isoline the end of the complex tells the level of its onset. An onset far above it lies on a limb: a
  /// steep rise before it that starts nearer to that level is the start of the complex.
  void BeginWithSteepRise() {
    if (OnsetAboveEnd() <= 30 && OnsetAboveEnd() <= 0.5F * swings_.r.amplitude) return;
    for (const Swing& rise : swings_.rises) {
      if (rise.IsSteepBefore(points_.foot) && rise.top < points_.onset &&
          std::abs(signal_[rise.bottom] - signal_[points_.end]) < OnsetAboveEnd()) {
        points_.onset = points_.foot = rise.bottom;
      }
    }
  }

  /// What looks like a Q wave may be the end of the wave before the complex: then the onset is at the foot of R.
  void DropDescentBeforeFoot() {
    const int onset = points_.onset;
    const int foot = points_.foot;
    if (onset + 4 > foot || points_.r_peak - onset <= 12 || OnsetAboveEnd() <= 5 ||
        std::abs(signal_[foot] - signal_[points_.end]) >= OnsetAboveEnd()) {
      return;
    }
    const int start = StartOfRise(onset - 2, onset - 25);
    const int rise = signal_[onset] - signal_[start];
    const int descent = signal_[onset] - signal_[foot];
    const bool is_wide = foot - start >= 18 && (3 * (foot - onset) > onset - start || onset - start < 20);
    const bool rose_before = rise > 0.4 * descent;
    const bool is_shallow = descent < 0.35 * swings_.r.amplitude && descent < 50;
    if (is_wide && rose_before && is_shallow) {
      points_.onset = foot;
      points_.foot = 0;
    }
  }

  /// The same for a peak before R that is as wide as a P wave.
  void DropEarlyPeak() {
    const int onset = points_.onset;
    const int peak = points_.early_peak;
    const int trough = points_.early_trough;
    if (onset + 3 >= peak || trough - onset <= 10 || points_.end - trough < 20) return;

    int start = std::max(onset, points_.foot);
    if (OnsetAboveEnd() > 0 && 2 * (trough - peak) > peak - onset) start = StartOfRise(start, onset - 20);
    const int rise = signal_[peak] - signal_[start];
    const int descent = signal_[peak] - signal_[trough];
    if (trough - start >= 18 && rise > 0.5F * descent && descent > 0.5F * rise && rise < 0.35 * swings_.r.amplitude &&
        rise < 50) {
      points_.onset = trough;
      points_.foot = points_.early_peak = points_.early_trough = 0;
    }
  }

  /// Follows a rise backwards to its start, leaping over small notches, but not beyond the limit.
  int StartOfRise(int k, int limit) const {
    while (k > limit && k > 2) {
      const auto before = signal_.Before(k);
      const int level = before(0);
      const bool rises =
          before(1) < level || before(2) < level || (k > 4 && before(3) < level && before(4) < level - 1);
      if (!rises) break;
      --k;
    }
    return k;
  }

  int OnsetAboveEnd() const { return signal_[points_.onset] - signal_[points_.end]; }

  const QrsSearchWindow& signal_;
  const QrsSwings& swings_;
  QrsPoints& points_;
};

}  // namespace

void ExcludePrecedingWaves(const QrsSearchWindow& window, const QrsSwings& swings, QrsPoints& points) {
  PrecedingWaves(window, swings, points).Run();
}

}  // namespace ecg
