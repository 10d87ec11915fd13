/*
 * Checks the text a statement gets in the report: phrases, notes, measured values and the region
 * of the heart. A test builds the rules and evaluates them, then sets marks and counters by hand
 * where it needs them before Written produces the text. Writing can use up such marks, so the
 * order of the calls matters.
 */
#include "conclusions/texts/statement_text.h"

#include "conclusions/evaluation/statement_set.h"
#include "conclusions/rule_engine_fixture.h"
#include "recording/conclusion_text.h"
#include "recording/text_tables.h"

namespace ecg::test_rules {
namespace {

using P = EcgParameter;

class StatementTexts : public RuleEngineTest {
 protected:
  static std::string Written(int statement) {
    LoadTextTables();
    ConclLists[ONEECG].clear();
    WriteStatementText(Statements[statement]);
    return ReportSoFar();
  }
};

TEST_F(StatementTexts, StandBetweenMarkersWithTheirPhrases) {
  const auto after = rules_.AddVariant({.phrases = {{"справа"}, {"слева"}}});
  const auto before =
      rules_.AddVariant({.placement = PhrasePlacement::kBeforeText, .phrases = {{"Полная"}, {"Неполная"}}});
  // Variant 51 was not added and contributes nothing. The placement, not the order of the
  // variants, puts "Неполная" before the text.
  rules_.AddStatement({.number = 7, .text = "блокада", .variants = {after, {ConditionKind::kVariant, 51}, before}});
  rules_.AddStatement({.number = 8, .text = std::string(80, 'x')});
  // The length claims 255 characters although 80 were put in; exactly those 80 are expected.
  rules_.statements[8].StatementText.length = 255;
  Evaluate();
  ConclusionState.PhraseMarks[after.number].Fill(1);
  ConclusionState.PhraseMarks[before.number][2] = 1;
  EXPECT_EQ(Written(7), "|1|-Неполная блокада справа слева||0|");
  // With this mark the statement's own text and the phrases behind it drop out, while the phrase
  // before it stays.
  ConclusionState.ParameterConditionMarks[15] = 1;
  EXPECT_EQ(Written(7), "|1|-Неполная ||0|");
  DashOff = 1;
  EXPECT_EQ(Written(8), "|1|" + std::string(80, 'x') + "||0|");
}

TEST_F(StatementTexts, SomeHaveNotesAndValues) {
  for (const int number : {14, 48, 53, 62, 96, 98, 103, 120}) rules_.AddStatement({.number = number, .text = "X"});
  Evaluate();
  GroupsSuperseded = MergedInto103 = ConclusionState.CodeConditionMarks[40] = 1;
  MergedInto98 = 2;
  SetIn({0}, P::kAtrialRate, 280);
  SetIn({0, 1}, P::kHeartRate, 70);
  SetIn({0, 1}, P::kLowestRate, 24);
  SetIn({1}, P::kHighestRate, 90);
  SetIn({0}, P::kEpisodeRate, 150);
  EcgResult.RecordCodes[EcgRecordCode::kConductionRatio] = 2;
  // The order counts: statement 14 gets its addition the first time and not the second, because
  // writing uses it up. The pause is derived from the lowest rate: 60 / 24 = 2.5 s.
  const std::pair<int, std::string> cases[] = {
      {98, "||0|"},
      {14, "X и зубца Т ||0|"},
      {14, "X||0|"},
      {48, "X (ЧПС 280 уд/мин. ) с ЧСС  24 -  70 -  90 уд/мин.  2:1||0|"},
      {53, "С учётом анамнеза, X||0|"},
      {62, "X (150 уд/мин. )||0|"},
      {96, "X, макс. пауза  2.5 с ||0|"},
      {103, "X в прединфарктной зоне |"},
      {120, "Xдлительностью  2.5 с ||0|"},
  };
  for (const auto& [number, text] : cases) EXPECT_EQ(Written(number), "|1|-" + text);
}

TEST_F(StatementTexts, NameTheRegionOfTheHeart) {
  const struct {
    std::vector<int> groups, leads;
    std::string text;
  } cases[] = {
      {{2, 4}, {}, "верхушечной обл. "},
      {{5, 6}, {}, " высокой боковой обл. "},
      {{1, 2, 3, 5}, {}, " обширн. передне-нижн. "},
      {{1, 2, 5}, {}, " циркулярно-верхушечн. "},
      {{1, 3, 4}, {}, " обширн. передн. "},
      {{1}, {1, 5, 10, 11}, " передне-боковой"},
      {{1}, {8, 9, 10, 11}, " обширн. передн. "},
      {{1, 2}, {1, 2, 3, 5}, " передней, нижней обл. "},
      {{1, 3}, {7, 8}, " передне-перегород. обл. "},
      {{1, 3}, {8, 10}, " передней обл. "},
      {{3}, {8, 10}, " передне-перегород. обл. "},
  };
  for (const auto& c : cases) {
    // Rules and measured values must be cleared, or leads of the case before could influence the
    // region.
    StartAnew();
    SetIn(c.leads, P::kQ);
    // The true fact lets the evidence hold in cases without leads. Where the groups are equal, the
    // leads decide: groups 1 and 3 give one text with leads 7 and 8 and another with 8 and 10.
    SubRuleDraft evidence{.references = {rules_.AddFact(true)}};
    for (const int lead : c.leads)
      evidence.references.push_back(rules_.AddRule({.terms = {Sign(P::kQ, InLead(lead))}}));
    const auto sub_rule = rules_.AddSubRule(evidence);
    StatementDraft statement{.number = 19};
    for (const int group : c.groups) statement.slots.push_back({sub_rule, group});
    rules_.AddStatement(statement);
    Evaluate();
    EXPECT_EQ(Written(19), "|1|-" + c.text + "||0|");
  }
}

TEST_F(StatementTexts, ExplainEvidenceThatShowsNewLeads) {
  SetIn({2, 7, 8, 9}, P::kQ);
  const auto first = Sign(P::kQ, InAll({7, 8}));
  const auto overlapping = Sign(P::kQ, InAll({8, 9}));
  const auto without_leads = rules_.AddFact(true);
  const auto inherited = Sign(P::kQ, InAll({2}));
  // The second slot shares lead 8 with the first, so it is not explained and keeps its mark,
  // although lead 9 is new. The fact has no leads that could repeat and is explained.
  rules_.AddStatement({.number = 2, .slots = {{first}, {overlapping}, {without_leads}}, .explained = true});
  rules_.AddStatement({.number = 3, .slots = {{inherited, HeartRegion::kInferior}}});
  Evaluate();
  // Joins statement 3 to 2 after both were evaluated, so that writing 2 also explains the evidence
  // of 3.
  AddStatement(3, 2, 0);
  Written(2);
  EXPECT_EQ(Row(std::vector{MarkOf(first), MarkOf(overlapping), MarkOf(without_leads), MarkOf(inherited)}), "0 1 0 0");
}

}  // namespace
}  // namespace ecg::test_rules
