/*
 * Checks the heart rates derived from the pass means and extremes, and the marking of leads whose
 * baseline slopes too much. MakeCycles resets the tables and sets up one pass with one lead; each
 * test then changes the entries it is about before the call.
 */
#include "record_analysis/cycles/record_heart_rates.h"

#include <gtest/gtest.h>

#include "record_analysis/record_setup.h"
#include "recording/processing_options.h"

namespace ecg {
namespace {

/// Five ordinary cycles in lead II.
void MakeCycles() {
  ResetRecordedData();
  PassCount = 1;
  LeadCount = 1;
  LeadList[1] = 2;
  WorkMode = 4;
  RecordTenSecondUnits = 1.0F;
  Cikl[1] = 5;
  for (int cycle = 1; cycle <= 5; ++cycle) RRInterval[1][cycle] = 200;
}

TEST(MeasureHeartRates, TurnsIntervalsIntoRates) {
  MakeCycles();
  // At 250 samples a second a rate is 15000 divided by the interval: 250 gives 60, 200 gives 75,
  // and the longest interval of 300 gives 50.
  InitialPassMeanRR[1] = 250;
  PassMeanRR[1] = 200;
  RRInterval[1][2] = 230;
  RRInterval[1][5] = 90;
  // A premature cycle 4 takes intervals 3 and 4, on both its sides, out of the regular mean.
  CycleType[1][4] = kPrematureCycle;

  MeasureHeartRates({.longest = 300});

  EXPECT_EQ(AbortFlag, 0);
  EXPECT_EQ(InitialHeartRate, 60);
  EXPECT_EQ(InitialMeanRR, 250);
  EXPECT_EQ(RecordHeartRate, 75);
  EXPECT_EQ(LowestHeartRate, 50);
  EXPECT_EQ(HighestHeartRate, 15) << "no interval was short enough to replace the start value";
  EXPECT_EQ(RegularMeanRR, 215) << "the mean of 200 and 230";
}

TEST(MeasureHeartRates, GivesUpWithoutIntervals) {
  MakeCycles();
  InitialPassMeanRR[1] = 250;

  MeasureHeartRates({});

  EXPECT_EQ(AbortFlag, 1);
  EXPECT_EQ(InitialHeartRate, 60);
  EXPECT_EQ(RecordHeartRate, 0);
}

TEST(MarkDriftingLeads, MarksSteepBaselines) {
  struct Case {
    const char* what;
    int work_mode, cycles, cycle;
    float slope;
    int status, next_status;
  };
  constexpr int kSteep = kLeadBaselineMoves;
  // The sign of the slope doesn't count. The limit lies between 0.29 and 0.3, but offline, with
  // more than three quiet cycles, 0.19 is already too much. Five cycles give three quiet ones
  // besides cycle 2, as the last isn't counted.
  const Case cases[] = {
      {"steep", 4, 5, 2, -0.3F, kSteep, 0},
      {"not quite", 4, 5, 2, 0.29F, 0, 0},
      {"unknown", 4, 5, 2, kNoSlope, 0, 0},
      {"the last but one cycle stands for the last one too", 4, 5, 4, 0.4F, kSteep, kSteep},
      {"offline, a lead with more than three quiet cycles can do without the others", 1, 6, 2, 0.19F, kSteep, 0},
      {"offline, with three quiet cycles", 1, 5, 2, 0.29F, 0, 0},
  };
  for (const Case& c : cases) {
    MakeCycles();
    WorkMode = c.work_mode;
    Cikl[1] = c.cycles;
    for (int cycle = 1; cycle <= c.cycles; ++cycle) IsolineSlope[2][cycle] = 0.1F;
    IsolineSlope[2][c.cycle] = c.slope;

    MarkDriftingLeads();

    EXPECT_EQ(CycleLeadStatus[2][c.cycle], c.status) << c.what;
    EXPECT_EQ(CycleLeadStatus[2][c.cycle + 1], c.next_status) << c.what;
  }
}

}  // namespace
}  // namespace ecg
