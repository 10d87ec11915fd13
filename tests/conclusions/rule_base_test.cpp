/*
 * Checks that the rule files are loaded and applied as a whole, and that damaged ones do no harm.
 * The fixture builds rules in memory, turns them into file contents, and Conclude loads these and
 * runs all conclusion rules on a blank recording. The tests then remove, cut, overwrite or
 * randomize files and look at the record counts, the log and the status of statement 24. The last
 * two use rules that refer to themselves or branch so widely that evaluation and explanation have
 * to be bounded.
 */
#include "conclusions/rule_base.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <random>

#include "conclusions/compared_ecgs.h"
#include "conclusions/conclusion_codes.h"
#include "conclusions/conclusion_pass.h"
#include "conclusions/rule_engine_fixture.h"
#include "recording/conclusion_text.h"
#include "recording/processing_options.h"
#include "support/test_log.h"
#include "support/working_directory.h"

namespace ecg::test_rules {
namespace {

using Files = std::map<std::string, std::string>;

class RuleFiles : public RuleEngineTest {
 protected:
  /// Something in every file; statement 24 is stated.
  void AddOneOfEach() {
    const PairDraft pair{.a = EcgParameter::kR, .b = EcgParameter::kS, .relation = kAtLeast};
    // With no values listed, kNoneOfValues is met by a blank recording, so this term holds without
    // any data.
    const auto code = rules_.AddCode({.code = EcgLeadCode::kT, .sense = kNoneOfValues});
    const auto rule = rules_.AddRule(
        {.terms = {code, rules_.AddFact(true), rules_.AddParameterPair(pair), rules_.AddLeadPair(pair)}});
    // Statement 24 hangs on a chain: sub-rule, rule and four conditions of different kinds. Losing
    // a link of it shows in the status.
    rules_.AddStatement({.number = kRightBundleBranchBlockStatement,
                         .slots = {{rules_.AddSubRule({.references = {rule}})}},
                         .variants = {rules_.AddVariant({.phrases = {{"phrase"}}})},
                         .explained = true});
    rules_.comment_lines = {"comment"};
    // The same kinds of elements follow for the comparison, so that its two counts are filled as
    // well.
    rules_.BeginComparison();
    rules_.AddSubRule(
        {.references = {rules_.AddRule({.terms = {rules_.AddChange(pair), rules_.AddStatementChange({})}})}});
    rules_.previous_statement_rules[1].Number = 1;
  }

  /// Loads and applies the files as the start of a recording does, and returns the status of statement 24.
  static int Conclude(const Files& files, int ecg = EcgChoice::kSingle) {
    // The reset comes first because the selector and the leads set next are part of what the rules
    // are applied to.
    ResetRecordedData();
    EcgSelector = ecg;
    SetRecordLeads();
    LoadRuleFiles(files);
    ApplyConclusionRules();
    return ConclusionState.StatementStatus[kRightBundleBranchBlockStatement];
  }

  // Gives eleven counts for the rules of a single ECG, then two for the comparison.
  static std::string Counts() { return Row(RuleCounts) + " / " + Row(DynamicsRuleCounts); }
};

// Loading goes on with the next group after a missing file. Without us3.dta the first two counts
// survive, the next six are 0, and the last three and the comparison are untouched. Without
// ust.dta the statement is still stated, as only a count that it doesn't need is lost. The count
// 24 comes from the highest statement number, not from the number of statements added.
TEST_F(RuleFiles, AMissingOneEndsItsGroup) {
  const struct {
    const char* missing;
    std::string counts;
    const char* log;
    bool stated;
  } cases[] = {
      {"usd.tmp", "1 1 1 1 1 1 24 1 1 1 1 / 1 1", "us1.dta loaded", true},
      {"us0.dta", "0 0 0 0 0 0 0 0 1 1 1 / 1 1", "us0.dta NOT loaded", false},
      {"us3.dta", "1 1 0 0 0 0 0 0 1 1 1 / 1 1", "us3.dta NOT loaded", false},
      {"usp.dta", "1 1 1 1 1 1 0 0 1 1 1 / 1 1", "usp.dta NOT loaded", false},
      {"ust.dta", "1 1 1 1 1 1 24 0 1 1 1 / 1 1", "ust.dta NOT loaded", true},
      {"ud0.dta", "1 1 1 1 1 1 24 1 1 1 1 / 0 0", "us1.dta loaded", true},
      {"ud10.dta", "1 1 1 1 1 1 24 1 1 0 0 / 1 1", "us1.dta loaded", true},
  };
  AddOneOfEach();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.missing);
    const WorkingDirectory directory;
    const TestLog log(directory);
    Files files = rules_.Files();
    files.erase(c.missing);
    EXPECT_EQ(Conclude(files), c.stated ? StatementStatus::kStated : StatementStatus::kNotFound);
    EXPECT_EQ(Counts(), c.counts);
    // The message has to stand in the first line of the log. If it is absent, find returns the
    // largest value and the comparison fails.
    EXPECT_LT(log.Text().find(c.log), log.Text().find('\n')) << log.Text();
  }
}

TEST_F(RuleFiles, TheStateFileIsMadeAndNothingOfItStays) {
  const WorkingDirectory directory;
  const TestLog log(directory);
  RuleDirectory = directory.Path() + "us";
  rules_.WriteTo(RuleDirectory);
  LoadRules();
  EXPECT_TRUE(directory.Has("us/uss.tmp"));
  EXPECT_FALSE(directory.Has("us/usd.tmp"));

  // Both files now hold old content longer than a few records; none of it may show up in the
  // statuses or the rule set after loading.
  for (const char* name : {"us/uss.tmp", "us/usd.tmp"}) directory.Write(name, std::string(3000, '\4'));
  LoadRules();
  EXPECT_EQ(std::ranges::count(ConclusionState.StatementStatus, 0), kMaxStatements);
  EXPECT_EQ(RuleSetMode, RuleSet::kOneEcg);
  EXPECT_EQ(log.Text().find("NOT"), std::string::npos);

  directory.Remove("us/uss.tmp");
  // A directory with the name of the state file keeps the file from being made, which the log
  // reports under the name uss.dta.
  std::filesystem::create_directory(RuleDirectory + "/uss.tmp");
  LoadRules();
  EXPECT_NE(log.Text().find("uss.dta NOT loaded"), std::string::npos);
}

TEST_F(RuleFiles, RecordsAreCountedToTheNearestAndUpToTheCapacity) {
  Files files = rules_.Files();
  // A record has 140 bytes, and halves go to the even number: 70 bytes give 0 records, 210 give 2
  // and 350 give 2 again, while one byte more gives 3. The last size holds 32,769 records, more
  // than a signed 16-bit number can count, and is limited to 230.
  for (const auto& [bytes, count] : {std::pair{70U, 0}, {210U, 2}, {350U, 2}, {351U, 3}, {140U * 32'769, 230}}) {
    files["us1.dta"] = std::string(bytes, '\1');
    Conclude(files);
    EXPECT_EQ(RuleCounts[ConditionKind::kCode], count) << bytes;
    // At 210 bytes the second record is counted though only half of it is there, so its last
    // tested lead is still 0.
    EXPECT_EQ(CodeConditions[2].Scope.TestedLeads[12] != 0, bytes >= 280) << bytes;
    // The half record at 350 bytes isn't counted, and nothing of it may remain in the table.
    EXPECT_EQ(CodeConditions[3].Number != 0, count >= 3) << bytes;
  }
}

TEST_F(RuleFiles, CommentLinesEndInEitherWay) {
  Files files = rules_.Files();
  files["ust.dta"] = "one\r\n\r\nthree\n" + std::string(11, '\n') + "last\nmore";
  LoadRuleFiles(files);
  EXPECT_EQ(RuleCommentLines[1] + RuleCommentLines[2] + RuleCommentLines[3] + RuleCommentLines[15], "onethreelast");
}

// The statement rests on a fact that is false. This matters because a rule without terms holds, so
// a cut that merely lost the terms would make the statement appear.
TEST_F(RuleFiles, CutOnesStateNothingFalse) {
  rules_.AddStatement(
      {.number = kRightBundleBranchBlockStatement, .slots = {{rules_.AddRule({.terms = {rules_.AddFact(false)}})}}});
  for (const auto& [name, bytes] : rules_.Files()) {
    for (const std::size_t size : {std::size_t{0}, bytes.size() / 2, bytes.size() * 2 / 3}) {
      Files files = rules_.Files();
      files[name].resize(size);
      EXPECT_EQ(Conclude(files), StatementStatus::kNotFound) << name << " " << size;
    }
  }
}

TEST_F(RuleFiles, ARecordWithAnImpossibleNumberIsPassedOver) {
  AddOneOfEach();
  for (const char* name : {"us1.dta", "us2.dta", "us3.dta", "us4.dta", "us5.dta", "us6.dta"}) {
    Files files = rules_.Files();
    // The number is stored with its lowest byte first, so setting the third byte adds 65536. Read
    // as 16 bits it would look like the valid number 1.
    files[name][2] = 1;  // 65537
    EXPECT_EQ(Conclude(files), StatementStatus::kNotFound) << name;
  }
}

TEST_F(RuleFiles, RandomBytesDoNoHarm) {
  AddOneOfEach();
  // Each file gets its own seed, so the bytes differ between files but are the same in every run.
  for (unsigned seed = 0; const auto& [name, bytes] : rules_.Files()) {
    Files files = rules_.Files();
    files[name] = RandomBytes(300'000, ++seed);
    // Choosing the second ECG of a pair makes the rules of the comparison run too.
    EXPECT_NO_THROW(Conclude(files, EcgChoice::kSecondOfPair)) << name;
  }
}

/// Records with possible numbers, in which most fields are small and so lead somewhere.
template <class Record>
void FillAtRandom(std::map<int, Record>& records, std::mt19937& random, std::size_t first_field = 4) {
  for (int place = 1; place <= 12; ++place) {
    std::string bytes = RandomBytes(sizeof(Record), random());
    for (std::size_t at = first_field; at + 4 <= bytes.size(); at += 4) {
      // Gives -1 to 12, so a field may name one of the twelve places, nothing at all, or a
      // negative number. About one field in sixteen keeps its random bytes.
      const int small = static_cast<int>(random() % 14) - 1;
      if (random() % 16 != 0) std::memcpy(&bytes[at], &small, 4);
    }
    std::memcpy(static_cast<void*>(&records[place]), bytes.data(), bytes.size());
    // The number is set after the copy, which would overwrite it. About one record in eight gets a
    // number from 0 to 129 that needn't fit its place.
    records[place].Number = random() % 8 != 0 ? place : static_cast<int>(random() % 130);
  }
}

TEST_F(RuleFiles, RandomRulesDoNoHarm) {
  // The fixed seed makes a failing round repeatable.
  std::mt19937 random(1);
  for (int round = 0; round < 40; ++round) {
    rules_ = {};
    FillAtRandom(rules_.codes, random);
    FillAtRandom(rules_.parameters, random);
    FillAtRandom(rules_.parameter_pairs, random);
    FillAtRandom(rules_.lead_pairs, random);
    FillAtRandom(rules_.changes, random);
    FillAtRandom(rules_.statement_changes, random);
    FillAtRandom(rules_.variants, random);
    FillAtRandom(rules_.rules[RuleSet::kOneEcg], random);
    FillAtRandom(rules_.sub_rules[RuleSet::kOneEcg], random, offsetof(SubRule, Group));
    FillAtRandom(rules_.statements, random, offsetof(Statement, SlotKinds));
    for (const int kind : {ConditionKind::kRule, ConditionKind::kSubRule, ConditionKind::kStatement}) {
      // A negative entry selects the kind for the numbers that follow. They run to 13, one more
      // than the places filled above.
      rules_.programs[RuleSet::kOneEcg].push_back(-kind);
      for (int place = 1; place <= 13; ++place) rules_.programs[RuleSet::kOneEcg].push_back(place);
    }
    for (auto& [place, statement] : rules_.statements) {
      // Some fields are set to plausible values after the random fill, so that enough statements
      // are found and listed to reach the later stages.
      rules_.sub_rules[RuleSet::kOneEcg][place].RequiredCount = place % 4;
      rules_.order.StatementOrder[place] = place;
      statement.ListingSwitch = 1;
      statement.UrgencyClass = place % 10;
      statement.StatementClass = place % 3;
      // Gives -3 for place 1, 0 for place 2 and 140 for place 12, so negative, empty and large
      // statement numbers all occur.
      rules_.change_table.Statement[place] = place * place - 4;
    }
    rules_.rules[RuleSet::kComparison] = rules_.rules[RuleSet::kOneEcg];
    rules_.sub_rules[RuleSet::kComparison] = rules_.sub_rules[RuleSet::kOneEcg];
    rules_.programs[RuleSet::kComparison] = rules_.programs[RuleSet::kOneEcg];
    EXPECT_NO_THROW(Conclude(rules_.Files(), EcgChoice::kSecondOfPair)) << round;
    EXPECT_GE(ConclusionCodes[0], 1) << round;  // the last thing that the rules set
  }
}

// Each rule names the circle five times, so without a bound the work would multiply by five at
// every level of nesting. With three such rules the sound statement is still reached; with 1000 it
// is no longer stated, but the run ends and the loop is reported in both cases.
TEST_F(RuleFiles, CircularRulesEndAndLeaveTheOthersAlone) {
  const std::vector<int> leads{1, 3, 5, 6, 7, 8, 9, 2, 4, 10, 11, 12};
  for (const Leads& mode : {InLeadOfRule(), InReciprocal(1)}) {
    for (const int circular_rules : {3, 1000}) {
      rules_ = {};
      const RuleReference circle{ConditionKind::kRule, 1};
      const std::vector<Term> terms(5, circle);
      rules_.AddRule({.terms = terms, .leads = mode});
      RuleReference endless;
      for (int i = 0; i < circular_rules; ++i) endless = rules_.AddRule({.terms = terms, .leads = InSome(1, leads)});
      const auto sound = rules_.AddRule({.terms = {rules_.AddRule({.leads = InLeadOfRule()})}});
      rules_.AddStatement({.number = kLeftBundleBranchBlockStatement, .slots = {{endless}}});
      // Only its explanation looks behind the empty reference.
      const auto explained = rules_.AddRule({.terms = {rules_.AddFact(true), RuleReference{}, circle}});
      // The first term is true and the empty reference ends the evaluation, so this statement
      // holds and its explanation is written.
      rules_.AddStatement({.number = 2, .slots = {{explained}}, .explained = true});
      rules_.AddStatement({.number = kRightBundleBranchBlockStatement, .slots = {{sound}}});

      const int status = Conclude(rules_.Files());
      EXPECT_EQ(ConclusionState.StatementStatus[kLeftBundleBranchBlockStatement], StatementStatus::kNotFound);
      EXPECT_EQ(status, circular_rules == 3 ? StatementStatus::kStated : StatementStatus::kNotFound);
      EXPECT_NE(ReportSoFar().find("зацикливание STEKa"), std::string::npos);
    }
  }
}

// Eight levels of five references lead to 5^8 = 390,625 ends with ten statements each, for every
// one of fifty statements. The list of conclusions has to stay below 60,000 entries all the same.
TEST_F(RuleFiles, AnEndlessExplanationDoesNotFillTheMemory) {
  RuleReference tree = rules_.AddStatementChange({.statements = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}});
  for (int level = 0; level < 8; ++level) {
    tree = rules_.AddRule({.terms = std::vector<Term>(5, tree), .leads = InLeadOfRule()});
  }
  const auto yes = rules_.AddFact(true);
  for (int number = 1; number <= 50; ++number) {
    // The tree stands behind an empty reference, so the rule holds at once and only the
    // explanation meets the tree.
    const auto rule = rules_.AddRule({.terms = {yes, RuleReference{}, tree}});
    rules_.AddStatement({.number = number, .text = " ", .slots = {{rule}}, .explained = true});
  }
  EXPECT_EQ(Conclude(rules_.Files()), StatementStatus::kStated);
  EXPECT_LT(ConclLists[ONEECG].size(), 60'000U);
}

}  // namespace
}  // namespace ecg::test_rules
