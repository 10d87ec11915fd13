#pragma once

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
  /// Largest change within 20 ms.
  int steepness = 0;

  int Duration() const { return end - start; }
  /// How many numbers further on in the list it begins.
  int EarlierWaves() const {
    if (merge == MergeCode::kEarlierFarHump) return 2;
    return merge == MergeCode::kEarlierPhase || merge == MergeCode::kEarlierHump ? 1 : 0;
  }
};

/// A wave as it is listed, not measured yet.
TestWave SingleWave(int lead, int wave);

/// An atrial wave can be notched or have two phases, and is then listed in pieces. Joins a wave of the P wave's
/// polarity with the piece that belongs to it, if there is one.
TestWave FormComposite(int lead, int wave);

/// Fills in the measures. A composite that turns out to be a step falls apart, and may leave the earlier of its waves.
TestWave MeasureTestWave(int lead, TestWave test, const Yardstick& p_wave);

}  // namespace ecg::atrial
