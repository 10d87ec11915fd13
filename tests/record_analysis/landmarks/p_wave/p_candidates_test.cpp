/*
 * Checks what becomes of waves that lie ahead of the P wave: a second P, one of several kinds of
 * atrial waves, the U wave of the previous cycle, or the real P. The first three tests draw a
 * beat, run the whole delineation and read the wave code and the shared results. The last two call
 * FindPWaveCandidates directly, so they have to supply the polyline and the landmarks of the P
 * found so far themselves.
 */
#include "record_analysis/landmarks/p_wave/p_candidates.h"

#include <gtest/gtest.h>

#include "support/drawn_beat.h"

namespace ecg::p_landmarks {
namespace {

constexpr int kLead = DrawnBeat::kLead;
constexpr int kCycle = DrawnBeat::kCycle;

/// A beat with upright waves of these heights, the last one its P wave.
void SetUpWaves(int distance, int half_width, const std::vector<int>& heights) {
  DrawnBeat beat{.window_start = 253};
  // Starting one distance per wave too early puts the last apex at 468 for any number of waves:
  // two waves 65 apart start from 338 and land on 403 and 468.
  int apex = 468 - distance * static_cast<int>(heights.size());
  for (const int height : heights) {
    apex += distance;
    beat.waves.insert(beat.waves.end(), {{apex - half_width, 0}, {apex, height}, {apex + half_width, 0}});
  }
  SetUpDrawnBeat(beat);
}

int AtrialCode() { return WaveKindCodes[EcgLeadCode::kFibrillation]; }

TEST(PCandidates, WavesBeforeP) {
  const struct {
    const char* name;
    int distance, half_width;
    std::vector<int> heights;
    // Spacing alone can change the code: two waves of 15 are a second P at 65 apart, but regular
    // large waves at 60.
    int code;
  } cases[] = {
      {"P alone", 50, 15, {15}, 0},
      {"a much lower wave", 65, 15, {5, 15}, 0},
      {"a second P", 65, 15, {15, 15}, WaveCode::kExtraP},
      {"a second P at the rate of flutter", 60, 15, {15, 15}, WaveCode::kRegularLargeWaves},
      {"small waves", 25, 10, {6, 6, 6, 6}, WaveCode::kSmallWaves},
      {"marked waves", 35, 15, {11, 11, 11}, WaveCode::kMarkedWaves},
      {"uneven large waves", 35, 15, {50, 18, 18}, WaveCode::kIrregularLargeWaves},
      {"flutter", 35, 15, {22, 22, 22}, WaveCode::kRegularLargeWaves},
      {"more waves than the list holds", 20, 10, std::vector<int>(11, 12), WaveCode::kMarkedWaves},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    SetUpWaves(c.distance, c.half_width, c.heights);
    ASSERT_TRUE(DelineateDrawnBeat());
    EXPECT_EQ(AtrialCode(), c.code);
    EXPECT_EQ(ExtraPApex, c.code == WaveCode::kExtraP ? 403 : 0);
    // This leans on the numbering of the codes: 0 and kExtraP come without a level, and the other
    // kinds in the table must be numbered above kExtraP.
    EXPECT_EQ(PCandidateLevel > 0.0F, c.code > WaveCode::kExtraP);
  }
}

TEST(PCandidates, NoSearchCloseBehindARejectedCycle) {
  for (const int interval : {249, 250}) {
    SetUpWaves(65, 15, {15, 15});
    CycleRejected[kLead][kCycle - 1] = kCycleRejected;
    RecordMeanRR = 250;
    // With the mean RR at 250, an interval of 250 still lets the second P be found, while one
    // sample less suppresses it.
    RRInterval[1][kCycle - 1] = interval;
    ASSERT_TRUE(DelineateDrawnBeat());
    EXPECT_EQ(AtrialCode(), interval == 250 ? WaveCode::kExtraP : 0);
  }
}

TEST(PCandidates, WaveRightBehindALargeTIsItsU) {
  SetUpWaves(65, 15, {14, 15});
  // The earlier wave begins at 403 - 15 = 388, three samples behind this T end. It is therefore
  // booked as level 14 on the previous cycle and not as a second P.
  CycleLandmarkTable[kLead][kCycle - 1][Landmark::kTEnd] = 385;
  CycleParameters[kLead][kCycle - 1][EcgParameter::kPositiveT] = 5.0F;
  ASSERT_TRUE(DelineateDrawnBeat());
  EXPECT_EQ(AtrialCode(), 0);
  EXPECT_EQ(CycleLandmark19Level[kLead][kCycle - 1], 14);
}

TEST(PCandidates, EarlierWaveReplacesASlightP) {
  SetUpWaves(65, 15, {15, 3});
  ApproximatePolyline(kLead, kCycle, kLeftwards);
  SetLeftLandmarks({453, 0, 0, 468, 483, 500});
  int sign = 1;
  FindPWaveCandidates(1, kLead, kCycle, sign);
  EXPECT_EQ(LandmarkPositions(Landmark::kPOnset, Landmark::kPEnd), (std::vector{388, 0, 0, 403, 0}));
  // PQ follows the new onset: 500 - 388 = 112, where the slight P at 453 would have given 47.
  EXPECT_EQ(LandmarkLevel[EcgParameter::kPq], 112.0F);
}

TEST(PCandidates, FootOfTheEarliestWaveIsASampleWithAValue) {
  // The polyline ends at an apex that lies off the grid of the means.
  SetUpDrawnBeat({.waves = {{353, 0}, {404, 16}, {418, 0}, {453, 0}, {468, 3}, {483, 0}}, .window_start = 353});
  // Counted in steps of five from the window start at 353, the grid has 403 and 408 but not 404.
  // The expected onset, 368, is on it.
  DelineationSignal[kLead][404] = 16;
  const struct {
    int sample, angle;
  } vertices[] = {{510, 80}, {500, 0}, {483, 27}, {468, -27}, {453, 0}, {418, 30}, {404, -9}};
  Polyline.jk = 0;
  for (const auto& [sample, angle] : vertices) {
    Polyline.B[++Polyline.jk] = sample;
    Polyline.A[Polyline.jk] = angle;
  }
  SetLeftLandmarks({453, 0, 0, 468, 483, 500});
  int sign = 1;
  FindPWaveCandidates(1, kLead, kCycle, sign);
  EXPECT_EQ(LandmarkPositions(Landmark::kPOnset, Landmark::kPApex), (std::vector{368, 0, 0, 404}));
}

}  // namespace
}  // namespace ecg::p_landmarks
