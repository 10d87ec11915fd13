/*
 * Fills the global rule tables, their counts and the conclusion state from files in RuleDirectory,
 * and resets the flags that an evaluation leaves. Apart from the comment lines, files are copied
 * as raw bytes, so their layout must agree with that in memory. Within a group the first file that
 * fails ends the loading, but the next group is still tried; tables not reached keep what they
 * held. Of the two rule sets, for one ECG and for a comparison, the reset called last decides
 * which is active.
 */
#include "conclusions/rule_base.h"

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

#include "base/diagnostic_log.h"
#include "base/record_file.h"
#include "base/rounding.h"
#include "conclusions/conclusion_state.h"
#include "conclusions/rule_stack.h"
#include "conclusions/rule_tables.h"
#include "recording/processing_options.h"

namespace ecg {
namespace {

// ---- One file

/// Reads the first `size` bytes of a file, or all of a shorter one.
bool ReadBeginning(BinaryFile& file, void* memory, std::size_t size) {
  // A file shorter than asked for is no failure: the memory beyond its end keeps the value it had.
  const std::int64_t present = std::min(file.Size(), static_cast<std::int64_t>(size));
  return file.Read(memory, static_cast<std::size_t>(present)) == IoResult::kOk;
}

// std::type_identity_t keeps Record from being deduced, so every call has to name the layout it
// expects of the file.
template <class Record>
bool LoadRecord(std::string_view name, std::type_identity_t<Record>& record) {
  static_assert(std::is_trivially_copyable_v<Record>);
  BinaryFile file;
  return file.OpenForReading(RulePath(name)) == IoResult::kOk && ReadBeginning(file, &record, sizeof record);
}

/// A last record that is cut short counts when the greater part of it is there.
template <class Record, int Capacity>
bool LoadTable(std::string_view name, Table<Record, 1, Capacity>& table, SmallInt& count) {
  static_assert(std::is_trivially_copyable_v<Record>);
  BinaryFile file;
  if (file.OpenForReading(RulePath(name)) != IoResult::kOk) return false;
  // A file of 2.6 records counts as 3, one of 2.4 as 2, and an exact half goes to the even number.
  // What exceeds Capacity is ignored.
  const int records = RoundHalfEven(std::min<double>(static_cast<double>(file.Size()) / sizeof(Record), Capacity));
  // With 2.6 records this asks for 3, and ReadBeginning cuts that down to the bytes present; the
  // rest of the third record stays as it was.
  if (!ReadBeginning(file, table.begin(), static_cast<std::size_t>(records) * sizeof(Record))) return false;
  // Set only after a successful read, so a failed one leaves the old count.
  count = records;
  return true;
}

bool LoadCommentLines(std::string_view name) {
  constexpr std::int64_t kMostBytes = 65'536;  // far more than the few lines need
  BinaryFile file;
  if (file.OpenForReading(RulePath(name)) != IoResult::kOk) return false;
  std::string bytes(static_cast<std::size_t>(std::min(file.Size(), kMostBytes)), '\0');
  if (!ReadBeginning(file, bytes.data(), bytes.size())) return false;

  std::string_view rest = bytes;
  for (std::string& line : RuleCommentLines) {
    if (rest.empty()) break;
    line = rest.substr(0, rest.find_first_of("\r\n"));
    rest.remove_prefix(line.size());
    // CR, LF or CR LF ends one line, so an empty line in the file also uses up an entry of
    // RuleCommentLines.
    if (rest.starts_with('\r')) rest.remove_prefix(1);
    if (rest.starts_with('\n')) rest.remove_prefix(1);
  }
  return true;
}

// A missing state file is created and counts as loaded; ConclusionState then stays as it is.
bool LoadOrCreateState(std::string_view name) {
  if (IsRegularFile(RulePath(name))) return LoadRecord<ConclusionStateRecord>(name, ConclusionState);
  return BinaryFile().Create(RulePath(name)) == IoResult::kOk;
}

// ---- The groups of files

/// Returns the name under which the log knows the file that ended the loading; empty = all are loaded.
std::string_view LoadFilesOfOneEcg() {
  if (!LoadRecord<RuleProgram>("us0.dta", RulePrograms[1])) return "us0.dta";
  WriteLog("us0.dta loaded");
  if (!LoadTable("us1.dta", CodeConditions, RuleCounts[ConditionKind::kCode])) return "us1.dta";
  WriteLog("us1.dta loaded");
  if (!LoadTable("us2.dta", ParameterConditions, RuleCounts[ConditionKind::kParameter])) return "us2.dta";
  if (!LoadTable("us3.dta", ParameterPairConditions, RuleCounts[ConditionKind::kParameterPair])) return "us3.dta";
  if (!LoadTable("us4.dta", LeadPairConditions, RuleCounts[ConditionKind::kLeadPair])) return "us4.dta";
  if (!LoadTable("us5.dta", Rules, RuleCounts[ConditionKind::kRule])) return "us5.dta";
  if (!LoadTable("us6.dta", SubRules, RuleCounts[ConditionKind::kSubRule])) return "us6.dta";
  if (!LoadRecord<StatementOrderFile>("usp.dta", StatementOrderRecord)) return "usp.dta";
  if (!LoadTable("us7.dta", Statements, RuleCounts[ConditionKind::kStatement])) return "us7.dta";
  if (!LoadCommentLines("ust.dta")) return "ust.dta";
  if (!LoadTable("us8.dta", VariantConditions, RuleCounts[ConditionKind::kVariant])) return "us8.dta";
  if (!LoadOrCreateState("uss.tmp")) return "uss.dta";
  return {};
}

void LoadRuleGroup() {
  const std::string_view failed = LoadFilesOfOneEcg();
  if (!failed.empty()) WriteLog(std::string(failed) + " NOT loaded");
}

void LoadDynamicsRules() {
  ClearDynamicsRuleFlags();
  if (!LoadRecord<RuleProgram>("ud0.dta", RulePrograms[2])) return;
  if (!LoadTable("ud5.dta", DynamicsRules, DynamicsRuleCounts[1])) return;
  LoadTable("ud6.dta", DynamicsSubRules, DynamicsRuleCounts[2]);
}

// Runs even when LoadDynamicsRules has stopped early, and a failure leaves no line of its own in
// the log here.
void LoadDynamicsTables() {
  if (!LoadTable("ud9.dta", ChangeConditions, RuleCounts[ConditionKind::kChange])) return;
  if (!LoadTable("ud10.dta", StatementChangeConditions, RuleCounts[ConditionKind::kStatementChange])) return;
  if (!LoadTable("ud91.dta", PreviousStatementRules, RuleCounts[ConditionKind::kPreviousStatement])) return;
  if (!LoadRecord<StatementChangeTable>("ud92.dta", ComparisonStatements)) return;
  LoadRecord<ConclusionStateRecord>("usd.tmp", ConclusionState);
}

/// Nothing of a saved state survives this.
void SelectRecordRules() {
  ClearRuleFlags();
  LoadRecord<RuleProgram>("us0.dta", RulePrograms[1]);
}

/// What both rule sets keep in the same tables.
void ClearRuleResults() {
  ConclusionState.RuleMarks.Fill(0);
  ConclusionState.SubRuleMarks.Fill(0);
  ConclusionState.PhraseMarks.Fill(0);
  FirstTrueReference.Fill(0);
  ConditionLeads.Rules = {};
  STEK = RuleStack{};
}

}  // namespace

std::string RulePath(std::string_view name) {
  return RuleDirectory + (RuleDirectory.ends_with('/') ? "" : "/") + std::string(name);
}

// The order matters: the second step calls ClearDynamicsRuleFlags, which needs the statement
// classes loaded in the first, and the last step switches from the comparison back to the rules
// for one ECG.
void LoadRules() {
  LoadRuleGroup();
  LoadDynamicsRules();
  LoadDynamicsTables();
  SelectRecordRules();
}

void ClearRuleFlags() {
  RuleSetMode = RuleSet::kOneEcg;
  // The marks in ConclusionState are reset again just below; this call is needed for
  // FirstTrueReference, the leads of the rules and STEK.
  ClearRuleResults();
  ConclusionState = ConclusionStateRecord{};
  SlotStates.Fill(SlotState::kOff);
  GroupMarks.Fill(GroupMark::kOutside);
  ConditionLeads.CodeConditions = {};
  ConditionLeads.ParameterConditions = {};
  ConditionLeads.ParameterPairConditions = {};
}

// Apart from the shared tables, this resets only comparison statements and change conditions.
// Status, slots and groups of the other statements outlast the switch to the comparison.
void ClearDynamicsRuleFlags() {
  RuleSetMode = RuleSet::kComparison;
  ClearRuleResults();
  for (int statement = 1; statement <= kMaxStatements; ++statement) {
    if (Statements[statement].StatementClass != StatementClass::kComparison) continue;
    ConclusionState.StatementStatus[statement] = StatementStatus::kNotFound;
    SlotStates[statement].Fill(SlotState::kOff);
    GroupMarks[statement].Fill(GroupMark::kOutside);
  }
  ConclusionState.ChangeConditionMarks.Fill(0);
  ConclusionState.StatementChangeMarks.Fill(0);
  ConditionLeads.ChangeConditions = {};
}

}  // namespace ecg
