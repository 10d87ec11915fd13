#pragma once

#include "monitoring/p_waves/atrial_activity/listed_waves.h"
#include "monitoring/qrs_descriptor.h"

namespace ecg::atrial {

/// What the lead's other waves are compared with: its P wave, or what is known of it.
struct Yardstick {
  int MainAmplitude = 0;
  /// Amplitude by duration, per 5 ms; 0 = the lead has no P wave.
  float slope = 0;
  int polarity = 1;
  /// Its number in the lead's list; 0 = none.
  int wave = 0;
};

/// The wave that a test wave is joined with: the next one of the other polarity, or a second hump that is its neighbour
/// or the next but one.
enum class MergeCode { kAlone, kLaterPhase, kLaterHump, kLaterFarHump, kEarlierPhase, kEarlierHump, kEarlierFarHump };

/// A wave of the lead's list under examination, alone or joined with another. Amplitudes have no sign.
struct TestWave {
  int wave = 0;
  MergeCode merge = MergeCode::kAlone;
  int start = 0;
  int peak = 0;
  int end = 0;
  /// Peak of the other phase.
  int second_peak = kNoPosition;

  int amplitude = 0;
  /// The smaller flank, and the difference of the levels at start and end.
  int smaller_side = 0;
  int chord = 0;
  /// Amplitude by duration, per 5 ms.
  float slope = 0;

  int Duration() const { return end - start; }
  /// How many numbers further on in the list it begins.
  int EarlierWaves() const {
    if (merge == MergeCode::kEarlierFarHump) return 2;
    return merge == MergeCode::kEarlierPhase || merge == MergeCode::kEarlierHump ? 1 : 0;
  }
};

/// A wave as it is listed, not measured yet.
inline TestWave SingleWave(const ListedWaves& waves, int wave) {
  return {.wave = wave, .start = waves.Onset(wave), .peak = waves.Peak(wave), .end = waves.End(wave)};
}

/// An atrial wave can be notched or have two phases, and is then listed in pieces. Joins a single wave of the P wave's
/// polarity with the piece that belongs to it, if there is one.
void FormComposite(const ListedWaves& waves, TestWave& test);

/// Fills in the measures. A composite that turns out to be a step falls apart, and may leave the earlier of its waves.
void MeasureTestWave(const ListedWaves& waves, TestWave& test, const Yardstick& p_wave);

/// Largest change within 20 ms. Few waves get as far as the rules that ask for it.
int SteepnessOf(const ListedWaves& waves, const TestWave& test);

}  // namespace ecg::atrial
