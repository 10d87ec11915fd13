/*
 * Checks how the QRS edges of single leads become one onset and one end per cycle, and how the
 * onset is then refined against the isoline. MakeLeads writes the edges of one cycle into
 * QrsPointTable for both groups of tests. The functions leave their answer in CommonQrsOnset and
 * CommonQrsEnd, where 0 means that no edge was credible.
 */
#include "record_analysis/qrs/common_qrs_bounds.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

constexpr int kCycle = 2;

struct Case {
  const char* what;
  std::vector<int> onsets;  // by lead; the R peak is at 215
  std::vector<int> ends;
  int onset;
  int end;
  // Leads count from 1, so 0 stands for none.
  int ignored_lead = 0;
};

void MakeLeads(const Case& c) {
  ResetRecordedData();
  const int leads = c.onsets.size();
  LeadCount = leads;
  LeadLimit6 = (leads + 1) / 2;
  RecordLength = 2'500;
  // The complex before ends well ahead of the onsets used in most cases.
  CommonQrsEnd[1][kCycle - 1] = 100;
  for (int lead = 1; lead <= leads; ++lead) {
    PassLeadOrder[1][lead] = lead;
    LeadProcessingOrder[1][lead] = lead;
    QrsPointTable[kQrsOnset][lead][kCycle] = c.onsets[lead - 1];
    QrsPointTable[kRPeak][lead][kCycle] = 215;
    QrsPointTable[kQrsEnd][lead][kCycle] = c.ends[lead - 1];
  }
  if (c.ignored_lead > 0) CycleLeadStatus[c.ignored_lead][kCycle] = kLeadFarTooLarge;
}

TEST(SetCommonQrsBounds, TakesTheOutermostEdgeThatIsNotAlone) {
  // An outermost edge needs company within 5 samples: 200 is backed by 205 but not by 206, and
  // then 206 is taken, next to 207. With three leads the outermost edge is taken as it is. Two
  // leads that agree on 185 still lose to 205, because they lie 20 samples farther out.
  const Case cases[] = {
      {"a second lead lies within 5 samples", {207, 200, 205, 210}, {240, 220, 235, 219}, 200, 240},
      {"the outermost edges stand alone", {207, 200, 206, 210}, {230, 240, 234, 219}, 206, 234},
      {"three leads are too few for doubts", {207, 200, 210}, {230, 240, 220}, 200, 240},
      {"what lies 20 samples farther out is no edge of this complex",
       {205, 185, 185, 206, 207},
       {230, 250, 250, 229, 228},
       205,
       230},
      {"a lead with a foreign complex doesn't count", {207, 200, 210}, {230, 240, 220}, 207, 230, 2},
      {"of four leads the third may still tell the onset, but not the end",
       {180, 180, 204, 205},
       {265, 265, 240, 240},
       204,
       0},
      {"no credible edge", {185}, {265}, 0, 0},
  };
  for (const Case& c : cases) {
    MakeLeads(c);

    SetCommonQrsBounds(1, kCycle);

    EXPECT_EQ(CommonQrsOnset[1][kCycle], c.onset) << c.what;
    EXPECT_EQ(CommonQrsEnd[1][kCycle], c.end) << c.what;
  }
}

TEST(RefineCommonQrsOnset, LeavesOutOnsetsOffTheIsoline) {
  MakeLeads({"", {205, 200, 203}, {0, 0, 0}, 0, 0});
  for (int lead = 1; lead <= 3; ++lead) {
    IsolinePoint[lead][kCycle] = 190;
    IsolineLength[lead][kCycle] = 10;
    IsolineSlope[lead][kCycle] = 0.5F;
  }
  // The isoline starts at 190 and rises by 0.5 a sample, so it has reached 5 at sample 200 and 6.5
  // at 203. Lead 2 is therefore 15 above it and is left out, while lead 3 is 14.5 above and still
  // counts.
  RecordSignal[2][200] = 5 + 15;
  RecordSignal[3][203] = 6 + 15;

  RefineCommonQrsOnset(1, kCycle);
  EXPECT_EQ(CommonQrsOnset[1][kCycle], 203);  // 14.5 above the isoline

  IsolineLength[2][kCycle] = 0;
  RefineCommonQrsOnset(1, kCycle);
  EXPECT_EQ(CommonQrsOnset[1][kCycle], 200);  // without an isoline nothing speaks against it
}

TEST(RefineCommonQrsOnset, IgnoresLeadsWithoutOnsetAtTheStartOfTheRecord) {
  MakeLeads({"", {10, 0, 12}, {0, 0, 0}, 0, 0});
  // Replaces the 100 set by MakeLeads, which would lie behind these onsets. Lead 2 has no onset,
  // and its 0 must not win as the earliest.
  CommonQrsEnd[1][kCycle - 1] = 0;
  RefineCommonQrsOnset(1, kCycle);
  EXPECT_EQ(CommonQrsOnset[1][kCycle], 10);
}

}  // namespace
}  // namespace ecg
