/*
 * Checks which of several estimates MeasureBaselineSlopes takes for the drift between two cycles.
 * Each case draws the levels of up to three landmarks as staircases into one lead, so that every
 * landmark suggests its own slope for an interval. The tables have to be reset and the number of
 * cycles set before SetPoint runs, as it reads that number.
 */
#include "record_analysis/cycles/baseline_slopes.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_tables.h"

namespace ecg {
namespace {

constexpr int kLead = 2;
constexpr int kInterval = 100;

/// Gives the cycles a QRS point whose level changes by these steps from one cycle to the next.
void SetPoint(int point, const std::vector<int>& steps) {
  if (steps.empty()) return;
  int level = 0;
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
    // Adding the number of the point puts the landmarks of a cycle on different samples, so that
    // each keeps its own level.
    const int position = cycle * kInterval + point;
    QrsPointTable[point][kLead][cycle] = position;
    RecordSignal[kLead][position] = level;
    // A step of 30 over 100 samples is a slope of 0.3. The last cycle has no step behind it.
    if (cycle < Cikl[1]) level += steps[cycle - 1];
  }
}

TEST(MeasureBaselineSlopes, TakesTheEstimateWithMostSupport) {
  // In the first case the onset gives 0.3 for interval 2 and finds the same in intervals 1 and 3;
  // that outweighs the R peak and the trough, which agree with each other at 0.05 and 0.06.
  const struct {
    const char* what;
    std::vector<int> onset_steps;  // of the signal over each interval, in hundredths of the slope
    std::vector<int> r_steps;
    std::vector<int> trough_steps;
    std::vector<int> other_forms;  // cycles
    std::vector<int> no_interval;  // behind these cycles
    int interval;                  // the one that is checked
    float slope;
  } cases[] = {
      {"neighbours outweigh landmarks", {30, 30, 30}, {90, 5, -90}, {-90, 6, 90}, {}, {}, 2, 0.3F},
      {"two landmarks against one", {0}, {50}, {52}, {}, {}, 1, 0.0F},
      {"no support: the flattest", {-20}, {10}, {30}, {}, {}, 1, 0.1F},
      {"equally flat: the onset", {-20}, {20}, {}, {}, {}, 1, -0.2F},
      {"other form: the onset only", {30}, {0}, {0}, {2}, {}, 1, 0.3F},
      {"a neighbour 2 cycles off counts", {30, 0, 30}, {0, 0, 50}, {}, {}, {2}, 1, 0.3F},
      {"a neighbour 3 cycles off doesn't", {30, 0, 0, 30}, {0, 0, 0, 50}, {}, {}, {2, 3}, 1, 0.0F},
      {"no interval: no slope", {30, 30}, {30, 30}, {30, 30}, {}, {2}, 2, kNoSlope},
      {"nothing behind the last cycle", {30}, {30}, {30}, {}, {}, 2, kNoSlope},
  };
  for (const auto& c : cases) {
    ResetRecordedData();
    PassCount = 1;
    LeadCount = 1;
    LeadList[1] = kLead;
    Cikl[1] = c.onset_steps.size() + 1;
    RRInterval[1].Fill(kInterval);
    for (const int cycle : c.no_interval) RRInterval[1][cycle] = 0;
    for (const int cycle : c.other_forms) CycleType[1][cycle] = kOtherFormCycle;
    SetPoint(kQrsOnset, c.onset_steps);
    SetPoint(kRPeak, c.r_steps);
    SetPoint(kTroughAfterR, c.trough_steps);

    MeasureBaselineSlopes();

    EXPECT_EQ(IsolineSlope[kLead][c.interval], c.slope) << c.what;
  }
}

}  // namespace
}  // namespace ecg
