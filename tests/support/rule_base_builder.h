#pragma once

#include <map>
#include <string>
#include <vector>

#include "conclusions/rule_elements.h"
#include "conclusions/rule_records.h"

namespace ecg::test_rules {

// Rule files that can be read in the test that uses them:
//
//     RuleBaseBuilder rules;
//     const auto wide = rules.AddParameter({.parameter = EcgParameter::kQrs, .relation = kAtLeast, .limit = 0.12F});
//     const auto late_r = rules.AddParameter(
//         {.parameter = EcgParameter::kSecondR, .relation = kAbove, .limit = 2, .leads = InSome(1, {kLeadV1,
//         kLeadV2})});
//     rules.AddStatement({.number = 24, .text = "Block", .slots = {{rules.AddRule({.terms = {wide, late_r}})}}});
//     rules.Load();
//
// An element without a number gets the one after the highest of its kind; gaps are empty records. The rule program and
// the order of the statements follow the order of the calls.

inline constexpr int kBelow = ValueRelation::kBelow;
inline constexpr int kAtMost = ValueRelation::kAtMost;
inline constexpr int kAbove = ValueRelation::kAbove;
inline constexpr int kAtLeast = ValueRelation::kAtLeast;
inline constexpr int kDiffersBy = ValueRelation::kDiffersBy;

/// The number by which a condition asks for an EcgRecordCode; an EcgLeadCode is its own.
constexpr int OfRecord(int record_code) { return 15 + record_code; }

/// Where an element has to hold. The leads are both tested and listed.
struct Leads {
  int mode = LeadMode::kRecord;
  int count = 0;
  std::vector<int> list{};
};
inline Leads InLeadOfRule() { return {LeadMode::kLeadOfRule}; }
inline Leads InLead(int lead) { return {LeadMode::kFirst, 0, {lead}}; }
inline Leads InAll(const std::vector<int>& leads) { return {LeadMode::kAllListed, 0, leads}; }
inline Leads InSome(int count, const std::vector<int>& leads) { return {LeadMode::kSomeListed, count, leads}; }
inline Leads InTwo(const std::vector<int>& leads) { return {LeadMode::kTwo, 0, leads}; }
inline Leads InReciprocal(int count) { return {LeadMode::kSomeReciprocal, count}; }

/// A reference that has to hold or, made by Not, to fail.
struct Term {
  Term(RuleReference reference) : element(reference) {}
  RuleReference element;
  bool negated = false;
};
inline Term Not(Term term) {
  term.negated = true;
  return term;
}

struct CodeDraft {
  int number = 0;
  int code = 0;
  std::vector<int> values{};
  int sense = 1;
  Leads leads{};
  int pass = 1;
};

struct ParameterDraft {
  int number = 0;
  int parameter = 0;
  int relation = 0;
  float limit = 0;
  float tolerance = 0;
  Leads leads{};
  int pass = 1;
};

/// For pairs of parameters, pairs of leads (which have rows instead of leads) and changes.
struct PairDraft {
  int number = 0;
  int a = 0;
  int row_a = 0;
  int b = 0;
  int row_b = 0;
  int operation = ValueOperation::kDifference;
  int relation = 0;
  float limit = 0;  ///< or the factor
  float tolerance = 0;
  Leads leads{};
  int pass = 1;
};

struct StatementChangeDraft {
  int number = 0;
  int test = StatementTest::kSomePresent;
  std::vector<int> statements{};
  bool in_previous_ecg = false;
  std::vector<int> groups{};
};

struct RuleDraft {
  int number = 0;
  int combination = RuleCombination::kAnd;
  std::vector<Term> terms{};
  Leads leads{};
  int comment_line = 0;
};

struct SubRuleDraft {
  int number = 0;
  int required = 1;
  std::vector<RuleReference> references{};
};

struct ExceptionDraft {
  RuleReference element{};
  bool only_doubt = false;
};
inline ExceptionDraft Unless(RuleReference element) { return {element, false}; }
inline ExceptionDraft DoubtfulIf(RuleReference element) { return {element, true}; }

struct SlotDraft {
  RuleReference element{};
  int group = 0;
  bool doubtful = false;
  std::vector<ExceptionDraft> exceptions{};
};

struct StatementDraft {
  int number = 0;
  std::string text{};
  std::string code{};
  std::vector<SlotDraft> slots{};
  std::vector<ExceptionDraft> exceptions{};
  std::vector<RuleReference> variants{};
  int urgency = 1;
  int statement_class = 0;
  int area = 0;
  bool explained = false;
};

struct PhraseDraft {
  std::string text{};
  std::vector<Term> terms{};
};

struct VariantDraft {
  int number = 0;
  int placement = PhrasePlacement::kAfterText;
  std::vector<PhraseDraft> phrases{};
};

class RuleBaseBuilder {
 public:
  RuleReference AddCode(const CodeDraft& draft);
  RuleReference AddParameter(const ParameterDraft& draft);
  RuleReference AddParameterPair(const PairDraft& draft);
  RuleReference AddLeadPair(const PairDraft& draft);
  RuleReference AddChange(const PairDraft& draft);
  RuleReference AddStatementChange(const StatementChangeDraft& draft);
  /// A rule that only has a value for the lead of another rule stays out of the program.
  RuleReference AddRule(const RuleDraft& draft);
  RuleReference AddSubRule(const SubRuleDraft& draft);
  RuleReference AddStatement(const StatementDraft& draft);
  RuleReference AddVariant(const VariantDraft& draft);

  /// A new parameter condition that holds, or fails, for any ECG.
  RuleReference AddFact(bool holds, int number = 0);

  /// Rules, sub-rules, variants and steps of the program that are added from now on are those of the comparison.
  void BeginComparison() { rule_set_ = RuleSet::kComparison; }

  /// The contents of all files of the rule base, by name.
  std::map<std::string, std::string> Files() const;
  /// Writes them into a directory, which is made if need be.
  void WriteTo(const std::string& directory) const;
  /// Has LoadRules read them from a temporary directory.
  void Load() const;

  // The records by place, for what the drafts have no word for. Rules, sub-rules and programs by RuleSet.
  std::map<int, CodeCondition> codes;
  std::map<int, ParameterCondition> parameters;
  std::map<int, ParameterPairCondition> parameter_pairs;
  std::map<int, LeadPairCondition> lead_pairs;
  std::map<int, ChangeCondition> changes;
  std::map<int, StatementChangeCondition> statement_changes;
  std::map<int, Rule> rules[2];
  std::map<int, SubRule> sub_rules[2];
  std::vector<int> programs[2];
  std::map<int, Statement> statements;
  std::map<int, VariantCondition> variants;
  std::map<int, PreviousStatementRule> previous_statement_rules;
  StatementOrderFile order{};
  StatementChangeTable change_table{};
  std::vector<std::string> comment_lines;

 private:
  RuleReference AddToProgram(RuleReference element);

  int rule_set_ = RuleSet::kOneEcg;
  int kind_of_steps_[2] = {ConditionKind::kRule, ConditionKind::kRule};
  int ordered_statements_ = 0;
};

/// Has LoadRules read these files, by name, from a temporary directory.
void LoadRuleFiles(const std::map<std::string, std::string>& files);

/// Makes these the leads of the record under analysis.
void SetRecordLeads(const std::vector<int>& leads = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12});

/// The report on one ECG, with "|" for the end of a line.
std::string ReportSoFar();

}  // namespace ecg::test_rules
