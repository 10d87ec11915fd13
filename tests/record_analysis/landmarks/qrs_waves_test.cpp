/*
 * Checks the search for onset, Q, R, S and R' on the left side of the QRS. The search follows a
 * polyline, which a test either computes from a drawn beat or writes directly as positions and
 * angles. Landmarks and codes are then read from the shared tables, and whether the cycle was
 * accepted is read from its rejection mark.
 */
#include "record_analysis/landmarks/qrs_waves.h"

#include <gtest/gtest.h>

#include "record_analysis/rhythm/tp_waves.h"
#include "support/drawn_beat.h"

namespace ecg {
namespace {

constexpr int kLead = DrawnBeat::kLead;
constexpr int kCycle = DrawnBeat::kCycle;

bool FindQrsWaves() {
  int vertex = 0;
  DelineateQrsWaves(vertex, kLead, kCycle);
  return CycleRejected[kLead][kCycle] == kCycleAccepted;
}

TEST(QrsWaves, FormsOfTheComplex) {
  const struct {
    const char* name;
    std::vector<Corner> qrs;
    int r_peak;
    // Without an R, as in QS, the foot of R and R share the given peak at 500. In rSR' the given
    // peak is the second R, and the smaller one at 505 has to be found ahead of it.
    std::vector<int> landmarks;  // onset, Q, foot of R, R, S, R'
    int r_code;
    bool has_delta_wave = false;
  } cases[] = {
      {"RS", {{500, 0}, {508, 100}, {516, -20}, {522, 0}}, 508, {500, 0, 500, 508, 0, 0}, WaveCode::kHasR},
      {"qR", {{500, 0}, {504, -20}, {512, 100}, {522, 0}}, 512, {500, 504, 0, 512, 0, 0}, WaveCode::kHasR},
      {"rSR'",
       {{500, 0}, {505, 30}, {511, -40}, {519, 80}, {528, 0}},
       519,
       {500, 0, 500, 505, 511, 519},
       WaveCode::kRsr},
      {"QS", {{500, 0}, {510, -100}, {522, 0}}, 500, {498, 0, 500, 500, 0, 0}, WaveCode::kNoR},
      {"delta wave", {{500, 0}, {512, 30}, {518, 150}, {530, 0}}, 518, {500, 0, 500, 518, 0, 0}, WaveCode::kHasR, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    SetUpDrawnBeat({.qrs = c.qrs, .r_peak = c.r_peak});
    // Must run before FindQrsWaves, which needs the vertices to the left of the peak.
    ApproximatePolyline(kLead, kCycle, kLeftwards);
    ASSERT_TRUE(FindQrsWaves());
    EXPECT_EQ(LandmarkPositions(Landmark::kQrsOnset, Landmark::kSecondRApex), c.landmarks);
    EXPECT_EQ(WaveKindCodes[EcgLeadCode::kR], c.r_code);
    EXPECT_EQ(WaveKindCodes[EcgLeadCode::kWpw] == WaveCode::kDeltaWave, c.has_delta_wave);
  }
}

TEST(QrsWaves, PolylineThatEndsEarlyOrIsTooBroken) {
  const struct {
    const char* name;
    // A last segment of 16 still counts as flat and 17 as a slope. Two equal segments of a falling
    // limb may reach the window's start, but 25 are too many.
    std::vector<int> angles;
    bool is_accepted;
  } cases[] = {
      {"ends flat", {70, 16}, true},
      {"ends on a slope", {70, 17}, false},
      {"ends while climbing", {70, 60, 50}, false},
      {"limb reaches the window's start", {70, -70, -70}, true},
      {"limb of too many segments", std::vector<int>(25, -70), false},
  };
  for (const auto& c : cases) {
    SetUpDrawnBeat({});
    Polyline.jk = c.angles.size();
    for (int vertex = 1; const int angle : c.angles) {
      Polyline.B[vertex] = 510 - vertex;
      // The increment comes with the second write, so position and angle go to the same vertex,
      // counted from 1.
      Polyline.A[vertex++] = angle;
    }
    EXPECT_EQ(FindQrsWaves(), c.is_accepted) << c.name;
  }
}

TEST(QrsWaves, LeastWaveHeightFollowsTheLeadWithinBounds) {
  // The lead's level is used as it is between 8 and 15: 11 stays 11, 3 is raised to 8 and 40 is
  // cut to 15.
  for (const auto& [level, least] : {std::pair{3, 8}, {11, 11}, {40, 15}}) {
    SetUpDrawnBeat({});
    LeadLevelMax[kLead] = level;
    FindQrsWaves();
    EXPECT_EQ(MinWaveHeight, least);
  }
}

}  // namespace
}  // namespace ecg
