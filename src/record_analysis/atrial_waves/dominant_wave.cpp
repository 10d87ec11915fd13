/*
 * Describes the wave that most waves of a lead resemble, or finds that there is no such wave. Each
 * measure is settled on its own, as the value with the most close neighbours, and the results must
 * then pass as atrial in size and proportion. SettleDominantWave repeats this while small notches
 * are merged into the waves after them. It changes the caller's list, and ends because each
 * further round has made the list shorter.
 */
#include "record_analysis/atrial_waves/dominant_wave.h"

#include <algorithm>
#include <cstdlib>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg::atrial_waves {
namespace {

/// 200 waves a minute.
constexpr int kLongestInterval = 75;
// At the 250 samples a second that follow from kLongestInterval, this is 120 to 360 ms.
constexpr Bounds kUsualLength{30, 90};

// Decides whether a wave can be trusted for one measure. A blank next to the peak may hide a part
// of the wave, so how near it may lie depends on what is measured. Positions of 0 or below mean
// that there is no blank on that side.
bool TakesPart(const Wave& wave, int Wave::*measure, Bounds length, int dominant_length) {
  const int before = wave.BlankBeforePeak;
  const int after = wave.BlankAfterPeak;
  const int peak = wave.PeakPosition;
  const bool has_blank = before > 0 || after > 0;
  // Both limits of the length are exclusive. With 30 and 90, a wave without blanks must be 31 to
  // 89 samples long, and one beside a blank 26 to 89.
  const int shortest = has_blank ? length.least - 5 : length.least;
  if (wave.*measure <= 0 || wave.WaveLength >= length.most || wave.WaveLength <= shortest) return false;

  if (measure == &Wave::WaveLength) return !has_blank;
  if (measure == &Wave::PeakInterval) return wave.PeakInterval >= length.least && wave.PeakInterval <= length.most;
  if (measure == &Wave::FallTime || measure == &Wave::FallAmplitude) {
    // The fall must be visible for most of a wave. With a dominant length of 50 and a peak at 200,
    // a blank may begin at 235 or later, and the one before must end by 190. The rise below
    // follows the same rule mirrored.
    return (after <= 0 || after >= peak + 0.7 * dominant_length) && before <= peak - 10;
  }
  if (measure == &Wave::RiseTime || measure == &Wave::RiseAmplitude) {
    return (before <= 0 || before <= peak - 0.7 * dominant_length) && (after <= 0 || after >= peak + 10);
  }
  return true;
}

bool AreAtrialAmplitudes(const DominantWaveValues& dominant, int lead) {
  const int rise = dominant.RiseAmplitude;
  const int fall = dominant.FallAmplitude;
  const int lower = std::min(rise, fall);
  const int higher = std::max(rise, fall);
  if (lower < 4 || lower - AtrialActivityLevel[lead] < 3) return false;

  const int imbalance = higher - lower;
  // In effect the fall may be up to twice the rise, and the rise up to 1.75 times the fall. A rise
  // of 10 with a fall of 16 passes; a rise of 16 with a fall of 9 fails, since 7 is more than
  // 6.75.
  if (imbalance > rise || imbalance > 0.75 * fall) return false;

  // Small waves need support: an irregular or slow pulse, and an even beat of their own.
  if (higher < 7 && IrregularRRFlag == 0 && (RecordMeanRR < 270 || higher < 5)) return false;
  // From a height of 10 on, size alone is enough. Lower waves must follow each other closely, with
  // length and interval less than 10 samples apart.
  return higher >= 10 || std::abs(dominant.Length - dominant.Interval) < 10;
}

std::optional<DominantWaveValues> DominantValues(int pass, int lead, const AtrialWaveList& waves) {
  const double count = static_cast<double>(waves.size());
  // Reaching either count is enough. With 10 for Cikl[pass] and a RecordLength of 2500 the limits
  // are 15 and 25, so 15 waves will do.
  if (count < 1.5 * Cikl[pass] && count < 0.01 * RecordLength) return std::nullopt;

  DominantWaveValues dominant;
  dominant.Interval = FindDominantWave(waves, &Wave::PeakInterval, {5, 12}, {25, 80});
  if (dominant.Interval == 0 || dominant.Interval > kLongestInterval) return std::nullopt;
  dominant.Length = FindDominantWave(waves, &Wave::WaveLength, {10, 15}, kUsualLength);
  // Waves beside a blank don't count for the length, so there may be no common one. The interval
  // then takes its place, and this must be settled before `find` passes the length on.
  if (dominant.Length == 0) dominant.Length = dominant.Interval;

  const auto find = [&](int Wave::*measure, Bounds tolerance, Bounds length = kUsualLength) {
    return FindDominantWave(waves, measure, tolerance, length, dominant.Length);
  };
  dominant.FallTime = find(&Wave::FallTime, {10, 15});
  dominant.RiseTime = find(&Wave::RiseTime, {10, 15});
  dominant.RiseAmplitude = find(&Wave::RiseAmplitude, {5, 15});
  dominant.FallAmplitude = find(&Wave::FallAmplitude, {5, 15}, {30, 80});
  dominant.Prominence = find(&Wave::Prominence, {1, 5});
  // The slopes only have to show a common value; it isn't kept.
  const bool common_shape = dominant.FallTime > 0 && dominant.RiseTime > 0 && dominant.Prominence > 0 &&
                            find(&Wave::RiseSlope, {5, 15}) > 0 && find(&Wave::FallSlope, {5, 15}) > 0;
  if (!common_shape || !AreAtrialAmplitudes(dominant, lead)) return std::nullopt;
  return dominant;
}

/// A notch becomes part of the rise of the next wave, which is left alone in this sweep. Returns whether there was one.
bool MergeNotches(AtrialWaveList& waves, const DominantWaveValues& dominant) {
  const auto count_before = waves.size();
  // The last wave has no successor to take it up, so it stays even if it is a notch.
  for (int i = 0; i + 1 < std::ssize(waves); ++i) {
    const Wave& wave = waves[i];
    const bool notch = 2 * wave.RiseAmplitude < dominant.RiseAmplitude &&
                       2 * wave.FallAmplitude < dominant.FallAmplitude && wave.WaveLength < dominant.Interval - 5;
    if (!notch) continue;
    Wave& next = waves[i + 1];
    // The whole notch is added to the rise, but the amplitudes stay as they are. A notch of 20
    // samples before a wave with a rise of 25 and a length of 50 makes these 45 and 70.
    next.RiseTime += wave.WaveLength;
    next.WaveLength += wave.WaveLength;
    next.PeakInterval += wave.PeakInterval;
    // The next wave moves to place i, and the step of the loop then passes over it.
    waves.erase(waves.begin() + i);
  }
  return waves.size() < count_before;
}

}  // namespace

int FindDominantWave(const AtrialWaveList& waves, int Wave::*measure, Bounds tolerance, Bounds length,
                     int dominant_length) {
  std::vector<int> values;
  for (const Wave& wave : waves) {
    if (TakesPart(wave, measure, length, dominant_length)) values.push_back(wave.*measure);
  }

  int best = 0;
  int most_neighbours = 0;
  // The reach widens only until some value has a neighbour, and the first value with the most
  // neighbours wins. With 40, 44, 47 and 70 and a reach of 5, 44 has two neighbours and is the
  // result. The values are all above 0, so 0 can stand for none found.
  for (int reach = tolerance.least; best == 0 && reach <= tolerance.most; ++reach) {
    for (const int value : values) {
      int neighbours = -1;  // the value itself is none
      for (const int other : values) neighbours += std::abs(value - other) < reach;
      if (neighbours > most_neighbours) {
        most_neighbours = neighbours;
        best = value;
      }
    }
  }
  return best;
}

std::optional<DominantWaveValues> SettleDominantWave(int pass, int lead, AtrialWaveList& waves) {
  for (;;) {
    const auto dominant = DominantValues(pass, lead, waves);
    if (!dominant || !MergeNotches(waves, *dominant)) return dominant;
  }
}

bool IsNearAmplitude(int amplitude, int dominant, int tolerance) {
  // Whatever the tolerance, the amplitude must lie between half and twice the dominant one, both
  // excluded. For a dominant 10 and a tolerance of 15 that leaves 6 to 19.
  return std::abs(amplitude - dominant) < tolerance && amplitude < 2 * dominant && 2 * amplitude > dominant;
}

}  // namespace ecg::atrial_waves
