/*
 * Checks what makes a single condition of the rule engine hold: a code, a measured parameter, a
 * pair of parameters or leads, or a change since the previous ECG. A test writes values into the
 * current or previous ECG, adds a condition through the fixture's rules_ and asks whether it
 * holds. The tables cover boundary values and numbers out of range besides the ordinary cases.
 */
#include "conclusions/evaluation/condition_tests.h"

#include "conclusions/rule_engine_fixture.h"

namespace ecg::test_rules {
namespace {

using ConditionTests = RuleEngineTest;
using P = EcgParameter;

TEST_F(ConditionTests, CodesAreAmongTheValuesOrNot) {
  constexpr int kT = EcgLeadCode::kT;
  const struct {
    const char* what;
    CodeDraft condition;
    bool holds;
  } cases[] = {
      {"another value", {.code = kT, .values = {2, 3}, .leads = InLead(kLeadV1)}, false},
      {"the record reads lead I", {.code = kT, .values = {2, 3}}, true},
      {"none of the values", {.code = kT, .values = {2, 3}, .sense = kNoneOfValues}, false},
      {"0 ends the values", {.code = kT, .values = {0, 3}}, false},
      {"none of no values", {.code = kT, .values = {0, 3}, .sense = kNoneOfValues}, true},
      {"an absent T is flat", {.code = kT, .values = {7}, .leads = InLead(kLeadV1)}, true},
      {"a flat T is not absent", {.code = kT, .values = {1}, .leads = InLead(kLeadV2)}, false},
      {"either diagnosis", {.code = OfRecord(EcgRecordCode::kDiagnosis2), .values = {9}}, true},
      {"a code of the record", {.code = OfRecord(EcgRecordCode::kConductionRatio), .values = {2}}, true},
      {"in the previous ECG", {.code = kT, .values = {3}, .pass = kPreviousEcgPass}, false},
      {"no such code", {.code = 50, .values = {3}, .sense = kNoneOfValues}, false},
  };
  EcgResult.LeadCodes[kLeadI][kT] = 3;
  // The 1 in V1 also satisfies a condition that asks for 7, but the 7 in V2 doesn't satisfy one
  // that asks for 1.
  EcgResult.LeadCodes[kLeadV1][kT] = 1;
  EcgResult.LeadCodes[kLeadV2][kT] = 7;
  // Only the first diagnosis is set, yet the case that asks for kDiagnosis2 holds.
  EcgResult.RecordCodes[EcgRecordCode::kDiagnosis1] = 9;
  EcgResult.RecordCodes[EcgRecordCode::kConductionRatio] = 2;
  for (const auto& c : cases) EXPECT_EQ(States(rules_.AddCode(c.condition)), c.holds) << c.what;
}

// With limit 1 and tolerance 0.5 the threshold is 1.5, and the three values tried are exact as
// floats, so "at the limit" is a true equality. Relation 0x10000 + kAtMost must hold for no value;
// cut to 16 bits it would turn into kAtMost.
TEST_F(ConditionTests, ParametersAreComparedWithTheSumOfTheLimits) {
  const struct {
    int relation;
    std::string holds;  // below, at and above the limit
  } cases[] = {{kBelow, "100"},     {kAtMost, "110"}, {kAbove, "001"},           {kAtLeast, "011"},
               {kDiffersBy, "011"}, {0, "000"},       {0x10000 + kAtMost, "000"}};
  for (const auto& c : cases) {
    const auto condition =
        rules_.AddParameter({.parameter = P::kQrs, .relation = c.relation, .limit = 1, .tolerance = 0.5});
    std::string holds;
    for (const float value : {1.25F, 1.5F, 1.75F}) {
      SetIn({kRecordRow}, P::kQrs, value);
      holds += States(condition) ? '1' : '0';
    }
    EXPECT_EQ(holds, c.holds) << c.relation;
  }
  EXPECT_FALSE(States(rules_.AddParameter({.parameter = 47, .relation = kBelow, .limit = 1})));
}

// The tolerance shifts the threshold. A difference below 1 with tolerance 1 means 5 < 8 - 2, which
// holds; with tolerance 2 it is 5 < 8 - 3, which holds only for kAtMost. Against the fraction 2
// the test is 5 > 8 / 2, and a tolerance of 1 makes it 5 > 5. The sum 13 reaches 12 + 1 but isn't
// above it.
TEST_F(ConditionTests, PairsOfParametersLeadsAndEcgsShareTheOperations) {
  using Op = ValueOperation;
  const struct {
    int operation, relation;
    float limit, tolerance;
    bool holds;
  } cases[] = {
      // A is 5, B is 8.
      {Op::kDifference, kBelow, 1, 1, true},
      {Op::kDifference, kBelow, 1, 2, false},
      {Op::kDifference, kAtMost, 1, 2, true},
      {Op::kDifference, kAbove, 0, 0, false},
      {Op::kDifference, kDiffersBy, 3, 0, true},
      {Op::kAgainstFraction, kAbove, 2, 0, true},
      {Op::kAgainstFraction, kAbove, 2, 1, false},
      {Op::kAgainstFraction, kBelow, 0, 0, true},
      {Op::kAgainstMultiple, kAbove, 2, 0, false},
      {Op::kAgainstMultiple, kAbove, 0.5, 0, true},
      {Op::kSum, kAtLeast, 12, 1, true},
      {Op::kSum, kAbove, 12, 1, false},
      {7, kBelow, 1, 0, true},
      {Op::kSum, 6, 0, 0, false},
  };
  // The record row and the lead get the same value, so one table of results serves for pairs of
  // parameters and pairs of leads.
  SetIn({kRecordRow, kLeadV1}, P::kR, 5);
  SetIn({kRecordRow, kLeadV5}, P::kS, 8);
  // Here the previous R takes the part of B, so a change compares 5 now with 8 before.
  PreviousEcgResult.Parameters[kRecordRow][P::kR] = 8;
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    PairDraft pair{.a = P::kR,
                   .row_a = kLeadV1,
                   .b = P::kS,
                   .row_b = kLeadV5,
                   .operation = c.operation,
                   .relation = c.relation,
                   .limit = c.limit,
                   .tolerance = c.tolerance};
    EXPECT_EQ(States(rules_.AddParameterPair(pair)), c.holds);
    EXPECT_EQ(States(rules_.AddLeadPair(pair)), c.holds);
    pair.b = 0;
    EXPECT_EQ(TestChangeCondition(rules_.changes[rules_.AddChange(pair).number], kRecordRow), c.holds);
  }
  // There are twelve leads, so a pair that names row 13 must fail.
  EXPECT_FALSE(States(rules_.AddLeadPair({.a = P::kR, .row_a = 13, .b = P::kS, .relation = kDiffersBy})));
}

TEST_F(ConditionTests, SomePairsOfLeadsAreKnownByTheirNumbers) {
  const auto sum_reaches = [&](int number, float limit) {
    return States(rules_.AddLeadPair({.number = number,
                                      .a = P::kRs,
                                      .row_a = kLeadI,
                                      .b = P::kRs,
                                      .row_b = kLeadII,
                                      .operation = ValueOperation::kSum,
                                      .relation = kAtLeast,
                                      .limit = limit}));
  };
  SetIn({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}, P::kRs);
  for (const auto& [number, sum] : {std::pair{41, 2.0F}, {42, 7}, {105, 2}, {126, 3}, {127, 3}, {128, 12}}) {
    EXPECT_TRUE(sum_reaches(number, sum)) << number;
    EXPECT_FALSE(sum_reaches(number, sum + 0.5F)) << number;
  }
  // An empty list with kNoneOfValues makes condition 44 hold, and this alone drops the sum of pair
  // 105 from 2 to 0.
  rules_.AddCode({.number = 44, .code = EcgLeadCode::kT, .sense = kNoneOfValues});
  EXPECT_TRUE(sum_reaches(105, 0));
  EXPECT_FALSE(sum_reaches(105, 0.5));
}

TEST_F(ConditionTests, AnRBehindAQIsNoInitialR) {
  const auto falls =
      rules_.AddLeadPair({.a = P::kFirstR, .row_a = kLeadV3, .b = P::kFirstR, .row_b = kLeadV2, .relation = kBelow});
  SetIn({kLeadV2}, P::kFirstR, 3);
  SetIn({kLeadV3}, P::kFirstR, 6);
  EXPECT_FALSE(States(falls));
  // With a Q in V3 its first R of 6 no longer counts as 6, so R falls from V2 to V3.
  SetIn({kLeadV3}, P::kQ, 1.5);
  EXPECT_TRUE(States(falls));
  // A second R in V3 brings the first one back: 6 is compared with 3 again. The 1 itself isn't
  // used, since 1 < 3 would hold.
  SetIn({kLeadV3}, P::kSecondR, 1);
  EXPECT_FALSE(States(falls));
}

}  // namespace
}  // namespace ecg::test_rules
