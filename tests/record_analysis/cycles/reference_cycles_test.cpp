/*
 * Checks which cycle serves as a lead's reference and how the typical QRS width of the pass
 * follows from the leads. SetCycles gives kLead cycles that differ in width alone, so the value in
 * RefQrsWidth tells which cycle was chosen. The tests spoil single entries before the call and
 * watch the choice move.
 */
#include "record_analysis/cycles/reference_cycles.h"

#include <gtest/gtest.h>

#include <vector>

#include "record_analysis/cycle_tables.h"

namespace ecg {
namespace {

constexpr int kLead = 2;

/// A pass of `leads` leads in regular rhythm; kLead has ordinary cycles with these QRS widths, the others have none.
void SetCycles(int leads, const std::vector<int>& widths) {
  ResetRecordedData();
  LeadCount = leads;
  for (int i = 1; i <= leads; ++i) LeadList[i] = kLead + i - 1;
  PassMeanRR[1] = 200;
  RRInterval[1].Fill(200);
  Cikl[1] = widths.size();
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
    QrsPointTable[kRPeak][kLead][cycle] = 200 * cycle;
    QrsAmplitude[kLead][cycle] = 100;
    QrsWidth[kLead][cycle] = widths[cycle - 1];
  }
}

// Cycles 2, 4 and 6 are the narrower ones; cycle 4 is the typical one of them.
const std::vector<int> kWidths{30, 20, 31, 21, 32, 22};

// Cycle 4 with 21 lies in the middle of 20, 21 and 22. Once it drops out, 20 and 22 are equally
// typical and the wider wins; without all three the choice falls on 31, the middle of 30, 31 and
// 32.
TEST(ChooseReferenceCycles, TakesTheMostTypicalOfTheNarrowerCycles) {
  const struct {
    const char* what;
    void (*change)();
    int width;
  } cases[] = {
      {"unchanged", [] {}, 21},
      {"the onset is off the isoline; of two the wider", [] { OnsetOffIsoline[kLead][4] = 1; }, 22},
      {"a higher R counts against it", [] { RAmplitude[kLead][4] = 4; }, 22},
      {"too flat; 5 candidates", [] { QrsAmplitude[kLead][4] = 15; }, 22},
      {"all narrower ones fail",
       [] { OnsetOffIsoline[kLead][2] = OnsetOffIsoline[kLead][4] = OnsetOffIsoline[kLead][6] = 1; }, 31},
      {"all fail", [] { OnsetOffIsoline[kLead].Fill(1); }, 0},
  };
  for (const auto& c : cases) {
    SetCycles(2, kWidths);
    c.change();
    ChooseReferenceCycles(1);
    EXPECT_EQ(RefQrsWidth[kLead], c.width) << c.what;
    EXPECT_EQ(RefRAmplitude[kLead] == kNoReference, c.width == 0) << c.what;
  }
}

TEST(ChooseReferenceCycles, AsksForARegularRhythm) {
  // An interval of 0 isn't judged. Before the cycle 160, or 0.8 of the mean, is the least allowed.
  // A slightly short interval counts against it only with a long one behind: 188 and 213 fail,
  // while 189 and 213 or 187 and 212 pass.
  const struct {
    int before;  // intervals around cycle 4, the mean is 200
    int after;
    bool usable;
  } cases[] = {
      {200, 200, true},  {100, 100, false}, {0, 100, true},    {100, 0, true},   {160, 200, true},
      {159, 200, false}, {187, 213, false}, {188, 213, false}, {189, 213, true}, {187, 212, true},
  };
  for (const auto& c : cases) {
    SetCycles(2, kWidths);
    RRInterval[1][3] = c.before;
    RRInterval[1][4] = c.after;
    ChooseReferenceCycles(1);
    EXPECT_EQ(RefQrsWidth[kLead], c.usable ? 21 : 22) << c.before << ", " << c.after;
  }
}

TEST(ChooseReferenceCycles, WithTwoCyclesKeepsOldWidths) {
  SetCycles(2, {20, 20, 20});
  // Leaves two ordinary cycles, too few for a new choice: the amplitudes are marked as missing,
  // the width stays.
  CycleType[1][2] = kExcludedCycle;
  RefQrsWidth[kLead] = 25;
  ChooseReferenceCycles(1);
  EXPECT_EQ(RefQrsWidth[kLead], 25);
  EXPECT_EQ(RefRAmplitude[kLead], kNoReference);
  EXPECT_EQ(RefSAmplitude[kLead], kNoReference);
}

TEST(ChooseReferenceCycles, ASingleLeadDropsTheNarrowestAndForgetsOtherForms) {
  SetCycles(1, {30, 28, 22, 21, 5, 50});
  CycleType[1][6] = kOtherFormCycle;
  ChooseReferenceCycles(1);
  EXPECT_EQ(RefQrsWidth[kLead], 22);
  EXPECT_EQ(CycleType[1][6], kOrdinaryCycle);
}

// The typical width is the upper median: 26 is third of six from the top, 30 the larger of two.
// Leads with 0 take part, so a single 20 among three gives 0.
TEST(ChooseReferenceCycles, FindsTheTypicalWidthOfTheWiderLeads) {
  const struct {
    std::vector<int> widths;
    int typical;
  } cases[] = {
      {{20, 22, 24, 26, 28, 40}, 26}, {{30, 20}, 30}, {{25, 18, 30}, 25}, {{0, 20, 0}, 0}, {{100, 120, 110}, 110},
  };
  for (const auto& c : cases) {
    SetCycles(c.widths.size(), {});
    for (int i = 1; i <= LeadCount; ++i) RefQrsWidth[LeadList[i]] = c.widths[i - 1];
    ChooseReferenceCycles(1);
    EXPECT_EQ(TypicalQrsWidth, c.typical);
    EXPECT_EQ(TypicalQrsDuration(), static_cast<float>(c.typical * 0.004));
  }
}

}  // namespace
}  // namespace ecg
