/*
 * Cuts a lead into waves by walking alternately to the next peak and the next trough, and measures
 * each wave between the two troughs around it. The trough that ends one wave begins the next, so
 * the walks hand over their position and the last blank they passed. A walk never moves its
 * extremum onto a blanked sample; it steps over blanks and remembers them, which later tells which
 * flank is partly hidden.
 */
#include "record_analysis/atrial_waves/wave_list.h"

#include <algorithm>

#include "base/rounding.h"
#include "record_analysis/atrial_waves/qrs_blanking.h"

namespace ecg::atrial_waves {
namespace {

/// A walk ends when the signal has turned back by this much, or has brought nothing new for so many samples.
constexpr int kTurn = 10;
constexpr int kPatience = 20;

bool BothValid(const LeadSignal& work, int a, int b) { return !IsBlanked(work[a]) && !IsBlanked(work[b]); }

// The foot of a flank is at least one sample from the peak, so the time is never 0. A height of 8
// over 14 samples gives 40.
int FlankSlope(int height, int time) {
  return RoundHalfEven(std::clamp(static_cast<float>(70.0 * height / time), -32'000.0F, 32'000.0F));
}

/// Where the flank from the peak towards `trough` (step -1 or 1) has lost 80 % of its amplitude. Blanks are passed.
int FlankFoot(const LeadSignal& work, int peak, int trough, int step) {
  // From a peak of 30 to a trough of 10 the drop is 16, so the foot is the first valid sample at
  // 14 or below.
  const double drop = 0.8 * (work[peak] - work[trough]);
  const auto on_flank = [&](int i) { return step * (trough - i) > 0 && work[peak] - work[i] < drop; };
  int foot = peak + step;
  while (foot > 1 && (on_flank(foot) || IsBlanked(work[foot]))) foot += step;
  return foot;
}

/// Grows a window around the peak, always towards the higher neighbour.
int Prominence(const LeadSignal& work, int start, int peak, int end) {
  int left = peak;
  int right = peak;
  while (right - left < 25) {
    if (!BothValid(work, left - 1, right + 1)) return kNotMeasured;
    if (left > start && work[left - 1] >= work[right + 1]) {
      --left;
    } else if (right < end && work[right + 1] >= work[left - 1]) {
      ++right;
    } else {
      // The higher neighbour lies beyond the trough on its side, so the window can't grow without
      // leaving the wave.
      return kNotMeasured;
    }
  }
  return work[peak] - std::max<int>(work[left], work[right]);
}

Wave MeasureWave(const LeadSignal& work, int start, Extremum peak, Extremum end) {
  const int top = work[peak.position];
  const int rise_foot = FlankFoot(work, peak.position, start, -1);
  const int fall_foot = FlankFoot(work, peak.position, end.position, 1);
  return {.PeakPosition = peak.position,
          .PeakValue = top,
          .WaveLength = end.position - start,
          .RiseAmplitude = top - work[start],
          .FallAmplitude = top - work[end.position],
          .RiseTime = peak.position - rise_foot,
          .FallTime = fall_foot - peak.position,
          .RiseSlope = FlankSlope(top - work[rise_foot], peak.position - rise_foot),
          .FallSlope = FlankSlope(top - work[fall_foot], fall_foot - peak.position),
          .Prominence = Prominence(work, start, peak.position, end.position),
          .BlankBeforePeak = peak.last_blank,
          .BlankAfterPeak = end.last_blank};
}

/// When the walk to the trough has passed a blank behind it, the peak is looked for behind that blank.
Extremum PeakBehind(const LeadSignal& work, Extremum trough) {
  if (trough.last_blank < trough.position) return WalkToPeak(work, trough.position);
  return {WalkToPeak(work, trough.last_blank + 1).position, trough.last_blank};
}

}  // namespace

Extremum WalkToTrough(const LeadSignal& work, int start) {
  Extremum trough{start};
  int level = work[start];
  // Behind a blank only a steep descent moves the trough. A gentle one just keeps the walk going.
  int second = 0;
  int second_level = 0;

  for (int i = start; i < RecordLength - 5;) {
    if (!IsBlanked(work[i]) && work[i] >= level + kTurn) break;
    if (i - trough.position > kPatience && i - second > 15 && BothValid(work, i, i + 1)) break;

    const int value = work[++i];
    const bool behind_blank = trough.position < trough.last_blank;
    // This is the average descent since the trough: from 12 down to 5 in 20 samples is 0.35 and
    // moves the trough; down to 7 is 0.25 and doesn't while a blank lies between.
    const bool steeply_lower = (level - value) / static_cast<double>(i - trough.position) > 0.3;
    if (IsBlanked(value)) {
      trough.last_blank = i;
    } else if ((!behind_blank && value <= level) || steeply_lower) {
      // Equal values move the trough too, so it ends up on the last sample of a flat bottom, while
      // WalkToPeak stays on the first of equal tops.
      trough.position = i;
      level = value;
    } else if (behind_blank && value <= (second > trough.position ? second_level : level)) {
      second = i;
      second_level = value;
    }
  }
  return trough;
}

Extremum WalkToPeak(const LeadSignal& work, int start) {
  Extremum peak{start};
  int last_blank = 0;
  for (int i = start; i < RecordLength - 5;) {
    const int level = work[peak.position];
    // A blank reads lower than valid samples, so unless excluded it would pass for a turn.
    if (!IsBlanked(work[i]) && work[i] <= level - kTurn) break;
    if (i - peak.position > kPatience && BothValid(work, i, i + 1)) break;

    const int value = work[++i];
    if (IsBlanked(value)) {
      last_blank = i;
    } else if (value > level) {
      // The blank is stored only when the peak moves, so one passed after the peak isn't counted.
      peak = {i, last_blank};
    }
  }
  return peak;
}

AtrialWaveList ListWaves(const LeadSignal& work) {
  int first = 30;
  while (IsBlanked(work[first]) && first < RecordLength - 100) ++first;
  Extremum trough = WalkToTrough(work, first);
  if (IsBlanked(work[trough.position])) return {};

  const std::size_t most_waves = RecordLength <= 2500 ? 60 : kMaxWaves;
  AtrialWaveList waves;
  for (;;) {
    const int start = trough.position;
    const Extremum peak = PeakBehind(work, trough);
    if (IsBlanked(work[peak.position])) return {};
    trough = WalkToTrough(work, peak.position);

    Wave wave = MeasureWave(work, start, peak, trough);
    // Without a blank, BlankBeforePeak is 0 and the distance is at least 30, so the wave stays.
    // The trough has already moved on, so a skipped wave isn't walked again, and the next
    // PeakInterval runs from the last wave kept.
    const bool rest_of_qrs = wave.PeakPosition - wave.BlankBeforePeak < 5 && wave.RiseAmplitude < 5;
    if (rest_of_qrs) continue;

    if (!waves.empty()) wave.PeakInterval = wave.PeakPosition - waves.back().PeakPosition;
    waves.push_back(wave);
    if (waves.size() == most_waves || trough.position > RecordLength - 60) return waves;
  }
}

}  // namespace ecg::atrial_waves
