/*
 * Checks the mean wave height measured in a stretch of one lead, on triangular waves whose result
 * can be worked out by hand. DrawWaves resets the recorded data and lays the waves end to end, and
 * MeasureSwingAmplitude is then asked for a stretch that holds them. The cases cover the smallest
 * stretch and number of waves, slow flanks and missing samples.
 */
#include "record_analysis/r_peaks/swing_amplitude.h"

#include <gtest/gtest.h>

#include <vector>

#include "recording/record_signal.h"

namespace ecg {
namespace {

constexpr int kLead = 3;
constexpr int kStart = 101;

struct Wave {
  int height;
  int rise_length;
  int fall_length;
};
constexpr Wave kWave{10, 4, 4};
constexpr Wave kHighWave{90, 4, 4};

/// Puts waves on a level signal, one after another from kStart on.
void DrawWaves(const std::vector<Wave>& waves) {
  ResetRecordedData();
  LeadSignal& signal = RecordSignal[kLead];
  int i = kStart;
  for (const Wave& wave : waves) {
    // Whole-number division gives a wave of height 10 the samples 2, 5, 7, 10, 7, 5, 2, 0. It
    // takes 8 samples, with its peak 4 samples behind its start.
    for (int k = 1; k <= wave.rise_length; ++k) signal[++i] = wave.height * k / wave.rise_length;
    for (int k = wave.fall_length - 1; k >= 0; --k) signal[++i] = wave.height * k / wave.fall_length;
  }
}

TEST(MeasureSwingAmplitude, IsTheMeanHeightOfTheWaves) {
  // The highest wave never enters the mean, so four equal waves count as three. In 100 samples
  // that is just enough, while the same three waves that suffice in 30 samples give 0.
  const struct {
    const char* what;
    std::vector<Wave> waves;
    int samples;
    int amplitude;
  } cases[] = {
      {"the highest wave is left out", {kWave, kWave, kHighWave, kWave, kWave}, 60, 10},
      {"a level signal", {}, 60, 0},
      {"the shortest stretch", {kWave, kWave, kWave}, 30, 10},
      {"too short a stretch", {kWave, kWave, kWave}, 29, 0},
      {"one wave beside the highest", {kWave, kHighWave}, 30, 0},
      {"3 waves and 1 in 100 samples", {kWave, kWave, kWave, kWave}, 100, 10},
      {"2 waves and 1 in 100 samples are too few", {kWave, kWave, kWave}, 100, 0},
      {"a slow wave is none", {kWave, kWave, kHighWave, kWave, {30, 20, 20}}, 80, 10},
  };
  for (const auto& c : cases) {
    DrawWaves(c.waves);
    EXPECT_EQ(MeasureSwingAmplitude(kStart, kStart + c.samples, kLead, SwingLength::kShort), c.amplitude) << c.what;
  }
}

TEST(MeasureSwingAmplitude, HalvesAndDropsSlowFalls) {
  // The highest wave is left out, which leaves ten flanks: (80 + 40 + 40) / 10 = 16, with the long
  // fall halved 140 / 10 = 14, and with it dropped 120 / 10 = 12. A dropped fall therefore still
  // counts in the divisor. For kShort a fall is halved from 16 samples and dropped from 20, for
  // kLong from 31 and 40.
  const struct {
    SwingLength length;
    int fall_length;
    int amplitude;  // mean of 4 rises and falls of 10, a rise of 40 and what is left of a fall of 40
  } cases[] = {
      {SwingLength::kShort, 15, 16}, {SwingLength::kShort, 16, 14}, {SwingLength::kShort, 19, 14},
      {SwingLength::kShort, 20, 12}, {SwingLength::kLong, 30, 16},  {SwingLength::kLong, 31, 14},
      {SwingLength::kLong, 39, 14},  {SwingLength::kLong, 40, 12},
  };
  for (const auto& c : cases) {
    DrawWaves({kWave, kWave, {40, 4, c.fall_length}, kHighWave, kWave, kWave});
    EXPECT_EQ(MeasureSwingAmplitude(kStart, kStart + 100, kLead, c.length), c.amplitude) << c.fall_length;
  }
}

TEST(MeasureSwingAmplitude, PassesOverMissingSamples) {
  DrawWaves({kWave, kWave, kHighWave, kWave, kWave});
  LeadSignal& signal = RecordSignal[kLead];
  // The stretch measured below begins with these ten gaps, so the first sample it meets has no
  // value.
  for (int i = kStart - 10; i < kStart; ++i) signal[i] = kMissingSample;
  for (int wave = 0; wave < 5; ++wave) {
    // Waves are 8 samples apart and peak at offset 4, so offsets 3 and 5 leave the peak standing
    // alone between two gaps.
    signal[kStart + 8 * wave + 3] = kMissingSample;  // right before the peak
    signal[kStart + 8 * wave + 5] = kMissingSample;  // right behind it
  }
  EXPECT_EQ(MeasureSwingAmplitude(kStart - 10, kStart + 60, kLead, SwingLength::kShort), 10);

  signal.Fill(kMissingSample);
  EXPECT_EQ(MeasureSwingAmplitude(kStart, kStart + 60, kLead, SwingLength::kShort), 0);
}

}  // namespace
}  // namespace ecg
