/*
 * Compares pairs of schematic beats through CompareDescriptorSets and checks what it records for a
 * lead: the size that the waves share, the size that sets them apart, the shift between their
 * components and the grades. The fixture stores the reference as form 0 and the candidate as
 * complex 0, and Compare fills match_ from them. Put restarts the monitoring, so a test alters
 * codes, levels or histograms after Put and before Compare.
 */
#include "monitoring/forms/comparison/comparator.h"

#include <gtest/gtest.h>

#include "../described_beats.h"

namespace ecg::qrs_forms {
namespace {

using namespace described_beats;

class DescriptorComparator : public testing::Test {
 protected:
  void Put(const Shape& reference, const Shape& candidate, int lead_count = 3) {
    StartMonitoring(lead_count);
    PutForm(0, reference);
    PutComplex(0, candidate);
  }
  bool Compare(const ComparatorOptions& options = {.with_grades = true}) {
    return CompareDescriptorSets(AgainstForm(FormTable[0], NewComplex(), NewComplex().LeadCodes), options, match_);
  }

  FormMatchRecord match_{};
};

// Similarity adds the smaller size of each pair of waves, T included: 10 + 120 + 30 + 30 = 190 for
// kNormal against itself. Difference adds the rest: R 120 against 100 gives 20 and T 30 against
// -20 gives 50, together 70. A width of 40 against 20 costs 80, but 40 in a low complex.
TEST_F(DescriptorComparator, ScoresWhatTheWavesHaveInCommon) {
  const struct {
    const char* what;
    Shape reference, candidate;
    int like, unlike, shift;
    bool alike;
  } cases[] = {
      {"the same", kNormal, kNormal, 190, 0, 0, true},
      {"lower, T inverted", kNormal, {{10, 100, 30}, 20, -20}, 140, 70, 0, true},
      {"twice as wide", kNormal, {{10, 120, 30}, 40, 30}, 190, 80, 0, true},
      {"low complexes pay half for it", {{0, 30}, 20}, {{0, 30}, 40}, 30, 40, 0, false},
      {"a tiny r in front", {{40, 100}}, {{0, 4, 40, 100}, 25}, 140, 0, 2, true},
      {"the other way round", {{0, 4, 40, 100}, 25}, {{40, 100}}, 140, 4, -2, true},
      {"split: only the main peaks", {{0, 20, 30, 100}}, {{0, 100, 30, 20}}, 130, 0, 0, true},
      {"opposite", {{0, 200, 10}}, {{0, 10, 200}}, 20, 380, 0, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Put(c.reference, c.candidate);
    EXPECT_EQ(Compare(), c.alike);
    EXPECT_EQ(match_.LeadSimilarity[2], c.like);
    EXPECT_EQ(match_.LeadDifference[2], c.unlike);
    EXPECT_EQ(match_.ComponentShift[2], c.shift);
    EXPECT_EQ(match_.Margin(), 3 * (c.like - c.unlike));
  }
}

// The width of 40 against 20 gives 80, and the C value of R, 8 against 4, gives 20. Leniency
// halves the first part and leaves the second.
TEST_F(DescriptorComparator, WidthsCanBeExcused) {
  Put({{0, 100}, 20}, {{0, 100}, 40});
  NewComplex().SetC[1][kRElement] = 8;
  Compare({});
  EXPECT_EQ(match_.LeadDifference[1], 80 + 20);
  Compare({.width_lenient = true});
  EXPECT_EQ(match_.LeadDifference[1], 40 + 20);
  Compare({.with_durations = false});
  EXPECT_EQ(match_.LeadDifference[1], 0);
}

TEST_F(DescriptorComparator, GradesFollowTheBestShift) {
  // Shift 2 is tried last, but 0 is better.
  Put({{60, 100, 0}, 20, 30}, {{60, 230, 0}, 20, -60});
  Compare();
  EXPECT_EQ(match_.ComponentShift[1], 0);
  EXPECT_EQ(match_.AmplitudeGrades[1][kQElement], 0);
  EXPECT_EQ(match_.AmplitudeGrades[1][kRElement], 3);
  EXPECT_EQ(match_.AmplitudeGrades[1][kFirstTElement], -2);

  Compare({});
  EXPECT_EQ(match_.AmplitudeGrades[1][kRElement], 0);
}

// Nineteen values are too few to matter; the twentieth brings the statistics in with a mean of
// 150. Similarity is then weighted as (100 + 3 * 150) / 4, and the difference falls from 100 to
// 100 / 4 = 25.
TEST_F(DescriptorComparator, WhatIsUsualForAFormCountsLess) {
  Put({{0, 100}}, {{0, 200}});
  for (int i = 0; i < 19; ++i) AddToFormHistograms(0, 1, kRElement, i < 10 ? 100 : 200, 5, 4);
  Compare({.with_grades = true, .statistics_weight = 3});
  EXPECT_EQ(match_.LeadDifference[1], 100);
  EXPECT_EQ(match_.AmplitudeGrades[1][kRElement], 2);

  AddToFormHistograms(0, 1, kRElement, 200, 5, 4);
  Compare({.with_grades = true, .statistics_weight = 3});
  EXPECT_NEAR(match_.LeadSimilarity[1], (100 + 3 * 150) / 4, 3);
  EXPECT_EQ(match_.LeadDifference[1], 25);
  EXPECT_EQ(match_.AmplitudeGrades[1][kRElement], 1);
}

// R 10 and R' 12 have no S between them, so the larger becomes R and S' becomes S. The comparison
// writes this into FormTable itself.
TEST_F(DescriptorComparator, JoinsUnseparatedWavesOfTheReferenceForGood) {
  Put({{0, 10, 0, 12, 7}}, {{0, 12, 7}});
  Compare();
  EXPECT_EQ(FormTable[0].SetA[1][kRElement], 12);
  EXPECT_EQ(FormTable[0].SetA[1][kSElement], 7);
  EXPECT_EQ(FormTable[0].SetA[1][kSecondRElement] + FormTable[0].SetA[1][kSecondSElement], 0);
}

TEST_F(DescriptorComparator, LeavesOutWhatCannotBeTrusted) {
  Put(kNormal, kNormal, 12);
  NewComplex().LeadCodes[1] = kUnsteadyLead;
  FormTable[0].FormLeadCodes[2] = kUnusableFormLead;
  // A top that is 16 units off excludes V2, while V5 with 15 stays. Without leads 1, 2 and V2, 12
  // - 3 = 9 leads remain.
  NewComplex().SetA[kLeadV2][kTopElement] -= 16;
  NewComplex().SetA[kLeadV5][kTopElement] -= 15;
  LatestComplex().RR = 90;
  EXPECT_TRUE(Compare({.code_limit = kUnsteadyLead}));
  EXPECT_EQ(match_.AlikeLeads, 9);
  EXPECT_EQ(match_.LeadSimilarity[kLeadV2], 0);
  EXPECT_EQ(match_.LeadSimilarity[kLeadV5], 160) << "without the T wave";

  Put(kNormal, kNormal);
  NewComplex().LeadCodes[1] = kMissingLead;
  NewComplex().LeadCodes[2] = kMissingLead;
  EXPECT_FALSE(Compare()) << "one lead of three is too few";
}

}  // namespace
}  // namespace ecg::qrs_forms
