/*
 * Checks how rules combine their references, how they count leads, and in which order the program
 * runs them. Most tests build a small rule base, set parameters as signs in chosen leads, and then
 * read the mark of a rule together with the leads it was found in. Rules may ask other rules, for
 * the same lead or for the opposite ones, so nesting and endless nesting are covered too. The last
 * test runs a comparison of two ECGs, which has rules of its own and depends on a fixed order of
 * steps.
 */
#include "conclusions/evaluation/statement_rules.h"

#include "conclusions/compared_ecgs.h"
#include "conclusions/evaluation/rule_variables.h"
#include "conclusions/rule_engine_fixture.h"
#include "conclusions/rule_stack.h"

namespace ecg::test_rules {
namespace {

using StatementRules = RuleEngineTest;
using Combination = RuleCombination;

constexpr int kQ = EcgParameter::kQ;
constexpr int kSt = EcgParameter::kSt;

// Missing leads lower the demand only within bounds. One recorded lead out of three is enough for
// "all", one out of four isn't. Five of six leads, with three of the six missing, come down to
// two, but three of three with two missing isn't met by the single lead left. The mark is the
// number of leads in the counting modes and 1 in the others, and at most three leads are reported,
// in the order of the list.
TEST_F(StatementRules, LeadModesAllowForMissingLeads) {
  const std::vector<int> all{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
  const std::vector<int> limbs{1, 2, 3, 4, 5, 6};
  // Twelve leads are recorded, but the last three repeat leads 1 to 3. V4 to V6 are missing, yet
  // the demand isn't lowered as it is with six leads.
  const std::vector<int> twelve_without_v4_to_v6{1, 2, 3, 4, 5, 6, 7, 8, 9, 1, 2, 3};
  const struct {
    const char* what;
    Leads leads;
    std::vector<int> recorded, shown;
    int mark;
    std::string found;
  } cases[] = {
      {"record", {}, all, {0}, 1, "0 0 0"},
      {"first lead", InLead(8), all, {8}, 1, "8 0 0"},
      {"first lead missing", InLead(8), limbs, {0, 8}, 0, "0 0 0"},
      {"first of no leads", {LeadMode::kFirst}, all, {0}, 1, "0 0 0"},
      {"all", {LeadMode::kAll, 0, {1, 2, 3, 4}}, all, {1, 2, 3, 4}, 1, "1 2 3"},
      {"all but one", {LeadMode::kAllButListed, 0, {1, 2, 3}}, all, {1, 3}, 0, "1 0 0"},
      {"all of a third", InAll({1, 7, 8}), limbs, {1}, 1, "1 0 0"},
      {"all of a quarter", InAll({1, 7, 8, 9}), limbs, {1}, 0, "1 0 0"},
      {"all of none", InAll({}), all, {0}, 0, "0 0 0"},
      {"enough", {LeadMode::kSome, 3, {4, 3, 2, 1}}, all, {1, 2, 3, 4}, 4, "4 3 2"},
      {"too few", {LeadMode::kSomeButListed, 3, {1, 2, 3, 4}}, all, {1, 2}, 0, "1 2 0"},
      {"0 ends the list", InSome(2, {1, 0, 2}), all, {1, 2}, 0, "1 0 0"},
      {"one of three, two missing", InSome(3, {1, 7, 8}), limbs, {1}, 0, "1 0 0"},
      {"two of five, three missing", InSome(5, {1, 2, 3, 10, 11, 12}), limbs, {1, 2}, 2, "1 2 0"},
      {"the same with 12 leads", InSome(5, {1, 2, 3, 10, 11, 12}), twelve_without_v4_to_v6, {1, 2}, 0, "1 2 0"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    StartAnew();
    SetRecordLeads(c.recorded);
    SetIn(c.shown, kQ);
    // The same leads are given once to a condition and once to a rule whose term asks for the lead
    // of the rule; both ways must agree in mark and leads.
    const auto condition = Sign(kQ, c.leads);
    const auto rule = rules_.AddRule({.terms = {Sign(kQ, InLeadOfRule())}, .leads = c.leads});
    for (const RuleReference element : {condition, rule}) {
      EXPECT_EQ(States(element), c.mark > 0);
      EXPECT_EQ(MarkOf(element), c.mark);
      EXPECT_EQ(Row(ConditionLeadsOf(element)), c.found);
    }
  }
}

TEST_F(StatementRules, CombineTheirReferences) {
  const auto yes = rules_.AddFact(true);
  const auto no = rules_.AddFact(false);
  // A doubtful statement counts as holding, while the next one, taken back by its exception,
  // doesn't.
  const auto made = rules_.AddStatement({.slots = {{yes, 0, true}}});
  const auto dropped = rules_.AddStatement({.slots = {{yes}}, .exceptions = {Unless(yes)}});
  // 0x10001 would become 1 if it were cut to 16 bits. The reference must count as false, so its
  // negation holds.
  const RuleReference nowhere{ConditionKind::kParameter, 0x10001};
  // A variant is neither true nor false as a reference. It lets a rule pass with either polarity,
  // as the last two cases show.
  const RuleReference no_value{ConditionKind::kVariant, 1};
  const struct {
    int combination;
    std::vector<Term> terms;
    bool holds;
    int first_true = 0;
  } cases[] = {
      {Combination::kAnd, {yes, Not(no), made, Not(dropped), yes}, true},
      {Combination::kWith, {yes, no, yes}, false},
      {9, {yes, no}, false},
      {Combination::kOr, {no, yes, yes}, true, 2},
      {Combination::kOneOf, {no, no, Not(no)}, true, 3},
      {Combination::kOr, {no, Not(yes)}, false},
      {Combination::kTheOnly, {yes, no}, true},
      {Combination::kTheOnly, {no, yes}, false},
      {Combination::kAnd, {yes, RuleReference{}, no}, true},
      {Combination::kOr, {RuleReference{}, yes}, false},
      {Combination::kAnd, {nowhere}, false},
      {Combination::kAnd, {Not(nowhere)}, true},
      {Combination::kAnd, {yes, no_value}, true},
      {Combination::kOr, {no, Not(no_value)}, true, 2},
  };
  // An empty reference ends the terms: "and" ignores the "no" behind it, and "or" never reaches
  // the "yes".
  for (const auto& c : cases) {
    const auto rule = rules_.AddRule({.combination = c.combination, .terms = c.terms});
    EXPECT_EQ(States(rule), c.holds) << rule.number;
    // Where "or" or "one of" succeeds, this is the place of the term that did it, counted from 1.
    // The other cases expect 0.
    EXPECT_EQ(FirstTrueReference[rule.number], c.first_true) << rule.number;
  }
}

TEST_F(StatementRules, NestedRulesAskForTheSameLeadOrTheOppositeOnes) {
  const auto elevation =
      rules_.AddRule({.terms = {Sign(kQ, InLeadOfRule()), Sign(kSt, InLeadOfRule())}, .leads = InLeadOfRule()});
  // The mirror rule passes its own opposite leads on to this condition, one at a time, and needs
  // two of them with a lowered ST.
  const auto depression = rules_.AddParameter({.parameter = kSt, .relation = kBelow, .leads = InLeadOfRule()});
  const auto mirror = rules_.AddRule({.terms = {depression}, .leads = InReciprocal(2)});
  const auto infarction = rules_.AddRule({.terms = {elevation, mirror}, .leads = InSome(1, {kLeadII, kLeadIII})});
  const auto count =
      rules_.AddRule({.combination = Combination::kTheOnly, .terms = {mirror}, .leads = InSome(1, {kLeadIII})});
  SetIn({kLeadII, kLeadIII}, kSt);
  SetIn({kLeadI, kLeadV2}, kSt, -1);
  SetIn({kLeadII}, kQ);
  EXPECT_FALSE(States(infarction));  // no lead is opposite to II

  SetIn({kLeadIII}, kQ);
  EXPECT_TRUE(States(infarction));
  EXPECT_EQ(Row(ConditionLeadsOf(infarction)), "1 8 3");
  // The evaluation leaves the leads opposite to III in the scope of the mirror rule: I, aVL, V2
  // and V3.
  EXPECT_EQ(Row(Rules[mirror.number].Scope.TestedLeads), "1 5 8 9 0 0 0 0 0 0 0 0");
  EXPECT_EQ(MarkOf(count), 0);  // a lead counts for the value 1, not for 2
  // A rule for the record as a whole has no lead to which others could be opposite, so the mirror
  // rule fails here.
  EXPECT_FALSE(States(rules_.AddRule({.terms = {mirror}})));
}

// With all four leads recorded, a second lead is required, strong or weak, and lead 8 can't serve
// as its own partner. When lead 9 isn't recorded, lead 8 alone is enough. The strong lead is
// reported first, even before the lower number 7.
TEST_F(StatementRules, OneLeadWithTheStrongSignNeedsAnotherWithTheWeakOne) {
  const struct {
    std::vector<int> recorded, strong, weak;
    bool holds;
    std::string leads;
  } cases[] = {
      {{7, 8, 9, 10}, {8, 9}, {}, true, "8 9 0"},      {{7, 8, 10}, {8}, {}, true, "8 0 0"},
      {{7, 8, 9, 10}, {8}, {7, 9, 10}, true, "8 7 9"}, {{7, 8, 9, 10}, {8}, {8}, false, "8 0 0"},
      {{7, 8, 9, 10}, {}, {7, 8}, false, "0 0 0"},     {{1}, {8, 9}, {}, false, "0 0 0"},
  };
  for (const auto& c : cases) {
    StartAnew();
    SetRecordLeads(c.recorded);
    SetIn(c.strong, kQ);
    SetIn(c.weak, kSt);
    // The 0 and the 13 are passed over and don't end this list: leads 8 and 9 behind them are
    // still found.
    const auto rule = rules_.AddRule({.combination = Combination::kTheOnly,
                                      .terms = {Sign(kQ, InLeadOfRule()), Sign(kSt, InLeadOfRule())},
                                      .leads = InTwo({7, 0, 8, 13, 9, 10})});
    EXPECT_EQ(States(rule), c.holds) << &c - cases;
    EXPECT_EQ(Row(ConditionLeadsOf(rule)), c.leads);
  }
}

TEST_F(StatementRules, SubRulesCountTheirReferences) {
  const auto yes = rules_.AddFact(true);
  const auto no = rules_.AddFact(false);
  const auto rule = rules_.AddRule({.terms = {yes}});
  const auto sub_rule = rules_.AddSubRule({.references = {rule}});
  const auto statement = rules_.AddStatement({.slots = {{yes}}});
  const RuleReference change{ConditionKind::kChange, 1};
  // Four of the six hold: the fact, the rule, the sub-rule and the statement. The empty reference
  // is skipped and doesn't hide the three behind it.
  EXPECT_TRUE(States(rules_.AddSubRule({.required = 4, .references = {yes, no, {}, rule, sub_rule, statement}})));
  EXPECT_FALSE(States(rules_.AddSubRule({.required = 2, .references = {yes, no, {ConditionKind::kRule, 2000}}})));
  EXPECT_TRUE(States(rules_.AddSubRule({.required = 0, .references = {no}})));
  // A demand of 0 is met even by a false fact, but a reference to a change still makes the
  // sub-rule fail.
  EXPECT_FALSE(States(rules_.AddSubRule({.required = 0, .references = {change}})));
}

TEST_F(StatementRules, TheProgramDecidesWhatRunsAndWhen) {
  rules_.AddRule({.number = 1, .terms = {RuleReference{ConditionKind::kRule, 89}}});
  rules_.AddRule({.number = 89});
  const auto marks_after = [&](const std::vector<int>& program) {
    rules_.programs[RuleSet::kOneEcg] = program;
    Evaluate();
    return Row(
        std::vector<int>{ConclusionState.RuleMarks[1], ConclusionState.RuleMarks[2], ConclusionState.RuleMarks[89]});
  };
  // Rule 1 reads the mark that rule 89 has left, so it holds only if 89 has run before it. A 0
  // ends the program.
  EXPECT_EQ(marks_after({89, 1}), "1 0 1");
  EXPECT_EQ(marks_after({1, 89}), "0 0 1");
  EXPECT_EQ(marks_after({0, 89}), "0 0 0");
  // A negative entry switches to another kind of element, so the 89 after -4 or INT32_MIN isn't
  // run as a rule.
  EXPECT_EQ(marks_after({2, 1021, -4, 89, INT32_MIN, 89}), "0 0 0");  // an empty record is no rule that holds
  // The program that marked both rules a moment ago marks neither with this lead set.
  LeadSetCode = 6;
  EXPECT_EQ(marks_after({89, 1}), "0 0 0");
}

TEST_F(StatementRules, ARuleThatNamesItselfEndsAtTheDepthOfTheStack) {
  rules_.AddRule({.terms = {RuleReference{ConditionKind::kRule, 1}}, .leads = InLeadOfRule()});
  // The rules are only loaded here, because the test calls the evaluation itself for a single
  // lead.
  rules_.Load();
  EXPECT_EQ(EvalRuleVariables(Rules[1], kLeadI), 1);
  EXPECT_EQ(ReportSoFar(), "     ***** зацикливание STEKa |");
  // The stack has to be unwound after the loop is reported, or later evaluations would start with
  // less room.
  EXPECT_EQ(STEK.depth, 0);
}

TEST_F(StatementRules, AComparisonHasItsOwnRulesAndTheLeadsOfBothEcgs) {
  const auto old_finding = rules_.AddStatement({.slots = {{rules_.AddRule({})}}});
  // What is added from here on belongs to the rules of the comparison; the finding above stays
  // with the single ECG.
  rules_.BeginComparison();
  const auto rise = rules_.AddChange({.a = kSt, .relation = kAbove, .leads = InSome(1, {2, 3, 6})});
  const auto deeper = rules_.AddChange({.a = kQ, .relation = kAbove, .leads = InSome(1, {3, 7, 8})});
  const auto both = rules_.AddRule({.terms = {rise, deeper, rules_.AddStatementChange({})}});
  const auto worse = rules_.AddStatement({.slots = {{both}}, .statement_class = StatementClass::kComparison});
  SetIn({2, 3, 6}, kSt);
  SetIn({3, 7, 8}, kQ);
  PreviousLeadsPresent.Fill(1);
  // Lead 6 is missing in the previous ECG. The rise can therefore be found in leads 2 and 3 only,
  // though the current ECG shows it in 6 as well.
  PreviousLeadsPresent[6] = 0;
  Evaluate();

  ClearDynamicsRuleFlags();
  EXPECT_EQ(MarkOf(both), 0);
  // The change conditions have to be marked before the statement rules run, since the rule takes
  // its results from them.
  MarkConditions(ChangeConditions);
  ConclusionState.StatementChangeMarks[1] = 1;
  ApplyStatementRules();
  EXPECT_EQ(StatusOf(worse), StatementStatus::kStated);
  EXPECT_EQ(Row(ConditionLeadsOf(both)),
            "0 3 7");  // gathered 2, 3, 7; then the record as a whole takes the first place

  // Clearing removes the statement of class kComparison and keeps the finding of the single ECG.
  ClearDynamicsRuleFlags();
  EXPECT_EQ(StatusOf(worse), StatementStatus::kNotFound);
  EXPECT_EQ(StatusOf(old_finding), StatementStatus::kStated);
}

}  // namespace
}  // namespace ecg::test_rules
