#include "record_analysis/qrs/qrs_point_correction.h"

#include <algorithm>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/r_peaks/lead_walks.h"

namespace ecg {
namespace {

class PointCorrection {
 public:
  PointCorrection(int pass, int lead, int cycle, QrsPoints& points)
      : pass_(pass), lead_(lead), cycle_(cycle), points_(points) {}

  void Run() {
    DropNewWaveBeforeR();
    DropNewWaveBehindR();
    if (points_.onset < points_.foot && IsSlopeOfBaseline()) points_.onset = points_.foot;
    if (QrsWidth[lead_][cycle_] <= RefQrsWidth[lead_] + 6) return;
    while (points_.end - points_.onset > 1.25 * RefQrsWidth[lead_] && DropOuterWave()) {
    }
  }

 private:
  // ---- Waves that lie outside the complex as it was: the end of P or the start of T, unless they are steep.

  /// A noisy signal asks for more steepness.
  bool IsFlat(int height, int width) const {
    const double steepness = static_cast<double>(height) / width;
    return steepness < 1.2 || (steepness < 2.2 && 4 * height < CycleNoise[cycle_]);
  }

  void DropNewWaveBeforeR() {
    const int peak = points_.early_peak;
    const int earlier_onset = QrsPointTable[kQrsOnset][lead_][cycle_];
    if (peak <= 0 || peak >= earlier_onset || points_.onset >= CommonQrsOnset[pass_][cycle_] - 1) return;
    if (!IsFlat(Rise(earlier_onset, peak), earlier_onset - points_.onset)) return;
    points_.onset = earlier_onset;
    points_.foot = points_.early_peak = points_.early_trough = 0;
    if (points_.r_peak < points_.onset) points_.r_peak = QrsPointTable[kRPeak][lead_][cycle_];
  }

  void DropNewWaveBehindR() {
    const int peak = points_.late_peak;
    const int earlier_end = QrsPointTable[kQrsEnd][lead_][cycle_];
    if (peak <= 0 || peak < earlier_end) return;
    const int bottom = points_.late_trough > 0 ? points_.late_trough : points_.end;
    if (!IsFlat(Fall(peak, bottom), bottom - points_.r_bottom)) return;
    points_.end = std::max(earlier_end, points_.r_bottom);
    points_.late_peak = points_.late_trough = 0;
  }

  // ---- What looks like a Q wave

  /// True when the signal falls to the foot of R only because the baseline moves: both the onset and the R peak have
  /// moved the same way since the cycle before. In the first cycle the onset is compared with the end.
  bool IsSlopeOfBaseline() const {
    if (cycle_ == 1) return Fall(points_.onset, points_.end) > 30;
    const int previous_onset = QrsPointTable[kQrsOnset][lead_][cycle_ - 1];
    const int previous_r_peak = QrsPointTable[kRPeak][lead_][cycle_ - 1];
    if (previous_onset <= 0 || previous_r_peak <= 0) return false;
    const float at_onset = FallPerSample(previous_onset, points_.onset);
    const float at_r_peak = FallPerSample(previous_r_peak, points_.r_peak);
    return (at_onset > 0.3 && at_r_peak > 0.3) || (at_onset < -0.3 && at_r_peak < -0.3);
  }

  static float FallPerSample(int from, int to) {
    return static_cast<float>(static_cast<double>(Fall(from, to)) / (to - from));
  }

  // ---- Small waves at the edges of a complex that is too wide

  /// Takes the smaller one of the first and the last wave off the complex. False when no wave is small enough.
  bool DropOuterWave() {
    const auto is_small = [](int height) { return height > 0 && height < 20; };
    const int first = FirstWave();
    const int last = LastWave();
    if (is_small(first) && (last == 0 || last > first)) {
      DropFirstWave();
      return true;
    }
    if (is_small(last) && (first == 0 || first >= last)) {
      DropLastWave();
      return true;
    }
    return false;
  }

  /// Height of the wave that the complex begins with, 0 = it begins with R.
  int FirstWave() const {
    if (points_.onset < points_.foot) return Fall(points_.onset, points_.foot);
    const bool has_early_wave = points_.early_peak > 0 && points_.early_trough > 0;
    return has_early_wave ? Rise(points_.onset, points_.early_peak) : 0;
  }
  /// Height of the wave that the complex ends with, 0 = it ends with R or S.
  int LastWave() const {
    if (points_.late_trough > 0) return Rise(points_.late_trough, points_.end);
    return points_.late_peak > 0 ? Fall(points_.late_peak, points_.end) : 0;
  }

  void DropFirstWave() {
    if (points_.onset < points_.foot) {
      points_.onset = points_.foot;
      points_.foot = 0;
    } else {
      points_.onset = points_.early_trough;
      points_.early_peak = points_.early_trough = 0;
    }
  }
  void DropLastWave() {
    int& last_turn = points_.late_trough > 0 ? points_.late_trough : points_.late_peak;
    points_.end = last_turn;
    last_turn = 0;
  }

  const int pass_;
  const int lead_;
  const int cycle_;
  QrsPoints& points_;
};

}  // namespace

void CorrectQrsPoints(int pass, int lead, int cycle, QrsPoints& points) {
  PointCorrection(pass, lead, cycle, points).Run();
}

}  // namespace ecg
