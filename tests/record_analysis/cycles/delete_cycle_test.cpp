/*
 * Checks what DeleteCycle does to the tables when a cycle is taken out, and when IsSpuriousCycle
 * calls a cycle superfluous. MakeCycles fills each table with values that tell the number of the
 * cycle, so that after a deletion one can see where an entry came from. Intervals get a test of
 * their own, because the one around the gap has to be formed anew.
 */
#include "record_analysis/cycles/delete_cycle.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_tables.h"

namespace ecg {
namespace {

/// Four cycles in leads II and V2, of which V2 is the reference lead; cycle c has its R peak at 200 * c.
void MakeCycles() {
  ResetRecordedData();
  PassCount = 1;
  LeadCount = 2;
  LeadList[1] = 2;
  LeadList[2] = 8;
  PassLeadOrder[1][1] = 8;
  Cikl[1] = 4;
  // The stored intervals differ on purpose from the 200 samples between R peaks. So a result shows
  // whether it was measured from the peaks or made from old entries.
  for (int c = 0; c <= 4; ++c) RRInterval[1][c] = 200 + c;
  for (int c = 1; c <= 4; ++c) {
    for (const int lead : {2, 8}) {
      // The offset puts the R peak exactly at 200 * c and the other points next to it.
      for (int point = 1; point <= 9; ++point) QrsPointTable[point][lead][c] = 200 * c + point - kRPeak;
      CycleLeadStatus[lead][c] = c;
      for (auto* measure : {&QrsAmplitude, &RAmplitude, &SAmplitude, &QrsWidth, &RWidth, &SWidth}) {
        (*measure)[lead][c] = 10 * c;
      }
      IsolineSlope[lead][c] = c;
    }
    QrsAmplitude[5][c] = 10 * c;  // a lead that is not in the record
    CycleNoise[c] = c;
    CycleType[1][c] = c - 1;
    CommonQrsOnset[1][c] = 200 * c - 10;
    CommonQrsEnd[1][c] = 200 * c + 10;
  }
}

TEST(DeleteCycle, MovesTheLaterCyclesDown) {
  MakeCycles();

  DeleteCycle(1, 2);

  EXPECT_EQ(Cikl[1], 3);
  // Pairs of the new number and the old one: with cycle 2 gone, cycle 3 becomes 2 and cycle 4
  // becomes 3.
  for (const auto& [cycle, was] : {std::pair{1, 1}, {2, 3}, {3, 4}}) {
    for (const int lead : {2, 8}) {
      for (int point = 1; point <= 9; ++point) {
        EXPECT_EQ(QrsPointTable[point][lead][cycle], 200 * was + point - kRPeak);
      }
      EXPECT_EQ(CycleLeadStatus[lead][cycle], was);
      for (auto* measure : {&QrsAmplitude, &RAmplitude, &SAmplitude, &QrsWidth, &RWidth, &SWidth}) {
        EXPECT_EQ((*measure)[lead][cycle], 10 * was);
      }
      EXPECT_EQ(IsolineSlope[lead][cycle], cycle) << "baseline measures stay";
    }
    // Rows of leads outside the record are left alone, so this one still has its old numbering.
    EXPECT_EQ(QrsAmplitude[5][cycle], 10 * cycle);
    EXPECT_EQ(CycleNoise[cycle], was);
    EXPECT_EQ(CycleType[1][cycle], was - 1);
    EXPECT_EQ(CommonQrsOnset[1][cycle], 200 * was - 10);
    EXPECT_EQ(CommonQrsEnd[1][cycle], 200 * was + 10);
  }
  // The place that became free at the end has to be cleared, or a later cycle could inherit it.
  EXPECT_EQ(CommonQrsOnset[1][4], 0);
}

TEST(DeleteCycle, MeasuresTheIntervalAgain) {
  struct Case {
    const char* what;
    int deleted;
    int cycle_without_r_peak;  // in the reference lead, 0 = none
    std::vector<int> intervals;
  };
  // Deleting cycle 2 leaves 600 - 200 = 400 between its neighbours. Deleting cycle 1 measures
  // interval 0 up to the new first peak, at 400. If a neighbour has no R peak in the reference
  // lead, the two old entries are added instead, such as 202 + 203.
  const Case cases[] = {
      {"between the neighbours", 2, 0, {200, 400, 203, 204}},
      {"from the start of the record to the new first cycle", 1, 0, {400, 202, 203, 204}},
      {"from the last cycle to the deleted one", 4, 0, {200, 201, 202, 200}},
      {"the cycle before has no R peak: both old intervals together", 3, 2, {200, 201, 202 + 203, 204}},
      {"the cycle behind has no R peak: both old intervals together", 2, 3, {200, 201 + 202, 203, 204}},
  };
  for (const Case& c : cases) {
    MakeCycles();
    // If no peak is to be missing this writes to index 0, which is no cycle.
    QrsPointTable[kRPeak][8][c.cycle_without_r_peak] = 0;

    DeleteCycle(1, c.deleted);

    for (int i = 0; i <= 3; ++i) EXPECT_EQ(RRInterval[1][i], c.intervals[i]) << c.what << ", interval " << i;
  }

  MakeCycles();
  QrsPointTable[kRPeak][8][1] = 0;
  // With one of the two old intervals unknown their sum would be too short, so the result has to
  // be unknown as well.
  RRInterval[1][2] = 0;
  DeleteCycle(1, 2);
  EXPECT_EQ(RRInterval[1][1], 0) << "nothing is known of the distance";
}

TEST(IsSpuriousCycle, AsksForRoomBetweenTheNeighbours) {
  struct Case {
    int cycle, type, leads, before, after;
    bool spurious;
  };
  // At a mean of 200, an inner cycle is spurious below 120 + 120 = 240 samples between its
  // neighbours, the last cycle below 100 + 90 = 190. It also has to be excluded already, and the
  // record must not have six leads.
  const Case cases[] = {
      {2, kExcludedCycle, 2, 120, 119, true},   {2, kExcludedCycle, 2, 120, 120, false},
      {4, kExcludedCycle, 2, 100, 89, true},    {4, kExcludedCycle, 2, 100, 90, false},
      {2, kOtherFormCycle, 2, 100, 100, false}, {2, kExcludedCycle, 6, 100, 100, false},
  };
  for (const Case& c : cases) {
    MakeCycles();
    RecordMeanRR = 200;
    LeadCount = c.leads;
    CycleType[1][c.cycle] = c.type;
    RRInterval[1][c.cycle - 1] = c.before;
    RRInterval[1][c.cycle] = c.after;

    EXPECT_EQ(IsSpuriousCycle(1, c.cycle), c.spurious) << c.cycle << ": " << c.before << " + " << c.after;
  }
}

}  // namespace
}  // namespace ecg
