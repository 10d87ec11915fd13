/*
 * Tests how the shape of one cycle is measured and compared with the representative cycle or with
 * another one. The ST-T level is read from the drawn signal, whereas R, S and width come from
 * parameter tables, so a case has to set both sources. The comparison adds up points over the
 * leads and counts changed and similar leads; the match with the representative cycle rests on how
 * many leads changed.
 */
#include "record_analysis/beat_types/cycle_shape.h"

#include <gtest/gtest.h>

#include <tuple>

#include "record_analysis/beat_types/representative_match.h"
#include "support/measured_cycles.h"

namespace ecg {
namespace {

using namespace measured;

/// Two flat phases in the ST-T of cycle 2.
void DrawT(int first, int second) {
  DrawLines(RecordSignal[1], {{370, first}, {380, first}, {381, second}, {395, second}});
}

auto Counts(const ShapeDifference& difference) {
  return std::tuple(difference.score, difference.changed_leads, difference.similar_leads);
}

TEST(MeasureStTLevel, TakesTheLargerPhaseOrBoth) {
  // Phases of opposite sign are added when both are large enough: 50 and -20 give 70, but with -10
  // the 50 stands alone. A flat ST-T gives 1 rather than 0, because 0 is the answer for an
  // unusable lead.
  const int cases[][3] = {{50, -20, 70}, {50, -10, 50}, {20, -20, 40}, {10, -40, -40}, {0, -15, -15}, {0, 0, 1}};
  for (const auto& [first, second, level] : cases) {
    StartCycles(1, "000");
    DrawT(first, second);
    EXPECT_EQ(MeasureStTLevel(1, 1, 2), level) << first << " " << second;
  }
}

TEST(MeasureStTLevel, FollowsTheBaselineAndLeavesOutUnusableLeads) {
  StartCycles(1, "000");
  // The baseline climbs by 2 per sample, far more in total than the wave is high. A level near -57
  // shows that the climb is taken out before the wave of -60 is measured.
  DrawLines(RecordSignal[1], {{300, 0}, {500, 400}});
  AddWave(RecordSignal[1], 400, -60, 30);
  EXPECT_NEAR(MeasureStTLevel(1, 1, 2), -57, 1);
  CycleLeadStatus[1][2] = kLeadFarTooLarge;
  EXPECT_EQ(MeasureStTLevel(1, 1, 2), 0);
}

TEST(CompareCycleShape, GradesAmplitudesWidthAndStT) {
  struct Case {
    double r, s, width;
    int t;
    std::tuple<int, int, int> counts;
  };
  // Against R 10, S 0, width 0.03 and T +2.
  const Case cases[] = {
      {14, 0, 0.03, 20, {0, 0, 1}},  {14.5, 0, 0.03, 20, {1, 0, 1}}, {19, 0, 0.03, 20, {2, 1, 0}},
      {23, 0, 0.03, 20, {3, 1, 0}},  {5.5, 0, 0.03, 20, {1, 0, 1}},  {3, 0, 0.03, 20, {2, 1, 0}},
      {10, 5, 0.03, 20, {2, 1, 0}},  {10, 0, 0.1, 20, {3, 1, 0}},    {15, 0, 0.03, -40, {2, 0, 0}},
      {10, 0, 0.03, -95, {2, 1, 0}}, {10, 0, 0.03, 81, {1, 0, 1}},
  };
  for (const Case& c : cases) {
    StartCycles(1, "040");
    EcgResult.Parameters[1][EcgParameter::kRWidth] = 0.03;
    EcgResult.Parameters[1][EcgParameter::kPositiveT] = 2;
    SetValue(2, EcgParameter::kR, c.r);
    SetValue(2, EcgParameter::kS, c.s);
    SetValue(2, EcgParameter::kRWidth, c.width);
    DrawT(c.t, c.t);
    EXPECT_EQ(Counts(CompareCycleShape(1, 2)), c.counts) << &c - cases;
  }
}

TEST(CompareCycleShape, WithAnotherCycleLeavesOutTheWidthAndLeadsThatOneLacks) {
  StartCycles(3, "044");
  SetValue(2, EcgParameter::kRWidth, 0.03);
  SetValue(3, EcgParameter::kRWidth, 0.1);
  CycleLeadStatus[1][2] = kLeadBaselineMoves;
  CycleRejected[2][3] = kCycleRejected;
  // Lead 1 is unusable in cycle 2 and lead 2 is rejected in cycle 3, so lead 3 alone is compared.
  // Its widths of 0.03 and 0.1 would cost three points against the representative cycle but cost
  // none here.
  EXPECT_EQ(Counts(CompareCycleShape(1, 3, ShapeReference(1, 2))), std::tuple(0, 0, 1));
}

TEST(CycleMatchesRepresentative, NeedsEnoughChangedLeads) {
  struct Case {
    int lead_count;
    std::vector<int> changed;
    bool matches;
  };
  // In a single-lead record one changed lead is enough. With twelve leads, six changed limb leads
  // or four changed chest leads still match, while four chest leads together with one limb lead do
  // not.
  const Case cases[] = {
      {1, {}, true},
      {1, {1}, false},
      {12, {1, 2, 3, 4, 5, 6}, true},  // none of the chest leads
      {12, {7, 8, 9, 10}, true},
      {12, {1, 7, 8, 9, 10}, false},
  };
  for (const Case& c : cases) {
    StartCycles(c.lead_count, "040");
    for (const int lead : c.changed) CycleParameters[lead][2][EcgParameter::kR] = 25;
    EXPECT_EQ(CycleMatchesRepresentative(1, 2), c.matches) << &c - cases;
  }
}

}  // namespace
}  // namespace ecg
