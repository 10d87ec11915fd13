/*
 * Checks what the conclusion pass reports when an ECG is compared with a previous one. Each test
 * sets values or statuses of both ECGs, adds rules to rules_, and runs the pass through Compare.
 * The expected texts cover the heading, the intervals that moved, the statements that came or
 * went, and the statements of the comparison itself. The ECGs live in global data, so the fixture
 * resets them before each test.
 */
#include "conclusions/comparison/comparison.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "conclusions/comparison/comparison_steps.h"
#include "conclusions/conclusion_codes.h"
#include "conclusions/conclusion_pass.h"
#include "recording/patient_info.h"
#include "recording/text_tables.h"
#include "support/rule_base_builder.h"

namespace ecg {
namespace {

using namespace test_rules;

class EcgComparison : public testing::Test {
 protected:
  EcgComparison() { Begin(); }

  // The reset comes first, as the calls after it fill the data it clears. Equal heart rates keep
  // the rate out of the report unless a test changes it. A new rule base needs a new always_,
  // because the old reference belongs to the rules just dropped.
  void Begin() {
    ResetRecordedData();
    LoadTextTables();
    SetRecordLeads();
    SetPreviousLeads({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12});
    EcgSelector = EcgChoice::kSecondOfPair;
    Set(kRecordRow, EcgParameter::kHeartRate, 70, 70);
    rules_ = {};
    always_ = rules_.AddFact(true);
  }

  // Clears the marks first, so leads of an earlier call don't remain. The marks are indexed by
  // lead number, not by position in the list.
  static void SetPreviousLeads(const std::vector<int>& leads) {
    PreviousLeadCount = leads.size();
    PreviousLeadsPresent.Fill(0);
    for (const int lead : leads) PreviousLeadsPresent[lead] = 1;
  }

  static void Set(int row, int parameter, float before, float now) {
    PreviousEcgResult.Parameters[row][parameter] = before;
    EcgResult.Parameters[row][parameter] = now;
  }

  /// A statement of one ECG with a row in the table of changes.
  void AddRow(int row, int number, bool before, bool now) {
    rules_.AddStatement({.number = number, .text = "S" + std::to_string(number), .slots = {{rules_.AddFact(now)}}});
    rules_.change_table.Statement[row] = number;
    PreviousConclusionCodeRecord.Statuses[number] = before ? 4 : 0;
  }

  void AddChangeStatement(int number, RuleReference element, int region, int urgency = 1) {
    rules_.BeginComparison();
    rules_.AddStatement({.number = number,
                         .text = "S" + std::to_string(number),
                         .slots = {{element, region}},
                         .urgency = urgency,
                         .statement_class = StatementClass::kComparison});
  }

  // Load has to come first: the pass works on the loaded rules, not on rules_ itself.
  std::string Compare() {
    rules_.Load();
    ApplyConclusionRules();
    return ReportSoFar();
  }

  /// What stands between the line of the intervals, which is empty, and the end of the comparison.
  std::string ReportedChanges() {
    const std::string report = Compare();
    // The previous ECG has no number or date here, and day 0 prints as 30.12.1899. A test that
    // sets either can't use this helper.
    const std::string heading = "30.12.1899||0|||1|";
    const std::size_t begin = report.find(heading) + heading.size();
    // Searches from the back, so only the last such mark ends the cut.
    return report.substr(begin, report.rfind("7|3|9|") - begin);
  }

  RuleBaseBuilder rules_;
  RuleReference always_;
};

// A pacemaker in either ECG is enough: the first half marks the current one, the second the
// previous one. A fall from 59 to 50 isn't reported, a rise from 79 to 89 is, as 10.
TEST_F(EcgComparison, OfAPacedHeartOnlyTheRateIsCompared) {
  EcgResult.RecordCodes[EcgRecordCode::kDiagnosis1] = kPacemakerDiagnosis;
  Set(kRecordRow, EcgParameter::kHeartRate, 59, 50);
  EXPECT_EQ(Compare(), "7|3|9|");

  Begin();
  PreviousEcgResult.RecordCodes[EcgRecordCode::kDiagnosis1] = kPacemakerDiagnosis;
  Set(kRecordRow, EcgParameter::kHeartRate, 79, 89);
  Set(kRecordRow, EcgParameter::kEpisodeRate, 0, 95);
  EXPECT_EQ(Compare(), std::string(AnalysisMessages[10]) + "|   ЧСС  10|2| Cito|7|3|9|10|3|-Срочно показать врачу |");
  EXPECT_EQ(ConclusionCodes[1], 28);
}

TEST_F(EcgComparison, WritesTheIntervalsThatHaveMoved) {
  PreviousEcgNumber = 12;
  // The day 45'000 is 15.03.2023; the fraction is a time of day and isn't printed.
  PreviousEcgDate = 45'000.4;
  // PQ has no previous value, so no difference is listed for it. The axis moves by only 2 and is
  // left out as well. The listed intervals alone still leave the verdict without dynamics.
  Set(kRecordRow, EcgParameter::kPq, 0, 0.16F);
  Set(kRecordRow, EcgParameter::kPDuration, 0.08F, 0.1F);
  Set(kRecordRow, EcgParameter::kQrs, 0.08F, 0.1F);
  Set(kRecordRow, EcgParameter::kQtc, 0.44F, 0.425F);
  Set(kRecordRow, EcgParameter::kHeartRate, 75, 70);
  Set(kRecordRow, EcgParameter::kAxis, 30, 32);
  EXPECT_EQ(Compare(),
            "2| Норма |1|8|3|            По сравнению с ЭКГ  N 12  от 15.03.2023||0|"
            "   QRS +0.02   QTc -0.015   ЧСС  -5||1| без динамики|7|3|9|");
}

TEST_F(EcgComparison, TestsSetsOfStatements) {
  // A doubtful statement is present but not stated, which is what separates the first two cases.
  ConclusionState.StatementStatus[24] = StatementStatus::kDoubtful;
  PreviousConclusionCodeRecord.Statuses[13] = StatementStatus::kStatedInRegion;
  // The mark in group 2 makes statement 13 count when that group is asked for, even though it is
  // superseded. Asked for group 1 alone, the statement doesn't count.
  PreviousConclusionCodeRecord.GroupMarks[13][2] = GroupMark::kSuperseded;
  // The numbers 0 and 500 are passed over without an error. In the third case 24 is present, yet
  // the test for none holds, because it stands sixth and only five entries count. A test of
  // unknown kind, such as 4, doesn't hold.
  const struct {
    StatementChangeDraft draft;
    bool holds;
  } cases[] = {
      {{.test = StatementTest::kSomePresent, .statements = {0, 500, 24}}, true},
      {{.test = StatementTest::kSomeStated, .statements = {24}}, false},
      {{.test = StatementTest::kNonePresent, .statements = {1, 2, 3, 4, 5, 24}}, true},
      {{.test = StatementTest::kNoneStated, .statements = {13}, .in_previous_ecg = true, .groups = {9, 2}}, false},
      {{.test = StatementTest::kNoneStated, .statements = {13}, .in_previous_ecg = true, .groups = {1}}, true},
      {{.test = 4}, false},
  };
  for (const auto& c : cases) {
    const int number = rules_.AddStatementChange(c.draft).number;
    EXPECT_EQ(conclusion::TestStatementSetCondition(rules_.statement_changes[number]), c.holds) << number;
  }
}

TEST_F(EcgComparison, ReportsStatementsThatCameOrWent) {
  // Row 2 stays empty, and the rows behind it must still be read.
  AddRow(1, 21, true, false);
  AddRow(3, 31, false, true);
  AddRow(4, 34, true, true);
  AddRow(5, 24, false, true);  // the previous ECG couldn't show it
  SetPreviousLeads({1, 2, 3});
  AddRow(6, 47, true, false);  // these two stand for each other
  AddRow(7, 56, false, true);
  rules_.statements[47].RelatedGroup = rules_.statements[56].RelatedGroup = 1;
  rules_.order.RelatedStatements[1][1] = 47;
  rules_.order.RelatedStatements[1][2] = 56;
  AddRow(8, 59, true, true);  // an extra condition makes it news
  rules_.change_table.ExtraConditionKinds[8][2] = always_.kind;
  rules_.change_table.ExtraConditionNumbers[8][2] = always_.number;
  rules_.change_table.Levels[8][2] = 5;
  rules_.change_table.Levels[1][3] = 1;
  // No statement has this number, so the row must be skipped.
  rules_.change_table.Statement[9] = 1000;
  DynamicsListMode = 1;

  EXPECT_EQ(ReportedChanges(), "-Не регистрируется S21|-Отмеч. появление S31|-Отмеч. появление S59|");
  // Row 3 is reported too but has no level, so the lists hold only rows 1 and 8. ChangeLevel is
  // the higher of their levels 1 and 5.
  EXPECT_EQ(DynamicsLists.DisappearedRows, std::vector{1});
  EXPECT_EQ(DynamicsLists.AppearedRows, std::vector{8});
  EXPECT_EQ(DynamicsFlags.ChangeLevel, 5);
}

TEST_F(EcgComparison, ReportsAFindingThatHasShrunkAndAMovedTransitionZone) {
  PreviousStatementRule& rule = rules_.previous_statement_rules[1];
  rule.Number = 1;
  String_ToByteArray("load", rule.Phrase);
  // Entry 1 stays empty, so the rule must also work from its second entry. Statement 30 was only
  // doubtful before, which is enough for the phrase.
  rule.Statements[2] = 30;
  rule.ConditionKinds[2] = always_.kind;
  rule.ConditionNumbers[2] = always_.number;
  PreviousConclusionCodeRecord.Statuses[30] = StatementStatus::kDoubtful;
  // Its own fact is false, so S114 can only come from the transition zone, which moves from 2 to 4
  // while R falls in V2 and S grows in V4.
  AddChangeStatement(114, rules_.AddFact(false), 0);
  PreviousEcgResult.RecordCodes[EcgRecordCode::kTransitionZone] = 2;
  EcgResult.RecordCodes[EcgRecordCode::kTransitionZone] = 4;
  Set(kLeadV2, EcgParameter::kR, 10, 3);
  Set(kLeadV4, EcgParameter::kS, 3, 10);
  EXPECT_EQ(ReportedChanges(), "-Снизилась load||1|-S114||0|");
}

TEST_F(EcgComparison, ListsItsOwnStatementsWhereBothEcgsShowTheRegion) {
  SetPreviousLeads({1, 2, 3, 4, 5, 6});
  const RuleReference st_moved = rules_.AddChange(
      {.a = EcgParameter::kSt, .relation = kDiffersBy, .limit = 0.3F, .leads = InSome(1, {kLeadII, kLeadIII})});
  // Moves by 0.45, above the limit of 0.3. Lead III moves as far but doesn't count, and one of the
  // two leads is enough for the rule.
  Set(kLeadII, EcgParameter::kSt, 2, 2.45F);
  Set(kLeadIII, EcgParameter::kSt, 3, 3.45F);  // too little for so high an ST
  AddChangeStatement(68, st_moved, HeartRegion::kInferior, 5);
  AddChangeStatement(75, st_moved, HeartRegion::kInferior);
  // This statement and the next rest on a fact that is true, so only the leads missing from the
  // previous ECG keep them out.
  AddChangeStatement(84, always_, HeartRegion::kAnteroseptal);
  AddChangeStatement(72, always_, HeartRegion::kApical);

  EXPECT_EQ(ReportedChanges(), "|1|-S68||0|");
  EXPECT_EQ(ConclusionCodes[0], 5);
  EXPECT_EQ(DynamicsFlags.ChangedLeads[kLeadII], 1);
  EXPECT_EQ(DynamicsFlags.ChangedLeads[kLeadIII], 0);
}

}  // namespace
}  // namespace ecg
