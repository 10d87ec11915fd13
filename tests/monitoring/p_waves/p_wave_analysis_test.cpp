/*
 * Runs the P wave analysis of a whole beat on a drawn signal. The tests draw triangles or random
 * corners but leave the wave lists unfilled, so AnalyzeComplexPWaves has to find the waves itself
 * before the per-beat tables are read. The window and tables are global, so each pass begins with
 * StartBeatAfter.
 */
#include "monitoring/p_waves/p_wave_analysis.h"

#include <gtest/gtest.h>

#include <random>

#include "monitoring/p_waves/listed_beat.h"

namespace ecg::atrial::listed_beat {
namespace {

TEST(PWaveAnalysis, MeasuresPQFromTheSignal) {
  for (const int pq : {30, 45, 80}) {
    StartBeatAfter(250);
    KnowSinusP({pq, 24, 12});
    for (int lead = 1; lead <= LeadCount; ++lead) Draw(lead, {pq, 24, 12});
    AnalyzeComplexPWaves();
    EXPECT_NEAR(BeatPQ[CurrentBeat], pq, 3);
    EXPECT_EQ(BeatAtrialWaveSum[CurrentBeat], 0);
  }
}

TEST(PWaveAnalysis, PQIsDecidedAgainWithoutALeadThatWasWithdrawn) {
  int pq[2];
  for (const int disturbed : {0, 1}) {
    StartBeatAfter(250);
    KnowSinusP({40, 24, 12});
    Draw(1, {40, 24, 12});
    Draw(2, {40, 24, 12});
    // This lead is the highest and has the longest PQ, so it pulls the PQ of the beat up until the
    // deflection of 30 makes it invalid.
    Draw(3, {46, 24, 28});
    CurrentComplex().ComplexLargestDeflection[3] = disturbed * 30;
    AnalyzeComplexPWaves();
    EXPECT_EQ(LeadPValid[3], 1 - disturbed);
    pq[disturbed] = BeatPQ[CurrentBeat];
  }
  EXPECT_LT(pq[1], pq[0]);
}

TEST(PWaveAnalysis, SurvivesAnyWaves) {
  std::minstd_rand random(1);
  const auto up_to = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit + 1)); };
  for (int round = 0; round < 300; ++round) {
    StartBeatAfter(110 + up_to(600), round % 2 == 0 ? 3 : 12);
    KnowSinusP(Hump{40, 24, 10});
    const int height = 2 << up_to(9);
    const int width = 4 + up_to(30);
    for (int lead = 1; lead <= LeadCount; ++lead) {
      std::vector<Corner> corners{{PreviousComplex().Onset, 0}};
      while (corners.back().sample < CurrentComplex().Onset) {
        // The 1 moves every corner on even when up_to gives 0, so the loop ends.
        corners.push_back({corners.back().sample + 1 + up_to(width), up_to(height)});
      }
      DrawIntoWindow(lead, corners);
    }
    ASSERT_NO_THROW(AnalyzeComplexPWaves()) << round;
  }
}

}  // namespace
}  // namespace ecg::atrial::listed_beat
