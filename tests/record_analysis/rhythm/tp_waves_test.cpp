/*
 * Draws artificial signals for a single lead and checks how MeasureTpWaves cuts out complexes,
 * finds spikes near them, and measures and smooths the atrial waves between them. The signal and
 * the QRS points are global tables that the measurement both reads and changes. A test therefore
 * draws its signal and adds its cycles first, and a loop over several cases has to reset
 * everything in between.
 */
#include "record_analysis/rhythm/tp_waves.h"

#include <gtest/gtest.h>

#include <array>

#include "record_analysis/record_setup.h"
#include "recording/record_signal.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

constexpr int kLead = 8;

class MeasureTpWavesTest : public testing::Test {
 protected:
  void SetUp() override {
    ResetRecordedData();
    RecordLength = 2500;
    RecordTenSecondUnits = 1.0F;
    LeadCount = 1;
    LeadList[1] = kLead;
  }

  static void AddCycle(int onset, int end) {
    // The cycle count goes by the lead's place in LeadList, which is 1, while the point tables go
    // by the lead number, kLead.
    const int cycle = ++Cikl[1];
    QrsPointTable[kQrsOnset][kLead][cycle] = onset;
    QrsPointTable[kRPeak][kLead][cycle] = (onset + end) / 2;
    QrsPointTable[kQrsEnd][kLead][cycle] = end;
  }

  /// Sets the signal from sample `first` to the end of the record.
  void SetLevel(int first, int level) {
    // Samples count from 1 and the last one is included. Each call overwrites the tail of the one
    // before, so steps must be drawn from left to right.
    for (int i = first; i <= RecordLength; ++i) signal[i] = level;
  }

  /// Waves 10 high and 8 samples long.
  void DrawAtrialWaves() {
    constexpr std::array<int, 8> kWave{0, 2, 5, 7, 10, 7, 5, 2};
    // The top of a wave falls where i % 8 is 4, as at samples 1204 and 2500; sample 1208 is at 0.
    for (int i = 1; i <= RecordLength; ++i) signal[i] = kWave[i % 8];
  }

  LeadSignal& signal = RecordSignal[kLead];
};

TEST_F(MeasureTpWavesTest, ReplacesAComplexInQuietSurroundingsByALine) {
  constexpr int kPeak = 500;
  const struct {
    const char* what;
    int level;  // behind the complex; 0 before it
    int noise;  // in a sample before it
    int first;  // replaced samples; the line falls by level / 30 per sample and reaches 0 at sample 120
    int last;
    int level_max;
  } cases[] = {
      {"level", 30, 0, 99, 116, 0},
      {"below zero", -30, 0, 99, 116, 30},
      {"a step moves the points", 60, 0, 104, 111, 0},
      {"too high a step", 120, 0, 1, 0, 0},
      {"noise", 30, 40, 1, 0, 0},
  };
  for (const auto& c : cases) {
    // Run again by hand, because the previous case has changed the signal, the points and the
    // cycle count.
    SetUp();
    AddCycle(100, 115);
    SetLevel(100, kPeak);
    SetLevel(116, c.level);
    signal[80] = c.noise;

    MeasureTpWaves(1);

    for (int i = 90; i <= 125; ++i) {
      const int before = i < 100 ? 0 : i < 116 ? kPeak : c.level;
      // The line covers one sample more than the complex on either side: 99 to 116 for points 100
      // and 115, 104 to 111 once they have moved to 105 and 110. A range of 1 to 0 is empty and
      // means that the signal stays as drawn.
      const bool replaced = i >= c.first && i <= c.last;
      EXPECT_EQ(signal[i], replaced ? (120 - i) * c.level / 30 : before) << c.what << ", sample " << i;
    }
    const bool moved = c.first == 104;
    EXPECT_EQ(QrsPointTable[kQrsOnset][kLead][1], moved ? 105 : 100) << c.what;
    EXPECT_EQ(QrsPointTable[kQrsEnd][kLead][1], moved ? 110 : 115) << c.what;
    EXPECT_EQ(LeadLevelMax[kLead], c.level_max) << c.what;
  }
}

TEST_F(MeasureTpWavesTest, LeavesAComplexWithoutSurroundings) {
  RecordLength = 140;
  AddCycle(25, 115);
  SetLevel(1, 7);
  signal[60] = 500;
  MeasureTpWaves(1);
  EXPECT_EQ(signal[60], 500);
}

// The first spike is the step from 0 to 30 before the first QRS, the second the step from -15 to
// 25 behind the last one, 40 high. The step of 45 at sample 166 is in neither result.
TEST_F(MeasureTpWavesTest, FindsSpikesBeforeTheQrsAndBehindTheLastOne) {
  AddCycle(100, 115);
  AddCycle(1000, 1015);
  SetLevel(71, 30);
  SetLevel(166, -15);
  SetLevel(1066, 25);
  MeasureTpWaves(1);
  EXPECT_EQ(OnsetSpikeAmplitude[kLead][1], 30);
  EXPECT_EQ(OnsetSpikeAmplitude[kLead][2], 40);
}

TEST_F(MeasureTpWavesTest, MeasuresAndSmoothsAtrialWaves) {
  DrawAtrialWaves();
  for (int cycle = 1; cycle <= 3; ++cycle) AddCycle(250 * cycle, 250 * cycle + 16);
  MeasureTpWaves(1);
  // The stretch from the end of cycle 2 at 516 to the onset of cycle 3 at 750 is 234 samples long,
  // of which 70 are left out.
  EXPECT_EQ(TpLength[kLead][3], 164);
  EXPECT_EQ(TpSwing[kLead][3], 10);
  EXPECT_EQ(AtrialActivityLevel[kLead], 0) << "two stretches are too few in 10 seconds";
  EXPECT_EQ(signal[1204], 10);

  AddCycle(1000, 1016);
  MeasureTpWaves(1);
  EXPECT_EQ(AtrialActivityLevel[kLead], 10);
  EXPECT_EQ(signal[1204], 8);  // (7 + 1.6 * 10 + 7) / 3.6
  EXPECT_EQ(signal[1208], 1);  // (2 + 1.6 * 0 + 2) / 3.6
  EXPECT_EQ(signal[2500], 10);
}

TEST_F(MeasureTpWavesTest, WithoutCyclesOnlyClearsTheLevel) {
  DrawAtrialWaves();
  AtrialActivityLevel[kLead] = 7;
  MeasureTpWaves(1);
  EXPECT_EQ(AtrialActivityLevel[kLead], 0);
  EXPECT_EQ(signal[1204], 10);
}

TEST_F(MeasureTpWavesTest, LeavesPacedRecordingsAlone) {
  PacemakerFlag = 1;
  AddCycle(100, 115);
  signal[105] = 500;
  MeasureTpWaves(1);
  EXPECT_EQ(signal[105], 500);
}

TEST_F(MeasureTpWavesTest, ShortStretchesCountWhenLongOnesAreRare) {
  constexpr std::array<int, 5> kLengths{35, 35, 30, 20, 19};
  constexpr std::array<int, 5> kSwings{10, 10, 10, 30, 90};
  Cikl[1] = 6;
  for (int i = 0; i < 5; ++i) {
    TpLength[kLead][i + 2] = kLengths[i];
    TpSwing[kLead][i + 2] = kSwings[i];
  }
  // The four stretches of at least 20 samples give (10 + 10 + 10 + 30) / 4 = 15; the one of 19
  // stays out despite its swing of 90. With 4 as the last argument the swing of 30 drops out too,
  // which leaves 10.
  EXPECT_EQ(MeanTpSwing(1, kLead, 3), 15);
  EXPECT_EQ(MeanTpSwing(1, kLead, 4), 10);
}

}  // namespace
}  // namespace ecg
