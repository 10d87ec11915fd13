/*
 * Checks the ranking of leads by mean amplitude and the repair of an R peak that was set on the
 * wrong wave. The ranking test fills the shared tables by hand; the repair test lets the set-up
 * and BuildCycles fill them from synthetic beats and then spoils one entry.
 */
#include "record_analysis/cycles/lead_ranking.h"

#include <gtest/gtest.h>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/build_cycles.h"
#include "record_analysis/record_setup.h"
#include "support/synthetic_ecg.h"

namespace ecg {
namespace {

TEST(RankLeads, PutsTheLargestMeanAmplitudeFirst) {
  ResetRecordedData();
  LeadCount = 4;
  Cikl[1] = 3;
  for (int lead = 1; lead <= 4; ++lead) {
    LeadList[lead] = lead;
    for (int cycle = 1; cycle <= 3; ++cycle) QrsPointTable[kRPeak][lead][cycle] = 200 * cycle;
  }
  // Means: lead 1 has R 50, lead 2 has S 80, lead 3 has R 80, and lead 4 has no ordinary cycle.
  for (const auto& [cycle, r] : {std::pair{1, 40}, {2, 60}, {3, 900}}) RAmplitude[1][cycle] = r;
  // Takes the 900 out of the mean, which leaves (40 + 60) / 2 = 50 instead of 333.
  CycleType[1][3] = kOtherFormCycle;
  SAmplitude[2].Fill(80);
  RAmplitude[3].Fill(80);
  RAmplitude[4].Fill(500);
  // Without R peaks the lead ranks last in spite of its R of 500.
  QrsPointTable[kRPeak][4].Fill(0);

  RankLeads(1);

  EXPECT_EQ(RefRAmplitude[1], 50);
  EXPECT_EQ(RefSAmplitude[2], 80);
  EXPECT_EQ(RefRAmplitude[4], 0);
  for (const auto& [rank, lead] : {std::pair{1, 3}, {2, 2}, {3, 1}, {4, 4}, {5, 0}}) {
    EXPECT_EQ(LeadProcessingOrder[1][rank], lead) << "rank " << rank;
  }
}

TEST(RemeasureStrayRPeaks, FindsTheComplexAgain) {
  ResetRecordedData();
  UseAsRecord({.beats = RegularBeats(10.0, 0.8), .leads = {1, 2, 3}});
  SetupRecordAnalysis();
  BuildCycles();
  const int stray_lead = LeadProcessingOrder[1][3];
  const int t_wave = 525 + 70;
  QrsPointTable[kRPeak][stray_lead][3] = t_wave;

  RemeasureStrayRPeaks(1);

  EXPECT_NEAR(QrsPointTable[kRPeak][stray_lead][3], 525, 2);
}

}  // namespace
}  // namespace ecg
