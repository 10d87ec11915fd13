/*
 * Checks how SelectPeakCandidates picks possible beats in one lead and writes their points into
 * the slots of QrsPointTable. Most tests draw a signal into LeadWorkSignal and let SearchWholeLead
 * run the search and collect the R peaks. They cover the size a wave needs, the points of its
 * complex, its separation from neighbouring waves and the status of a lead whose baseline moves.
 * The last test calls the search directly in its mode for one cycle.
 */
#include "record_analysis/r_peaks/peak_candidates.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "support/pulses.h"

namespace ecg {
namespace {

std::vector<int> SearchWholeLead(int level = 0) {
  // The limit depends on RecordLength, so the record must be set up and drawn before this helper
  // is called.
  AnalysisLimit = RecordLength - 4;
  const int count = SelectPeakCandidates(
      {.mode = PeakSearchMode::kWholeLead, .SearchLead = 1, .earlier_peaks = true, .LeadAmplitudeLevel = level});
  std::vector<int> peaks;
  // The returned count is also the last slot filled, since slots begin at 1.
  for (int slot = 1; slot <= count; ++slot) peaks.push_back(QrsPointTable[kRPeak][1][slot]);
  return peaks;
}

TEST(SelectPeakCandidates, ComparesSwingWithTheLeadsBeats) {
  // With two leads the swing needed grows with the level: 14 passes up to a level of 19 and 17 up
  // to 27, while 50 passes even at 500. A single lead is judged more mildly at high levels, where
  // 49 is enough for 91.
  const struct {
    int lead_count;
    int swing;
    int level;
    bool accepted;
  } cases[] = {
      {2, 14, 20, false}, {2, 14, 19, true},  {2, 17, 28, false}, {2, 17, 27, true}, {2, 25, 41, false},
      {2, 49, 91, false}, {2, 50, 500, true}, {1, 24, 49, false}, {1, 25, 49, true}, {1, 49, 91, true},
  };
  for (const auto& c : cases) {
    StartFlatRecord(c.lead_count);
    AddWave(LeadWorkSignal, 1000, c.swing, 4);
    EXPECT_EQ(SearchWholeLead(c.level).size(), c.accepted ? 1U : 0U)
        << c.lead_count << " " << c.swing << " " << c.level;
  }
}

TEST(SelectPeakCandidates, FindsThePointsOfAComplex) {
  // Two rows differ just in the height of the wave before R. At 50 it belongs to the complex,
  // which then begins at its foot, 976. At 40 it does not, and the onset is its top at 984. In
  // "only a trough" the R peak falls on the onset, as nothing rises above it.
  const struct {
    const char* what;
    std::vector<Corner> corners;
    std::vector<int> points;  // onset, R peak, trough behind it, end
  } cases[] = {
      {"R and S", {{994, 0}, {1000, 100}, {1010, -40}, {1016, 0}}, {994, 1000, 1010, 1016}},
      {"only a trough", {{990, 0}, {1000, -100}, {1010, 0}}, {990, 990, 1000, 1010}},
      {"notches",
       {{988, 0}, {993, 50}, {995, 48}, {1000, 100}, {1006, 50}, {1008, 52}, {1012, 0}},
       {988, 1000, 1012, 1012}},
      {"an earlier peak", {{976, 0}, {984, 50}, {992, 0}, {1000, 100}, {1006, 0}}, {976, 1000, 1006, 1006}},
      {"a wave before", {{976, 0}, {984, 40}, {992, 0}, {1000, 100}, {1006, 0}}, {984, 1000, 1006, 1006}},
      {"a later peak",
       {{994, 0}, {1000, 100}, {1009, -30}, {1020, 60}, {1028, -20}, {1033, 0}},
       {994, 1000, 1009, 1033}},
      {"a larger one", {{994, 0}, {1000, 60}, {1006, 0}, {1014, 120}, {1022, 0}}, {994, 1014, 1022, 1022}},
      {"a narrow one", {{991, 0}, {1000, 100}, {1005, 30}, {1014, 120}, {1020, 0}}, {991, 1014, 1020, 1020}},
      {"a step in the fall", {{990, 0}, {1000, 100}, {1006, 40}, {1016, 40}, {1022, 0}}, {990, 1000, 1022, 1022}},
      {"on a slope", {{960, 0}, {994, -85}, {1000, -60}, {1006, -115}, {1040, -200}}, {994, 1000, 1040, 1040}},
  };
  for (const auto& c : cases) {
    StartFlatRecord(2);
    DrawLines(LeadWorkSignal, c.corners);
    // Keeps the level of the last corner up to the end of the record. The slope case ends at -200,
    // and a jump back to 0 behind it would be an edge of its own.
    for (int i = c.corners.back().sample; i <= RecordLength; ++i) LeadWorkSignal[i] = c.corners.back().value;
    EXPECT_EQ(SearchWholeLead().size(), 1U) << c.what;
    std::vector<int> points;
    for (const int point : {kQrsOnset, kRPeak, kTroughAfterR, kQrsEnd}) points.push_back(QrsPointTable[point][1][1]);
    EXPECT_EQ(points, c.points) << c.what;
  }
}

TEST(SelectPeakCandidates, GetsPastASpikeRightBeforeTheComplex) {
  StartFlatRecord(2);
  int sample = 1000;
  // The spike drops to -70 at sample 1001, deeper than the complex itself with -66 at 1013. The
  // trough must still be the later one, and the two together must give one candidate.
  for (const int value : {184, -70, 0, 1, 1, 0, 0, 0, -1, 0, -4, -34, -61, -66, -45, -21, -6}) {
    LeadWorkSignal[sample++] = value;
  }
  ASSERT_EQ(SearchWholeLead().size(), 1U);
  EXPECT_EQ(QrsPointTable[kTroughAfterR][1][1], 1013);
}

TEST(SelectPeakCandidates, TellsTheNextBeatFromWavesOfThisOne) {
  // The first wave is 100 high at 1000. At a distance of 40 one beat remains, and the second wave
  // takes it over at 120 but not at 110. Farther away the steepness counts: at 100 samples a rise
  // of 60 within 30 is a T wave, but within 25 it is a beat. At 70 samples even 80 within 20 is
  // still a T wave.
  const struct {
    int distance;
    int height;
    int half_width;
    std::vector<int> peaks;
  } cases[] = {
      {40, 110, 6, {1000}},        // a second wave of the same QRS complex
      {40, 120, 6, {1040}},        // the QRS complex itself
      {70, 80, 20, {1000}},        // the T wave
      {70, 80, 6, {1000, 1070}},   // an early beat
      {100, 60, 30, {1000}},       // a late T wave
      {100, 60, 25, {1000, 1100}}  // steep enough for a wide beat
  };
  for (const auto& c : cases) {
    StartFlatRecord(2);
    AddWave(LeadWorkSignal, 1000, 100, 6);
    AddWave(LeadWorkSignal, 1000 + c.distance, c.height, c.half_width);
    EXPECT_EQ(SearchWholeLead(), c.peaks) << c.distance << " " << c.height << " " << c.half_width;
  }
}

TEST(SelectPeakCandidates, MarksComplexesOnAMovingBaseline) {
  const struct {
    int step;        // of the baseline within the complex
    int later_fall;  // right behind it
    int status;
  } cases[] = {{0, 0, 0}, {60, 0, kLeadBaselineMoves}, {60, 300, kLeadFarTooLarge}};
  for (const auto& c : cases) {
    StartFlatRecord(2);
    // An ordinary beat on a steady baseline takes slot 1, so the complex at 1000 is expected in
    // slot 2.
    AddQrs(LeadWorkSignal, 500, 100);
    AddWave(LeadWorkSignal, 1000, 20, 6);
    for (int i = 1001; i <= RecordLength; ++i) {
      // The step is complete at 1006, within the complex, and the later fall runs from 1040 to
      // 1052. Multiplying before dividing keeps the ramp in whole numbers: at 1003 a step of 60
      // gives 60 * 3 / 6 = 30.
      LeadWorkSignal[i] -= c.step * std::min(i - 1000, 6) / 6 + c.later_fall * std::clamp(i - 1040, 0, 12) / 12;
    }
    ASSERT_GE(SearchWholeLead().size(), 2U);
    EXPECT_EQ(QrsPointTable[kRPeak][1][2], 1000);
    EXPECT_EQ(CycleLeadStatus[1][2], c.status);
  }
}

// The spike in sample 5 lies so early that the signal before it can't be compared.
TEST(SelectPeakCandidates, SearchesTheFirstSamplesForAMissedCycle) {
  StartFlatRecord(2);
  const int start_of_record[] = {0, 0, 0, 0, 40, -10, 20, 30, 25, 20, 15, 12, 10, 5};
  // Signals count from 1, so the 40 at index 4 becomes sample 5.
  for (int i = 0; i < 14; ++i) LeadWorkSignal[i + 1] = start_of_record[i];
  AnalysisLimit = 60;
  const int last_slot = SelectPeakCandidates({.mode = PeakSearchMode::kOneCycle,
                                              .SearchLead = 1,
                                              .earlier_peaks = true,
                                              .SlotIndex = 1,
                                              .window_start = 7,
                                              .cycle_peak = 20});
  EXPECT_EQ(last_slot, 1);
  EXPECT_EQ(QrsPointTable[kRPeak][1][1], 5);
}

}  // namespace
}  // namespace ecg
