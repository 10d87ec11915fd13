#include "monitoring/p_waves/atrial_activity/test_wave.h"

#include "base/rounding.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

void MeasureShape(const ListedWaves& waves, TestWave& test) {
  test.smaller_side = std::min(waves.Swing(test.start, test.peak), waves.Swing(test.peak, test.end));
  test.chord = waves.Swing(test.start, test.end);
}

/// Of two phases the one with the higher outer flank is left, of two humps the later one.
TestWave TakeApart(const ListedWaves& waves, const TestWave& composite) {
  const bool earlier_is_higher =
      IsPosition(composite.second_peak) &&
      waves.Swing(composite.peak, composite.end) < waves.Swing(composite.start, composite.second_peak);
  TestWave test = SingleWave(waves, earlier_is_higher ? composite.wave + 1 : composite.wave);
  test.second_peak = composite.second_peak;
  MeasureShape(waves, test);
  return test;
}

/// Next to an opposite phase of the P wave, or on the T wave, one flank is not the wave's own.
bool HasBorrowedFlank(const ListedWaves& waves, const TestWave& test, const Yardstick& p_wave) {
  const auto touches_opposite = [&](int part) {
    return part > 0 && std::abs(test.wave - part) == 1 && waves.Polarity(part) != p_wave.polarity;
  };
  return touches_opposite(MainWaveFirst[waves.Lead()]) || touches_opposite(MainWaveLast[waves.Lead()]) ||
         test.start < SegmentOrigin - Dur20;
}

int AmplitudeOf(const ListedWaves& waves, const TestWave& test, const Yardstick& p_wave) {
  if (IsPosition(test.second_peak)) {
    if (test.merge == MergeCode::kEarlierPhase) {
      return waves.Swing(test.start, test.second_peak) + waves.Swing(test.peak, test.end);
    }
    const int outer_flanks = waves.Swing(test.start, test.peak) + waves.Swing(test.second_peak, test.end);
    return test.merge == MergeCode::kLaterPhase ? outer_flanks : RoundedHalf(outer_flanks);
  }
  if (HasBorrowedFlank(waves, test, p_wave)) return test.smaller_side;
  return RoundedHalf(std::abs(2 * waves.Level(test.peak) - waves.Level(test.start) - waves.Level(test.end)));
}

/// A wave of the size of a P wave where the atrial rhythm lets expect one.
bool IsExpectedAtrialWave(const ListedWaves& waves, const TestWave& test, const Yardstick& p_wave) {
  const int onset_delay = waves.Onset(test.wave) - ExpectedPPosition;
  const int peak_delay = waves.Peak(test.wave) - ExpectedPPosition;
  const bool on_time = std::abs(onset_delay) < Dur100 || (peak_delay > -Dur50 && peak_delay < Dur150);
  return on_time && test.amplitude < 25 && (test.amplitude < 1.5 * p_wave.MainAmplitude || test.amplitude < 7);
}

/// From peak to peak, or halfway up to the higher flank.
int GenerousAmplitude(const ListedWaves& waves, const TestWave& test) {
  if (IsPosition(test.second_peak)) return std::max(test.amplitude, waves.Swing(test.peak, test.second_peak));
  for (const int flank : {waves.Swing(test.start, test.peak), waves.Swing(test.peak, test.end)}) {
    if (flank > test.amplitude) return RoundHalfEven(0.5 * (test.amplitude + flank));
  }
  return test.amplitude;
}

}  // namespace

void MeasureTestWave(const ListedWaves& waves, TestWave& test, const Yardstick& p_wave) {
  MeasureShape(waves, test);
  if (test.EarlierWaves() > 0 && test.smaller_side < test.chord) test = TakeApart(waves, test);

  test.amplitude = AmplitudeOf(waves, test, p_wave);
  if (IsExpectedAtrialWave(waves, test, p_wave)) test.amplitude = GenerousAmplitude(waves, test);
  test.slope = SlopePer5Ms(test.amplitude, test.Duration());
}

/// Each change is tried one sample longer at both ends, too, and the smallest counts: a single stray sample is no
/// steep flank.
int SteepnessOf(const ListedWaves& waves, const TestWave& test) {
  int steepness = 0;
  for (int from = test.start - 1; from <= test.end - Dur20 + 1; ++from) {
    int to = from + Dur20;
    if (waves.Swing(from, to + 1) < waves.Swing(from, to)) ++to;
    steepness = std::max(steepness, std::min(waves.Swing(from, to), waves.Swing(from - 1, to)));
  }
  return steepness;
}

}  // namespace ecg::atrial
