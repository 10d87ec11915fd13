/*
 * Builds a rule base in memory from drafts and turns it into the files that LoadRules reads. Each
 * Add method fills a numbered record and returns a reference to it, by which later drafts name it;
 * so an element is added before those that refer to it. Rules, sub-rules and statements also get a
 * step in the program of the current rule set, in the order of their adding. Files lays all
 * records out as bytes, and Load or WriteTo passes them on.
 */
#include "support/rule_base_builder.h"

#include <filesystem>
#include <fstream>

#include "conclusions/rule_base.h"
#include "recording/conclusion_text.h"
#include "recording/ecg_result.h"
#include "recording/lead_list.h"
#include "recording/processing_options.h"
#include "support/working_directory.h"

namespace ecg::test_rules {
namespace {

// Number 0 asks for the number after the highest one: with records 1 and 7 that is 8. A number
// that is already taken has its record replaced by a blank one. The returned reference stays valid
// when more records follow, since a std::map doesn't move its elements.
template <class Record>
Record& NewRecord(std::map<int, Record>& records, int number) {
  if (number == 0) number = records.empty() ? 1 : records.rbegin()->first + 1;
  Record& record = records[number] = Record{};
  record.Number = number;
  return record;
}

// The tables count from 1, so place 0 is left alone and a table needs one place more than there
// are values.
void SetList(auto& table, const std::vector<int>& values) {
  for (int i = 0; const int value : values) table[++i] = value;
}

// The same leads go into both lists; the mode and the count come from the draft as they are.
LeadScope ScopeOf(const Leads& leads) {
  LeadScope scope{};
  scope.LeadMode = leads.mode;
  scope.LeadCount = leads.count;
  SetList(scope.ListedLeads, leads.list);
  SetList(scope.TestedLeads, leads.list);
  return scope;
}

// Fills what the conditions on two values have in common. The callers add the values themselves,
// and the scope or the rows.
template <class Record>
Record& NewPair(std::map<int, Record>& records, const PairDraft& draft) {
  Record& record = NewRecord(records, draft.number);
  record.Pass = draft.pass;
  record.Comparison.Operation = draft.operation;
  record.Comparison.Relation = draft.relation;
  record.Comparison.Limit1 = draft.limit;
  record.Comparison.Limit2 = draft.tolerance;
  return record;
}

// The three tables belong together place by place: i is raised at the first of them and kept for
// the other two.
void SetTerms(auto& kinds, auto& numbers, auto& negations, const std::vector<Term>& terms) {
  for (int i = 0; const Term& term : terms) {
    kinds[++i] = term.element.kind;
    numbers[i] = term.element.number;
    negations[i] = term.negated;
  }
}

void SetExceptions(auto& kinds, auto& numbers, auto& reservations, const std::vector<ExceptionDraft>& exceptions) {
  for (int i = 0; const ExceptionDraft& exception : exceptions) {
    kinds[++i] = exception.element.kind;
    numbers[i] = exception.element.number;
    reservations[i] = exception.only_doubt;
  }
}

// A record's place in the file follows from its number: number n starts at (n - 1) times the
// record size, so numbers must be at least 1. With records 1 and 4 of 100 bytes each, bytes 100 to
// 299 are zero and record 4 starts at 300. The map goes through them in rising order, so resize
// never cuts off what has been written.
template <class Record>
std::string FileOf(const std::map<int, Record>& records) {
  std::string bytes;
  for (const auto& [place, record] : records) {
    bytes.resize(static_cast<std::size_t>(place - 1) * sizeof record);
    bytes += BytesOf(record);
  }
  return bytes;
}

// A program has a fixed size; the places behind the last step stay 0.
std::string FileOf(const std::vector<int>& steps) {
  RuleProgram program{};
  SetList(program, steps);
  return BytesOf(program);
}

void WriteFiles(const std::string& directory, const std::map<std::string, std::string>& files) {
  std::filesystem::create_directories(directory);
  // The stream is a temporary, so each file is closed before the next one is opened. LoadRuleFiles
  // passes a directory that already ends in a slash, and a doubled one does no harm in a path.
  for (const auto& [name, bytes] : files) std::ofstream(directory + "/" + name, std::ios::binary) << bytes;
}

}  // namespace

RuleReference RuleBaseBuilder::AddCode(const CodeDraft& draft) {
  CodeCondition& record = NewRecord(codes, draft.number);
  record.Pass = draft.pass;
  record.Code = draft.code;
  SetList(record.Values, draft.values);
  record.Sense = draft.sense;
  record.Scope = ScopeOf(draft.leads);
  // A condition gets no step in the program; it counts through the elements that refer to it.
  return {ConditionKind::kCode, record.Number};
}

RuleReference RuleBaseBuilder::AddParameter(const ParameterDraft& draft) {
  ParameterCondition& record = NewRecord(parameters, draft.number);
  record.Pass = draft.pass;
  record.Parameter = draft.parameter;
  record.Relation = draft.relation;
  record.Limit1 = draft.limit;
  record.Limit2 = draft.tolerance;
  record.Scope = ScopeOf(draft.leads);
  return {ConditionKind::kParameter, record.Number};
}

// Compares the age with 1000, which no patient reaches: "below" makes a condition that holds,
// "above" one that doesn't. This gives rules a known input without any measured value.
RuleReference RuleBaseBuilder::AddFact(bool holds, int number) {
  return AddParameter(
      {.number = number, .parameter = EcgParameter::kAge, .relation = holds ? kBelow : kAbove, .limit = 1000});
}

RuleReference RuleBaseBuilder::AddParameterPair(const PairDraft& draft) {
  ParameterPairCondition& record = NewPair(parameter_pairs, draft);
  record.ParameterA = draft.a;
  record.ParameterB = draft.b;
  record.Scope = ScopeOf(draft.leads);
  return {ConditionKind::kParameterPair, record.Number};
}

// Has no scope of leads, unlike the other two pairs: the rows say where each of the two values
// comes from.
RuleReference RuleBaseBuilder::AddLeadPair(const PairDraft& draft) {
  LeadPairCondition& record = NewPair(lead_pairs, draft);
  record.ParameterA = draft.a;
  record.ParameterB = draft.b;
  record.RowA = draft.row_a;
  record.RowB = draft.row_b;
  return {ConditionKind::kLeadPair, record.Number};
}

// The draft's a is the parameter of the current ECG and b that of the previous one.
RuleReference RuleBaseBuilder::AddChange(const PairDraft& draft) {
  ChangeCondition& record = NewPair(changes, draft);
  record.Parameter = draft.a;
  record.PreviousParameter = draft.b;
  record.Scope = ScopeOf(draft.leads);
  return {ConditionKind::kChange, record.Number};
}

RuleReference RuleBaseBuilder::AddStatementChange(const StatementChangeDraft& draft) {
  StatementChangeCondition& record = NewRecord(statement_changes, draft.number);
  record.Test = draft.test;
  SetList(record.Statements, draft.statements);
  // The record's flag is the reverse of the draft's: 0 stands for the previous ECG.
  record.Source = !draft.in_previous_ecg;
  // Naming a group is enough to switch the test of groups on.
  record.GroupTest = !draft.groups.empty();
  SetList(record.Groups, draft.groups);
  return {ConditionKind::kStatementChange, record.Number};
}

RuleReference RuleBaseBuilder::AddRule(const RuleDraft& draft) {
  // Rules are numbered separately in each rule set, so rule 1 of one set and rule 1 of the other
  // are different records.
  Rule& record = NewRecord(rules[rule_set_], draft.number);
  record.Pass = 1;
  record.Combination = draft.combination;
  SetTerms(record.ReferenceKinds, record.ReferenceNumbers, record.Negations, draft.terms);
  record.Scope = ScopeOf(draft.leads);
  record.CommentLine = draft.comment_line;
  const RuleReference rule{ConditionKind::kRule, record.Number};
  // A rule with one of these lead modes gets no step of its own. It has to be named by another
  // element to have an effect.
  const bool serves_others = draft.leads.mode == LeadMode::kLeadOfRule || draft.leads.mode == LeadMode::kSomeReciprocal;
  return serves_others ? rule : AddToProgram(rule);
}

RuleReference RuleBaseBuilder::AddSubRule(const SubRuleDraft& draft) {
  SubRule& record = NewRecord(sub_rules[rule_set_], draft.number);
  record.RequiredCount = draft.required;
  // Kind and number share a place, so the references can mix conditions and rules.
  for (int i = 0; const RuleReference& reference : draft.references) {
    record.ReferenceKinds[++i] = reference.kind;
    record.ReferenceNumbers[i] = reference.number;
  }
  return AddToProgram({ConditionKind::kSubRule, record.Number});
}

RuleReference RuleBaseBuilder::AddStatement(const StatementDraft& draft) {
  Statement& record = NewRecord(statements, draft.number);
  String_ToByteArray(draft.text, record.StatementText);
  String_ToByteArray(draft.code, record.StatementCode);
  // Each slot has its own row of exceptions; those of the whole statement are set after the loop.
  for (int i = 0; const SlotDraft& slot : draft.slots) {
    record.SlotKinds[++i] = slot.element.kind;
    record.SlotNumbers[i] = slot.element.number;
    record.SlotGroups[i] = slot.group;
    record.SlotReservations[i] = slot.doubtful;
    SetExceptions(record.SlotExceptionKinds[i], record.SlotExceptionNumbers[i], record.SlotExceptionReservations[i],
                  slot.exceptions);
  }
  SetExceptions(record.ExceptionKinds, record.ExceptionNumbers, record.ExceptionReservations, draft.exceptions);
  // Just the number is stored, so each of these references must come from AddVariant.
  for (int i = 0; const RuleReference& variant : draft.variants) record.VariantConditions[++i] = variant.number;
  record.UrgencyClass = draft.urgency;
  record.StatementClass = draft.statement_class;
  record.Area = draft.area;
  record.ListingSwitch = draft.explained;
  // The order is that of adding, whatever the numbers are: statements 5 and then 2 are listed as
  // 5, 2.
  order.StatementOrder[++ordered_statements_] = record.Number;
  return AddToProgram({ConditionKind::kStatement, record.Number});
}

RuleReference RuleBaseBuilder::AddVariant(const VariantDraft& draft) {
  VariantCondition& record = NewRecord(variants, draft.number);
  record.Placement = draft.placement;
  // Variants of both rule sets share one table, so each record has to say to which set its
  // conditions belong.
  record.RuleSet = rule_set_;
  for (int i = 0; const PhraseDraft& phrase : draft.phrases) {
    // Raises i for the whole phrase: its terms below go into the row with the same number as its
    // text.
    String_ToByteArray(phrase.text, record.PhraseTexts[++i]);
    SetTerms(record.ConditionKinds[i], record.ConditionNumbers[i], record.ConditionPolarities[i], phrase.terms);
  }
  return {ConditionKind::kVariant, record.Number};
}

// A negative step announces the kind of the numbers behind it, and is written just when the kind
// changes. After a sub-rule, adding rules 1 and 2 and then statement 1 appends -kRule, 1, 2,
// -kStatement, 1. The last kind is kept per rule set, so that switching between the sets doesn't
// disturb either program.
RuleReference RuleBaseBuilder::AddToProgram(RuleReference element) {
  if (element.kind != kind_of_steps_[rule_set_]) programs[rule_set_].push_back(-element.kind);
  kind_of_steps_[rule_set_] = element.kind;
  programs[rule_set_].push_back(element.number);
  return element;
}

std::map<std::string, std::string> RuleBaseBuilder::Files() const {
  std::string comments;
  for (const std::string& line : comment_lines) comments += Utf8ToCp1251(line) + "\r\n";
  // Programs, rules and sub-rules have a file for each rule set, while statements and variants are
  // written once for both. A table without records gives an empty file, so that each name is
  // present.
  return {{"us0.dta", FileOf(programs[RuleSet::kOneEcg])},
          {"us1.dta", FileOf(codes)},
          {"us2.dta", FileOf(parameters)},
          {"us3.dta", FileOf(parameter_pairs)},
          {"us4.dta", FileOf(lead_pairs)},
          {"us5.dta", FileOf(rules[RuleSet::kOneEcg])},
          {"us6.dta", FileOf(sub_rules[RuleSet::kOneEcg])},
          {"us7.dta", FileOf(statements)},
          {"us8.dta", FileOf(variants)},
          {"usp.dta", BytesOf(order)},
          {"ust.dta", comments},
          {"ud0.dta", FileOf(programs[RuleSet::kComparison])},
          {"ud5.dta", FileOf(rules[RuleSet::kComparison])},
          {"ud6.dta", FileOf(sub_rules[RuleSet::kComparison])},
          {"ud9.dta", FileOf(changes)},
          {"ud10.dta", FileOf(statement_changes)},
          {"ud91.dta", FileOf(previous_statement_rules)},
          {"ud92.dta", BytesOf(change_table)}};
}

void RuleBaseBuilder::WriteTo(const std::string& directory) const { WriteFiles(directory, Files()); }

void RuleBaseBuilder::Load() const { LoadRuleFiles(Files()); }

// LoadRules takes no path, so RuleDirectory must be set and the files written before it is called.
// RuleDirectory still holds this path afterwards.
void LoadRuleFiles(const std::map<std::string, std::string>& files) {
  const WorkingDirectory directory;
  RuleDirectory = directory.Path() + "us/";
  WriteFiles(RuleDirectory, files);
  LoadRules();
}

// LeadList isn't cleared, so places behind the new leads keep their old values and the counts tell
// how many are valid.
void SetRecordLeads(const std::vector<int>& leads) {
  SetList(LeadList, leads);
  LeadCount = leads.size();
  RecordLeadCount = leads.size();
}

// Lines "A" and "B" give "A|B". The check for empty text is needed because pop_back on an empty
// string is undefined.
std::string ReportSoFar() {
  std::string report;
  for (const std::string& line : ConclLists[ONEECG]) report += line + "|";
  if (!report.empty()) report.pop_back();
  return report;
}

}  // namespace ecg::test_rules
