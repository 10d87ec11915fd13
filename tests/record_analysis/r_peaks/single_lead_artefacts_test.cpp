/*
 * Checks how disturbed cycles are judged, by writing a small artificial record into the global
 * tables and running the function under test on it. MakeCycles begins with a full reset, so a test
 * has to make its own settings after it. The cases lie on both sides of a limit and so pin it
 * exactly.
 */
#include "record_analysis/r_peaks/single_lead_artefacts.h"

#include <gtest/gtest.h>

#include "record_analysis/cycle_tables.h"

namespace ecg {
namespace {

/// Three cycles of amplitude 100 in a flat lead II. Around the second one, of another form, the signal swings by
/// `swing`, and from there on it lies higher by `step`.
void MakeCycles(int swing, int step) {
  ResetRecordedData();
  LeadCount = 1;
  LeadList[1] = 2;
  RecordLength = 2'500;
  Cikl[1] = 3;
  RefQrsAmplitude[2] = 100;
  for (int cycle = 1; cycle <= 3; ++cycle) {
    QrsPointTable[kQrsOnset][2][cycle] = 200 * cycle;
    QrsPointTable[kRPeak][2][cycle] = 200 * cycle + 10;
  }
  for (int i = 400; i <= 2'500; ++i) RecordSignal[2][i] = step;
  RecordSignal[2][450] = swing;
  // Only the second cycle, with its onset at 400 and the swing at 450, gets an unusual type and a
  // rhythm code that can be dropped.
  CycleType[1][2] = kOtherFormCycle;
  RRPatternCode[1][2] = kEarlyPattern;
}

TEST(SettleLeadStatus, ExcludesArtefactsOfASingleLead) {
  struct Case {
    int swing, step, type;
  };
  // Against an amplitude of 100, exclusion takes both a swing of 301 and a step of 160; 300 or 159
  // is too little.
  for (const Case& c :
       {Case{301, 160, kExcludedCycle}, Case{300, 160, kOtherFormCycle}, Case{301, 159, kOtherFormCycle}}) {
    MakeCycles(c.swing, c.step);
    SettleLeadStatus(1);
    EXPECT_EQ(CycleType[1][2], c.type) << c.swing << ", " << c.step;
    EXPECT_EQ(CycleLeadStatus[2][2], c.type == kExcludedCycle ? kLeadBaselineMoves : 0);
  }
}

TEST(SettleLeadStatus, ClearsObjectionsToUnusualCyclesOfSeveralLeads) {
  MakeCycles(0, 0);
  LeadCount = 2;
  LeadList[2] = 3;
  // The same objection stands on an ordinary cycle and on one of another form, and only the latter
  // may lose it.
  CycleLeadStatus[3][1] = kLeadFormDeviates;
  CycleLeadStatus[3][2] = kLeadFormDeviates;
  SettleLeadStatus(1);
  EXPECT_EQ(CycleLeadStatus[3][1], kLeadFormDeviates);
  EXPECT_EQ(CycleLeadStatus[3][2], 0);
}

TEST(DropRhythmOfArtefacts, NeedsALargeSwing) {
  MakeCycles(300, 0);
  DropRhythmOfArtefacts(1);
  EXPECT_EQ(RRPatternCode[1][2], kEarlyPattern);

  MakeCycles(301, 0);
  DropRhythmOfArtefacts(1);
  EXPECT_EQ(RRPatternCode[1][2], 0);
  EXPECT_EQ(CycleLeadStatus[2][2], kLeadBaselineMoves);
}

}  // namespace
}  // namespace ecg
