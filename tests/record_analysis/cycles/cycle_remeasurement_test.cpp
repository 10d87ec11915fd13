/*
 * Checks how RemeasureCycles clears the tables of cycles that are no beats. Both tests start from
 * twelve cycles that BuildCycles has found, falsify tables or signal, and look at what remains.
 */
#include "record_analysis/cycles/cycle_remeasurement.h"

#include <gtest/gtest.h>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/build_cycles.h"
#include "record_analysis/cycles/cycle_moves.h"
#include "record_analysis/record_setup.h"
#include "support/synthetic_ecg.h"

namespace ecg {
namespace {

/// Twelve cycles in three leads, 200 samples apart.
void MakeCycles() {
  ResetRecordedData();
  UseAsRecord({.beats = RegularBeats(10.0, 0.8), .leads = {1, 2, 3}});
  SetupRecordAnalysis();
  BuildCycles();
}

TEST(RemeasureCycles, KeepsTheBaselinesOfCyclesBehindADeletedOne) {
  MakeCycles();
  for (int cycle = 1; cycle <= 12; ++cycle) IsolineSlope[2][cycle] = 0.001F * cycle;
  // A wave that is no beat, between the fourth and the fifth cycle.
  Cikl[1] = 13;
  // Cycle 5 and those behind it move up by one, baselines included. Once the false cycle is gone,
  // each slope has to be back at its old number.
  const auto open_gap = [](auto& row) { OpenGap(row, 5, 13); };
  ForEachQrsRow(1, open_gap);
  ForEachBaselineRow(1, open_gap);
  // Cycle 9 was number 8 before the gap was opened, and the flag is expected there again.
  OnsetOffIsoline[2][9] = 1;
  CycleType[1][5] = kExcludedCycle;
  RRInterval[1][4] = 100;
  RRInterval[1][5] = 100;

  RemeasureCycles(1);

  ASSERT_EQ(Cikl[1], 12);
  for (int cycle = 1; cycle <= 12; ++cycle) {
    EXPECT_EQ(IsolineSlope[2][cycle], 0.001F * cycle);
    EXPECT_EQ(OnsetOffIsoline[2][cycle], cycle == 8);
    EXPECT_NEAR(QrsPointTable[kRPeak][2][cycle], 200 * cycle - 75, 2);
  }
}

TEST(RemeasureCycles, DropsAnOversizedComplexWhereNoBeatIsDue) {
  for (const int interval_behind : {200, 30}) {
    MakeCycles();
    // The fifth R peak lies at 200 * 5 - 75 = 925; it is enlarged with 10 samples on either side.
    // The large complex stays if the next cycle is 200 samples away, and goes if it is 30.
    for (int i = 915; i <= 935; ++i) {
      for (const int lead : {1, 2, 3}) RecordSignal[lead][i] = 10 * RecordSignal[lead][i];
    }
    RRInterval[1][5] = interval_behind;

    RemeasureCycles(1);

    EXPECT_EQ(Cikl[1], interval_behind == 200 ? 12 : 11);
  }
}

}  // namespace
}  // namespace ecg
