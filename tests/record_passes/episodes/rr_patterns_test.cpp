/*
 * Checks the table of lengthening and shortening interval runs and the statistics of a window of
 * intervals, both on hand-filled beats. The expected beat numbers count from the steady beats put
 * in front.
 */
#include "record_passes/episodes/rr_patterns.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "support/hand_filled_beats.h"

namespace ecg {
namespace {

TEST(RRPatterns, ListSlopesButNoSpikes) {
  using Row = std::array<int, 6>;
  const struct {
    std::vector<int> intervals;  // from beat 11 on, between beats of 150
    std::vector<Row> rows;
  } cases[]{
      {{160, 175, 205, 205}, {{kLengtheningRun, 13, 10, 55, 30, 0}}},
      {{160, 175, 195, 195}, {}},
      {{160, 205, 350}, {}},
      {{150, 300, 170, 160}, {}},
      {{160, 175, 205, 190, 175, 160}, {{kLengtheningRun, 13, 10, 55, 30, 55}, {kShorteningRun, 13, 17, 55, 15, 0}}}};
  for (const auto& c : cases) {
    StartEmptyBeatTables();
    AddBeats(10, {.rr = 150, .reference_rr = 150});
    for (const int rr : c.intervals) AddBeats(1, {.rr = rr, .reference_rr = 150});
    AddBeats(200, {.rr = 150, .reference_rr = 150});
    BuildRRPatternTable(10);
    std::vector<Row> rows;
    for (int i = 1; i <= RRPatternCount; ++i) {
      const RRPattern& row = RRPatternTable[i];
      // For 160, 175, 205, 205 behind beats of 150 the run goes from beat 10 to 13, spans 205 -
      // 150 = 55 and has 205 - 175 = 30 as its largest step; a span of 45 is not listed.
      rows.push_back({row.Kind, row.LongBeat, row.ShortBeat, row.Span, row.MaxStep, row.PairSpan});
    }
    EXPECT_EQ(rows, c.rows) << &c - cases;
    EXPECT_EQ(RRPatternWindowEnd, 160);
  }
}

TEST(RRPatterns, StatisticsLeaveOutForeignBeats) {
  StartEmptyBeatTables();
  EXPECT_EQ(ComputeRRWindowStats(1, 0, 0).RRMeanStep, 0);
  for (int beat = 1; beat <= 400; ++beat) AddBeats(1, {.rr = 200 + beat % 2 * 21});
  BeatClasses[201] = kSupraventricularBeat;
  // Were this beat counted, its interval of 20 would spoil the even step of 21 between 200 and
  // 221.
  BeatRR[201] = 20;
  const RRWindowStats stats = ComputeRRWindowStats(300, 21, 20);
  EXPECT_EQ(stats.RRMeanStep, 21);
  EXPECT_EQ(stats.RRLargeStepPercent, 100);
  EXPECT_EQ(stats.RRDropPercent, 0);
  EXPECT_EQ(stats.RRRisePercent, 50);

  // 75 steps are just enough.
  for (int beat = 1; beat <= 274; ++beat) BeatClasses[beat] = kArtefactBeat;
  EXPECT_EQ(ComputeRRWindowStats(300, 21, 20).RRMeanStep, 21);
  BeatClasses[275] = kVentricularBeat;
  // One beat fewer leaves too few steps, and the mean is 0 as on empty tables.
  EXPECT_EQ(ComputeRRWindowStats(300, 21, 20).RRMeanStep, 0);
}

}  // namespace
}  // namespace ecg
