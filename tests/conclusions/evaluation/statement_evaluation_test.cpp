/*
 * Checks how fired slots and exceptions settle the status and heart regions of a statement, how
 * one statement takes over the regions of another, and when a phrase applies. The fixture renders
 * the global state as short strings, so one comparison covers status, regions and slots together.
 * The takeover tests first evaluate the rules, then call the engine's functions one after another,
 * each step building on the state left by the last.
 */
#include "conclusions/evaluation/statement_evaluation.h"

#include "conclusions/compared_ecgs.h"
#include "conclusions/evaluation/statement_phrases.h"
#include "conclusions/evaluation/statement_set.h"
#include "conclusions/rule_engine_fixture.h"

namespace ecg::test_rules {
namespace {

class StatementSets : public RuleEngineTest {
 protected:
  /// Status, marks of the first three regions and states of the first two slots.
  static std::string StateOf(int statement) {
    // Cutting the rows by length works because each mark is a single digit: five characters hold
    // three marks and three hold two.
    return std::to_string(ConclusionState.StatementStatus[statement]) + " / " +
           Row(GroupMarks[statement]).substr(0, 5) + " / " + Row(SlotStates[statement]).substr(0, 3);
  }

  /// A statement whose slot for region g rests on condition 10 * statement + g.
  void StateIn(int statement, const std::vector<int>& groups) {
    StatementDraft draft{.number = statement};
    // The number carries the origin of the evidence: 43 is region 3 of statement 4. This lets the
    // tests see which condition was handed on.
    for (const int group : groups) draft.slots.push_back({rules_.AddFact(true, 10 * statement + group), group});
    rules_.AddStatement(draft);
  }

  // Gives the condition numbers kept in the statement's takeover entry, one place for each region,
  // with 0 where the entry holds no evidence.
  static std::string EvidenceOf(int statement) { return Row(TakeoverRuleNumber[TakeoverEntry(statement)]); }
};

// In the status, 4 and 5 are sure and 2 and 3 doubtful, the odd number standing for a finding with
// a region; 1 is taken back and 0 not found. A region mark of 2 means that the region was lost,
// and a slot state of 3 that the slot fired with doubt.
TEST_F(StatementSets, SlotsAndExceptionsMakeTheStatus) {
  const auto yes = rules_.AddFact(true);
  const auto no = rules_.AddFact(false);
  // A doubtful statement is enough to take another one back, as the case with doubtful shows, but
  // a doubtful WPW statement isn't.
  const auto doubtful_wpw = rules_.AddStatement({.number = kWpwStatement, .slots = {{yes, 0, true}}});
  const auto doubtful = rules_.AddStatement({.slots = {{yes, 0, true}}});
  const auto inferior = rules_.AddStatement({.slots = {{yes, 2}}});
  const struct {
    const char* what;
    StatementDraft statement;
    std::string state;
  } cases[] = {
      {"not found", {.slots = {{no, 1}}}, "0 / 0 0 0 / 0 0"},
      {"a statement fires no slot", {.slots = {{inferior}}}, "0 / 0 0 0 / 0 0"},
      {"plain", {.slots = {{no}, {yes}}}, "4 / 0 0 0 / 0 1"},
      {"no such region", {.slots = {{yes, 8}}}, "4 / 0 0 0 / 1 0"},
      {"the best slot decides", {.slots = {{yes, 3}, {yes, 1, true}}}, "5 / 1 0 1 / 1 3"},
      {"doubtful slot", {.slots = {{yes, 2, true}}}, "3 / 0 1 0 / 3 0"},
      {"slot taken back", {.slots = {{yes, 2, false, {DoubtfulIf(yes), Unless(no), Unless(yes)}}}}, "1 / 0 0 0 / 0 0"},
      {"slot made doubtful", {.slots = {{yes, 0, false, {DoubtfulIf(doubtful)}}}}, "2 / 0 0 0 / 3 0"},
      {"kind 0 ends the exceptions", {.slots = {{yes}}, .exceptions = {Unless({}), Unless(yes)}}, "4 / 0 0 0 / 1 0"},
      {"taken back", {.slots = {{yes, 1}, {yes, 3}}, .exceptions = {Unless(yes)}}, "1 / 2 0 2 / 0 0"},
      {"always doubtful", {.slots = {{yes, 3}}, .statement_class = 1}, "3 / 0 0 1 / 3 0"},
      {"the first slot tells", {.slots = {{no}, {yes, 3}}, .exceptions = {DoubtfulIf(yes)}}, "2 / 0 0 1 / 0 3"},
      {"loses a region", {.slots = {{yes, 1}, {yes, 2}}, .exceptions = {Unless(inferior)}}, "5 / 1 2 0 / 1 0"},
      {"loses its only region", {.slots = {{yes, 2}}, .exceptions = {Unless(inferior)}}, "1 / 0 2 0 / 0 0"},
      {"doubt in a region", {.slots = {{yes, 2}}, .exceptions = {DoubtfulIf(inferior)}}, "5 / 0 1 0 / 3 0"},
      {"has no region to lose", {.slots = {{yes}}, .exceptions = {Unless(inferior)}}, "1 / 0 0 0 / 0 0"},
      {"the other has no region", {.slots = {{yes, 1}}, .exceptions = {Unless(doubtful)}}, "1 / 2 0 0 / 0 0"},
      {"doubtful WPW", {.slots = {{yes}}, .exceptions = {Unless(doubtful_wpw)}}, "4 / 0 0 0 / 1 0"},
      {"only where the ECG has a finding",
       {.number = 74, .slots = {{yes, 1}, {yes, 2}, {yes, 3, true}}},
       "5 / 2 1 1 / 0 1"},
  };
  // Statement 74 keeps region 2 and loses region 1, which isn't marked here. Region 3 stays, as
  // its slot is only doubtful.
  CurrentRegions[2] = 1;
  for (const auto& c : cases) {
    const int statement = rules_.AddStatement(c.statement).number;
    Evaluate();
    EXPECT_EQ(StateOf(statement), c.state) << c.what;
  }
}

TEST_F(StatementSets, AnHeirTakesOverRegionsWithTheirEvidence) {
  StateIn(1, {1, 2});
  StateIn(2, {2});
  StateIn(3, {});
  StateIn(4, {3});
  StateIn(5, {});
  Evaluate();
  // The lost region 2 must become a member again when statement 1 hands its own region 2 over.
  GroupMarks[2][2] = GroupMark::kSuperseded;

  AddStatement(1, 2, 0);
  EXPECT_EQ(StateOf(1), "1 / 2 2 0 / 0 1");
  EXPECT_EQ(StateOf(2), "5 / 1 1 0 / 1 0");
  EXPECT_EQ(EvidenceOf(2), "11 0 0 0 0 0 0");  // for region 2 it has its own

  // The count stays at 1 because the entry passes from statement 2 to statement 3 instead of being
  // copied. The evidence 22 comes from the slot of statement 2 itself.
  AddStatement(2, 3, 0);  // takes the entry too
  EXPECT_EQ(StateOf(3), "5 / 1 1 0 / 0 0");
  EXPECT_EQ(EvidenceOf(3), "11 22 0 0 0 0 0");
  EXPECT_EQ(TakeoverCount, 1);

  AddStatement(4, 5, 0);
  // A status given as the last argument is set on the heir, here 3 in place of 5, while the calls
  // with 0 leave the heir at 5.
  AddStatement(3, 5, StatementStatus::kDoubtfulInRegion);  // both have an entry
  EXPECT_EQ(StateOf(3), "1 / 1 1 0 / 0 0");
  EXPECT_EQ(StateOf(5), "3 / 1 1 1 / 0 0");
  EXPECT_EQ(EvidenceOf(5), "11 22 43 0 0 0 0");

  // Statement 3 still has its marks for regions 1 and 2, so statement 5 loses these two with their
  // evidence. Once region 3 is added, nothing is left and the status falls to 1.
  SupersedeStatementGroups(3, 5);
  EXPECT_EQ(StateOf(5), "3 / 2 2 1 / 0 0");
  EXPECT_EQ(EvidenceOf(5), "0 0 43 0 0 0 0");
  GroupMarks[3][3] = GroupMark::kMember;
  SupersedeStatementGroups(3, 5);
  EXPECT_EQ(StateOf(5), "1 / 2 2 2 / 0 0");
}

TEST_F(StatementSets, WithAFullListOnlyTheStatusesChange) {
  StateIn(1, {1});
  Evaluate();
  // Without room for an entry no evidence can be moved, so marks and slots stay as they were, and
  // statement 2 gets status 5 without a region.
  TakeoverCount = kMaxTakeovers;
  AddStatement(1, 2, 0);
  EXPECT_EQ(StateOf(1), "1 / 1 0 0 / 1 0");
  EXPECT_EQ(StateOf(2), "5 / 0 0 0 / 0 0");
}

// An empty reference is skipped and doesn't end the conditions: phrase b still fails because of
// the "no" behind its empty first place.
TEST_F(StatementSets, APhraseNeedsAllItsConditions) {
  const auto yes = rules_.AddFact(true);
  const auto no = rules_.AddFact(false);
  rules_.AddVariant({.phrases = {{"a", {yes, RuleReference{}, Not(no)}}, {"b", {RuleReference{}, yes, no}}}});
  rules_.AddVariant({.phrases = {{"c", {Not(yes)}}, {"d", {no}}}});
  // This is the first condition of phrase d, a false fact; with polarity 2 it no longer keeps the
  // phrase from applying.
  rules_.variants[2].ConditionPolarities[2][1] = 2;
  Evaluate();
  EXPECT_TRUE(EvalPhraseCondition(VariantConditions[1], 1));
  EXPECT_FALSE(EvalPhraseCondition(VariantConditions[1], 2));
  EXPECT_FALSE(EvalPhraseCondition(VariantConditions[2], 1));
  EXPECT_TRUE(EvalPhraseCondition(VariantConditions[2], 2));
}

}  // namespace
}  // namespace ecg::test_rules
