/*
 * Checks how marked conditions become the Russian text that explains a rule. A test fills the rule
 * base, lets Evaluate set the marks, and has Explain list one element as a text in which "|" ends
 * a line. Giving a reason normally takes its mark away, so Evaluate comes first, a second
 * explanation says less, and the marks left over show which reasons were used.
 */
#include "conclusions/texts/rule_explanation.h"

#include "conclusions/compared_ecgs.h"
#include "conclusions/rule_engine_fixture.h"
#include "conclusions/texts/condition_listings.h"
#include "recording/conclusion_text.h"
#include "recording/record_signal.h"
#include "recording/st_limits.h"
#include "recording/text_tables.h"

namespace ecg::test_rules {
namespace {

using P = EcgParameter;

class RuleExplanation : public RuleEngineTest {
 protected:
  static constexpr int kStatement = 7;

  RuleExplanation() {
    LoadTextTables();
    for (int lead = 1; lead <= kMaxLeads; ++lead) String_ToByteArray(LeadNames[lead], RecordLeadNames[lead]);
  }

  static std::string Explain(RuleReference element) {
    ConclLists[ONEECG].clear();
    ListRuleConditions(element, kStatement);
    return ReportSoFar();
  }
};

TEST_F(RuleExplanation, PutsEveryKindOfConditionIntoWordsOnce) {
  using Op = ValueOperation;
  // These values make the pair conditions below hold: R in V1 and V3 adds up to 9 + 9 = 18 > 10, Q
  // is 0 < 9/4, and R of row 0 is 9 > 0.7 * 0, since row 8 (V2) stays at 0.
  SetIn({0, 7, 9}, P::kR, 9);
  SetIn({2, 3}, P::kSt, -2);
  EcgResult.RecordCodes[EcgRecordCode::kTransitionZone] = 3;
  EcgResult.RecordCodes[EcgRecordCode::kConductionRatio] = 2;
  const struct {
    RuleReference condition;
    std::string text;
  } cases[] = {
      {rules_.AddCode({.code = OfRecord(EcgRecordCode::kTransitionZone), .values = {2, 3}}), " V2 V3|"},
      {rules_.AddCode({.code = OfRecord(EcgRecordCode::kTransitionZone), .values = {3}, .sense = 9}), "V3|"},
      {rules_.AddCode(
           {.code = OfRecord(EcgRecordCode::kConductionRatio), .values = {1}, .sense = 2, .leads = InSome(1, {1, 2})}),
       " N:12:1, 2:1 в отв |"},
      {rules_.AddParameter({.parameter = P::kSt, .relation = kBelow, .limit = -1, .leads = InSome(2, {1, 2, 3})}),
       " ST ниже -1.0 мм  в отв II III |"},
      {rules_.AddParameter(
           {.parameter = P::kQrs, .relation = kAtMost, .limit = 0.1F, .leads = InAll({1, 2}), .pass = 15}),
       " длит. QRS <=  0.10 сек  во всех указ. отв I II  в предыд.ЭКГ |"},
      {rules_.AddParameter({.parameter = P::kAge, .relation = kBelow, .limit = 40, .leads = {11, 1, {1}}}),
       "  Возраст  <  40 лет   отв I |"},
      {rules_.AddParameterPair({.a = P::kR, .b = P::kS, .relation = kAbove, .limit = 2}), " R >  S на  2.0 мм |"},
      {rules_.AddParameterPair(
           {.a = P::kQ, .b = P::kR, .operation = Op::kAgainstFraction, .relation = kBelow, .limit = 4}),
       " Q < 1/4  R|"},
      {rules_.AddLeadPair(
           {.a = P::kR, .row_a = 7, .b = P::kR, .row_b = 9, .operation = Op::kSum, .relation = kAbove, .limit = 10}),
       " R (V1)  +  R (V3)  > 10.0 мм |"},
      {rules_.AddLeadPair(
           {.a = P::kR, .b = P::kR, .row_b = 8, .operation = Op::kAgainstMultiple, .relation = kAbove, .limit = 0.7F}),
       " R > 0.7 R (V2) |"},
  };
  Evaluate();
  for (const auto& c : cases) {
    EXPECT_EQ(Explain(c.condition), c.text);
    EXPECT_EQ(MarkOf(c.condition), 0) << c.text;
  }
  EXPECT_EQ(Explain(cases[0].condition), "|");
}

TEST_F(RuleExplanation, WritesConditionsOfAComparisonWhetherTheyHoldOrNot) {
  // Q is 0 here, so there is no rise by more than 1, and the fixture's Evaluate does not mark
  // changes itself; the text is written all the same.
  const auto change = rules_.AddChange({.a = P::kQ, .relation = kAbove, .limit = 1});
  rules_.AddStatement({.text = "Block", .code = "BL"});
  // Statement 1 is given twice and number 2 was not added, yet the listing has "BL," once:
  // duplicates and absent statements are left out.
  rules_.AddStatementChange({.statements = {1, 2, 1}, .groups = {2}});
  rules_.AddStatementChange({.test = 4, .statements = {1}});
  rules_.statement_changes[2].Source = 2;
  Evaluate();
  EXPECT_EQ(Explain(change), " Q 2-ой ЭКГ  >   Q 1-й ЭКГ  на  1.0 мм |");
  ConclLists[ONEECG].clear();
  for (const int number : {1, 2}) ListStatementChangeCondition(StatementChangeConditions[number]);
  EXPECT_EQ(ReportSoFar(),
            "Усл.10. 1  в текущей ЭКГ есть или искл.  нижней|           BL,  |"
            "Усл.10. 2  в  ЭКГ  без учёта лок. |           BL,  |");
}

// "And" uses both reasons, so both marks drop to 0. The other three combinations are content with
// the first and leave the second mark at 1. The rule's own mark goes too, so asking again yields
// an empty text.
TEST_F(RuleExplanation, GivesOnlyTheReasonsOfARule) {
  const struct {
    int combination;
    std::string marks_left;
  } cases[] = {{RuleCombination::kAnd, "0 0"},
               {RuleCombination::kWith, "0 1"},
               {RuleCombination::kOr, "0 1"},
               {RuleCombination::kTheOnly, "0 1"}};
  for (const auto& c : cases) {
    const auto first = rules_.AddFact(true);
    const auto second = rules_.AddFact(true);
    const auto rule = rules_.AddRule({.combination = c.combination, .terms = {first, second}});
    Evaluate();
    EXPECT_NE(Explain(rule), "");
    EXPECT_EQ(Row(std::vector{MarkOf(first), MarkOf(second)}), c.marks_left) << c.combination;
    EXPECT_EQ(Explain(rule), "");
  }
}

TEST_F(RuleExplanation, GivesAsManyReasonsAsASubRuleNeeds) {
  const auto commented = rules_.AddRule({.comment_line = 2});
  const auto spare = rules_.AddFact(true);
  // Two reasons are needed. Rule 2 and element 12.1 cannot be found and give an error line without
  // counting, the false fact is passed over in silence, and the commented rule counts both times.
  // That makes two, so the listing ends before spare, whose mark stays 1.
  const auto sub_rule = rules_.AddSubRule(
      {.required = 2,
       .references = {{ConditionKind::kRule, 2}, commented, {12, 1}, rules_.AddFact(false), commented, spare}});
  rules_.comment_lines = {"", "Широкий QRS"};
  Evaluate();
  EXPECT_EQ(Explain(sub_rule),
            "       ******* не верен номер 5.2|Широкий QRS|       ******* не верен номер 12.1|Широкий QRS|");
  EXPECT_EQ(Row(std::vector{MarkOf(sub_rule), MarkOf(commented), MarkOf(spare)}), "0 1 1");
}

TEST_F(RuleExplanation, TestsConditionsAgainInTheLeadsOfTheirRule) {
  const auto q = Sign(P::kQ, InLeadOfRule());
  const auto st = Sign(P::kSt, InLeadOfRule());
  // Q holds in leads 2 and 6 and ST in 3, so the outer rule finds three leads where it asks for
  // two. MarkConditions passes over conditions in the lead of the rule; they can be tested only
  // once a rule supplies the lead.
  const auto either = rules_.AddRule({.combination = RuleCombination::kOr, .terms = {q, st}, .leads = InLeadOfRule()});
  const auto rule = rules_.AddRule({.terms = {either}, .leads = InSome(2, {2, 3, 6, 7})});
  SetIn({2, 6}, P::kQ);
  SetIn({3}, P::kSt);
  Evaluate();
  EcgSelector = EcgChoice::kSecondOfPair;
  EXPECT_EQ(Explain(rule), " в отв II III AVF  Q >  0.0 мм |");
  // The places follow the leads found, 2, 3 and 6. Lead 3 was fulfilled by ST, so its place is 0
  // for Q.
  EXPECT_EQ(Row(ConditionLeadsOf(q)), "2 0 6");
  // This row counts leads from 0, so leads 2, 3 and 6 stand at places 1, 2 and 5.
  EXPECT_EQ(Row(SecondEcgStatementLeads[kStatement]), "0 1 1 0 0 1 0 0 0 0 0 0 0");
}

TEST_F(RuleExplanation, ListsAllOfARuleOnRequest) {
  const auto q = rules_.AddParameter(
      {.parameter = P::kQ, .relation = kAbove, .tolerance = 0.5, .leads = InSome(1, {1}), .pass = 0});
  // The empty first reference is left out of the listing, but q keeps its place number, 2.
  const auto sub_rule = rules_.AddSubRule({.references = {{}, q}});
  const auto rule =
      rules_.AddRule({.combination = RuleCombination::kOr, .terms = {Not(q), sub_rule, rules_.AddStatement({})}});
  rules_.rules[RuleSet::kOneEcg][1].UseMark = 1;
  Evaluate();
  // With the listing switched on, terms are written whether they hold or not: Q is 0, so "Q > 0"
  // fails and still appears. The rule keeps its mark.
  RuleListingOff = 0;
  EXPECT_EQ(Explain(rule),
            " Усл.5. 1  ИСПОЛЬЗУЕТСЯ В ПРОГРАММЕ ! ||"
            "         или  не  Усл.2. 1  ****** Q >  0.0 мм  [ 0.50] " +
                std::string(16, ' ') +
                " хоть в 1 из указ.  отв I |"
                "         или  Усл.6. 1         ( хоть 1 усл.) |  2- 2.  1      |"
                "         или  Усл.7.1|");
  EXPECT_EQ(MarkOf(rule), 1);
}

}  // namespace
}  // namespace ecg::test_rules
