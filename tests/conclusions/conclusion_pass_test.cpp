/*
 * Checks the conclusion of a single ECG: the report, the codes with their urgency level, and the
 * text of the codes. Tests add statements whose condition holds through State, then run the pass
 * with Conclude and read the global results. Begin can be called again within a test to start over
 * with another heart rate.
 */
#include "conclusions/conclusion_pass.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "conclusions/conclusion_codes.h"
#include "conclusions/conclusion_state.h"
#include "recording/ecg_result.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/text_tables.h"
#include "recording/working_files.h"
#include "support/rule_base_builder.h"
#include "support/working_directory.h"

namespace ecg {
namespace {

using namespace test_rules;

class ConclusionPass : public testing::Test {
 protected:
  ConclusionPass() { Begin(); }

  // The heart rate is stored twice, in the result and in RecordHeartRate, and both must agree. The
  // reset has to precede them, or it would clear them.
  void Begin(int heart_rate = 70) {
    ResetRecordedData();
    LoadTextTables();
    SetRecordLeads();
    LeadCount = 12;
    EcgResult.Parameters[kRecordRow][EcgParameter::kHeartRate] = heart_rate;
    RecordHeartRate = heart_rate;
    rules_ = {};
    always_ = rules_.AddFact(true);
  }

  /// A statement that is made, with its number as its text and code.
  void State(int number, int urgency, bool doubtful = false, int region = 0, int area = 0) {
    const std::string name = std::to_string(number);
    rules_.AddStatement({.number = number,
                         .text = "S" + name,
                         .code = name,
                         .slots = {{always_, region, doubtful}},
                         .urgency = urgency,
                         .area = area});
  }

  std::string Conclude() {
    rules_.Load();
    ApplyConclusionRules();
    return ReportSoFar();
  }

  // Element 0 is the urgency level; the codes of the statements follow, with zeros behind the
  // last.
  static std::vector<int> Codes() { return {ConclusionCodes.begin(), ConclusionCodes.end()}; }
  static std::string CodeText() { return BufferToString<100>(StatementCodeText); }

  RuleBaseBuilder rules_;
  RuleReference always_;
};

TEST_F(ConclusionPass, AnEcgWithoutFindingsIsNormalUnlessItIsVerySlow) {
  EXPECT_EQ(Conclude(), "2| Норма |1|3|9|");
  EXPECT_EQ(ConclusionCodes[0], 1);
  EXPECT_EQ(CodeText(), "   Норма ");

  Begin(35);
  EXPECT_EQ(Conclude(), "2| Норма |1|2| Cito|3|9|10|3|-Срочно показать врачу |");

  Begin(35);
  // No values are listed, so none can match and the condition holds. It turns the urgent call into
  // plain advice, with level 6.
  rules_.AddCode({.number = 72, .code = OfRecord(EcgRecordCode::kSex), .sense = kNoneOfValues});
  EXPECT_EQ(Conclude(), "2| Норма |1|3|9|10|3|-Показать врачу  |");
  EXPECT_EQ(ConclusionCodes[0], 6);
}

TEST_F(ConclusionPass, ListsStatedThenDoubtfulFindingsThenRemarks) {
  State(64, kRemarkClass);
  State(21, 3, true);
  State(31, 1, true);
  State(34, 2, false, 0, 4);
  State(127, kRemarkClass);  // the last record is no remark
  EXPECT_EQ(Conclude(), "|1|-S34||0|3|" + std::string(25, ' ') + "Исключить ||1|-S21||0||1|-S31||0|3|9||1|S64||0|");
  // Level 3 is the urgency of the doubtful 21, above the 2 of 34. The doubtful 31 with urgency 1
  // is reported but gets no code, and the remark 64 has a code here but not in the text.
  EXPECT_EQ(Codes(), (std::vector{3, 34, 21, 64, 0, 0, 0, 0, 0, 0, 0}));
  EXPECT_EQ(CodeText(), "34,21");
  EXPECT_EQ(AreaUrgency[4], 2);
}

TEST_F(ConclusionPass, WithFewLeadsTheRemarksEndAtTheFirstUnsuitableOne) {
  LeadCount = 3;
  for (const int number : {64, 115, 116, 127}) State(number, kRemarkClass);
  EXPECT_EQ(Conclude(), "3|9||1|S64||0|");
}

TEST_F(ConclusionPass, UrgencyDependsOnTheCircumstances) {
  const struct {
    int statement, urgency;
    bool doubtful;
    int heart_rate, level;
  } cases[] = {
      {96, 3, false, 39, 7}, {96, 3, false, 40, 3},   {46, 5, false, 41, 2}, {46, 5, false, 40, 5},
      {29, 6, false, 39, 3}, {25, 6, false, 70, 2},   {19, 3, true, 70, 6},  {19, 3, false, 70, 3},
      {19, 1, true, 70, 1},  {21, 200, false, 70, 1},
  };
  for (const auto& c : cases) {
    // Each case starts anew, as statements of the case before would change the level.
    Begin(c.heart_rate);
    State(c.statement, c.urgency, c.doubtful, HeartRegion::kInferior);
    Conclude();
    EXPECT_EQ(ConclusionCodes[0], c.level) << c.statement << " at " << c.heart_rate;
  }
}

TEST_F(ConclusionPass, NamesReciprocalChangesBehindTheirCause) {
  State(11, 5, false, HeartRegion::kInferior, 17);
  State(14, 3, false, HeartRegion::kAnteroseptal, 17);
  const std::string report = Conclude();
  EXPECT_TRUE(report.starts_with("|1|-S14") && report.ends_with("|0|1|-Реципрокные изменения |3|9|")) << report;
  // Both statements name area 17, yet the 3 of statement 14 is expected in area 6, and area 9
  // stays empty.
  EXPECT_EQ(AreaUrgency[6], 3);
  EXPECT_EQ(AreaUrgency[9], 0);
}

TEST_F(ConclusionPass, KeepsTenCodesAndPassesOverImpossibleEntriesOfTheOrder) {
  // Makes 14 statements. The two entries replaced below take 74 and 75 out of the order, which
  // leaves 76 to 87. The ten places for codes end at 85, while the text goes on to 87.
  for (int number = 74; number <= 87; ++number) State(number, 2);
  rules_.order.StatementOrder[1] = 70'000;
  rules_.order.StatementOrder[2] = 127;  // has no record
  Conclude();
  EXPECT_EQ(Codes(), (std::vector{2, 76, 77, 78, 79, 80, 81, 82, 83, 84, 85}));
  EXPECT_TRUE(CodeText().ends_with("85,86,87"));
}

TEST_F(ConclusionPass, TestsOnlyTheConditionsAndPhrasesOfOneEcg) {
  for (const int pass : {14, 0, 15}) {
    rules_.AddParameter({.parameter = EcgParameter::kAge, .relation = kBelow, .limit = 1, .pass = pass});
  }
  rules_.AddParameter({.parameter = EcgParameter::kAge, .relation = kBelow, .limit = 1, .leads = InLeadOfRule()});
  rules_.AddVariant({.phrases = {{" "}, {"  "}}});
  rules_.BeginComparison();
  rules_.AddVariant({.phrases = {{"new"}}});
  Conclude();
  const auto& marks = ConclusionState.ParameterConditionMarks;
  // Marks 2 to 5 belong to the four conditions above. Of these only the one with pass 14 is tested
  // here; the others keep 0, though the age is the same for them.
  EXPECT_EQ(std::vector<int>(&marks[2], &marks[6]), (std::vector{1, 0, 0, 0}));
  const auto& phrases = ConclusionState.PhraseMarks;
  // One blank gets no mark, two blanks do, and the phrase added for the comparison isn't tested.
  EXPECT_EQ((std::vector<int>{phrases[1][1], phrases[1][2], phrases[2][1]}), (std::vector{0, 1, 0}));
}

TEST_F(ConclusionPass, SaysNothingOfAPacedEcgOrAfterAFileHasFailed) {
  State(24, 3);
  EcgResult.RecordCodes[EcgRecordCode::kDiagnosis2] = kPacemakerDiagnosis;
  EXPECT_EQ(Conclude(), "");
  // With a pacemaker the statements aren't even evaluated. After the failed file below they are,
  // with status 4, and only the report stays empty.
  EXPECT_EQ(ConclusionState.StatementStatus[24], 0);

  EcgResult.RecordCodes[EcgRecordCode::kDiagnosis2] = 0;
  FileOpenError = kRequiredFileFailed;
  EXPECT_EQ(Conclude(), "");
  EXPECT_EQ(ConclusionState.StatementStatus[24], 4);
}

TEST_F(ConclusionPass, SavesItsStateOnlyWhenAsked) {
  const WorkingDirectory directory;
  RuleDirectory = directory.Path();
  ApplyConclusionRules();
  EXPECT_FALSE(directory.Has("uss.tmp"));
  // The same call now writes both files into RuleDirectory; without the flag the first was absent.
  ConclusionSaveFlag = 1;
  ApplyConclusionRules();
  EXPECT_EQ(directory.Read("uss.tmp").size(), 2532U);
  EXPECT_EQ(directory.Read("usd.tmp").size(), 2532U);
}

}  // namespace
}  // namespace ecg
