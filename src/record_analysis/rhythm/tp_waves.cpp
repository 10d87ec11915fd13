#include "record_analysis/rhythm/tp_waves.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/r_peaks/swing_amplitude.h"
#include "record_analysis/record_setup.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

/// Samples of one period of the mains hum (50 Hz). Levels are kept for each phase of it, so that a line drawn between
/// them hums like the signal around it.
constexpr int kHumPeriod = 5;
using HumLevels = std::array<int, kHumPeriod>;

/// Levels are measured over four periods, and the noise over the three of them that lie farther from the QRS.
constexpr int kLevelSamples = 4 * kHumPeriod;
constexpr int kNoiseSamples = 3 * kHumPeriod;

/// Mean levels of the samples behind `start`.
HumLevels MeasureLevels(const LeadSignal& signal, int start) {
  HumLevels levels{};
  for (int i = 1; i <= kLevelSamples; ++i) levels[i % kHumPeriod] += signal[start + i];
  for (int& level : levels) level = RoundHalfEven(level / 4.0);
  return levels;
}

/// How far samples first..last lie off the levels that were measured behind `start`, in sum.
int MeasureNoise(const LeadSignal& signal, const HumLevels& levels, int start, int first, int last) {
  int noise = 0;
  for (int i = first; i <= last; ++i) noise += std::abs(signal[i] - levels[(i - start) % kHumPeriod]);
  return noise;
}

/// The signal on both sides of a QRS complex.
struct Surroundings {
  HumLevels before{};
  HumLevels after{};
  int noise_before = 0;
  int noise = 0;

  /// Distance of the levels from each other and from zero.
  int Range() const {
    const auto [lowest_before, highest_before] = std::minmax_element(before.begin(), before.end());
    const auto [lowest_after, highest_after] = std::minmax_element(after.begin(), after.end());
    return std::max({0, *highest_before, *highest_after}) - std::min({0, *lowest_before, *lowest_after});
  }
  bool Noisy() const { return noise > 90 || noise_before > 24 || Range() > 100 || (noise > 60 && Range() > 60); }
  bool Uneven() const { return Range() > 30; }
};

/// Whether an isolated step leads from sample i to the next one: the signal is level on both sides of it.
bool IsStep(const LeadSignal& signal, int i) {
  const int step = std::abs(signal[i + 1] - signal[i]);
  const auto level = [&](int a, int b) { return std::abs(signal[a] - signal[b]) < 0.05 * step; };
  return step > 25 && level(i, i - 1) && level(i + 2, i + 1) && level(i, i - 2) && level(i + 3, i + 1);
}

/// The cycles of a lead as an earlier analysis found them.
class LeadCycles {
 public:
  LeadCycles(int pass, int lead)
      : lead_(lead),
        last_cycle_(Cikl[pass]),
        signal_(RecordSignal[lead]),
        onsets_(QrsPointTable[kQrsOnset][lead]),
        r_peaks_(QrsPointTable[kRPeak][lead]),
        ends_(QrsPointTable[kQrsEnd][lead]) {}

  /// Replaces QRS complexes in quiet surroundings by a line, and looks for spikes before them.
  void ReplaceComplexes() {
    for (int cycle = 1; cycle <= last_cycle_; ++cycle) {
      if (onsets_[cycle] != 0 && ends_[cycle] != 0) ReplaceComplex(cycle);
    }
  }

  /// Sets TpLength and TpSwing; returns the number of long stretches.
  int MeasureTpStretches() {
    int long_stretches = 0;
    for (int cycle = 2; cycle <= last_cycle_; ++cycle) {
      if (r_peaks_[cycle - 1] <= 0 || r_peaks_[cycle] <= 0 || onsets_[cycle] <= 0 || ends_[cycle - 1] <= 0) continue;
      const int from = ends_[cycle - 1] + 50;
      const int to = onsets_[cycle] - 20;
      TpLength[lead_][cycle] = to - from;
      TpSwing[lead_][cycle] = MeasureSwingAmplitude(from, to, lead_, SwingLength::kShort);
      if (to - from >= kLongTpStretch) ++long_stretches;
    }
    return long_stretches;
  }

 private:
  void ReplaceComplex(int cycle) {
    // The line runs over a whole number of hum periods.
    const int from = onsets_[cycle] - 10;
    int to = ends_[cycle] + 5;
    while ((to - from) % kHumPeriod != 0) ++to;

    const bool room_before = onsets_[cycle] > 25;
    const bool room_after = to < RecordLength - 25;
    if (!room_before && !room_after) return;

    Surroundings around;
    if (room_before) MeasureBefore(cycle, around);
    if (room_after) MeasureAfter(cycle, to, around);
    if (!room_before) around.before = around.after;
    if (!room_after) around.after = around.before;
    if (!room_before || !room_after) around.noise *= 2;

    for (const HumLevels& levels : {around.before, around.after}) {
      LeadLevelMax[lead_] = std::max<int>(LeadLevelMax[lead_], -*std::min_element(levels.begin(), levels.end()));
    }
    if (around.Noisy()) return;
    if (around.Uneven()) {
      onsets_[cycle] += 5;
      ends_[cycle] -= 5;
    }
    DrawLine(cycle, from, to, around);
    FindOnsetSpike(cycle);
  }

  void MeasureBefore(int cycle, Surroundings& around) const {
    const int start = onsets_[cycle] - 5 - kLevelSamples;
    const int previous_end = cycle > 1 ? ends_[cycle - 1] : 0;
    around.before = MeasureLevels(signal_, start);
    around.noise_before =
        MeasureNoise(signal_, around.before, start, std::max(start, previous_end) + 1, start + kNoiseSamples);
    around.noise += around.noise_before;
  }

  void MeasureAfter(int cycle, int to, Surroundings& around) const {
    const int start = to + 5;
    const int end = start + kLevelSamples;
    const int last = cycle < last_cycle_ ? std::min(end, onsets_[cycle + 1] - 1) : end;
    around.after = MeasureLevels(signal_, start);
    around.noise += MeasureNoise(signal_, around.after, start, end - kNoiseSamples + 1, last);
  }

  /// The line runs crosswise on purpose: it begins at the level behind the complex and ends at the level before it.
  void DrawLine(int cycle, int from, int to, const Surroundings& around) {
    const double length = to - from;
    for (int i = std::max(1, onsets_[cycle] - 1); i <= ends_[cycle] + 1; ++i) {
      const int phase = (i - from) % kHumPeriod;
      signal_[i] = RoundHalfEven((i - from) * around.before[phase] / length + (to - i) * around.after[phase] / length);
    }
  }

  /// The search ends well before the QRS, but that of the last cycle runs on to the T wave behind it.
  void FindOnsetSpike(int cycle) {
    const int window_end = cycle < last_cycle_ ? onsets_[cycle] - 21 : ends_[cycle] + 70;
    const int last = std::min<int>(window_end, RecordLength - 3);
    SmallInt& spike = OnsetSpikeAmplitude[lead_][cycle];
    for (int i = std::max(3, onsets_[cycle] - 40); i <= last; ++i) {
      if (IsStep(signal_, i)) spike = std::max<int>(spike, std::abs(signal_[i + 1] - signal_[i]));
    }
  }

  const int lead_;
  const int last_cycle_;
  LeadSignal& signal_;
  Table<Integer, 0, kMaxCycles>& onsets_;
  const Table<Integer, 0, kMaxCycles>& r_peaks_;
  Table<Integer, 0, kMaxCycles>& ends_;
};

/// Smooths a lead with atrial waves or tremor, the more the higher they are.
void SmoothLead(LeadSignal& signal, int atrial_level) {
  const float weight = atrial_level < 4 ? 5.5F : atrial_level < 6 ? 1.8F : atrial_level < 12 ? 1.6F : 1.4F;
  int previous = signal[1];
  for (int i = 2; i < RecordLength; ++i) {
    const int current = signal[i];
    signal[i] = RoundHalfEven((previous + weight * current + signal[i + 1]) / (weight + 2));
    previous = current;
  }
}

}  // namespace

void MeasureTpWaves(int pass) {
  if (PacemakerFlag != 0) return;
  for (int i = 1; i <= LeadCount; ++i) {
    const int lead = LeadOfPass(pass, i);
    LeadCycles cycles(pass, lead);
    cycles.ReplaceComplexes();
    const int level = MeanTpSwing(pass, lead, cycles.MeasureTpStretches());
    AtrialActivityLevel[lead] = level;
    if (level > 0) SmoothLead(RecordSignal[lead], level);
  }
}

int MeanTpSwing(int pass, int lead, int long_stretches) {
  const int least_length = long_stretches > 0.5 * Cikl[pass] ? kLongTpStretch : 20;
  int count = 0;
  int sum = 0;
  for (int cycle = 2; cycle <= Cikl[pass]; ++cycle) {
    if (TpLength[lead][cycle] < least_length) continue;
    sum += TpSwing[lead][cycle];
    ++count;
  }
  if (count <= 2 * RecordTenSecondUnits) return 0;
  return RoundedMean(sum, count);
}

}  // namespace ecg
