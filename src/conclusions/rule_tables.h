#pragma once

#include <string>

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "conclusions/rule_records.h"

namespace ecg {

// The rule base in memory: entry i of a table is record i of its file. Files can hold anything; a table takes no more
// records than it has entries, and no element beyond its count exists.

RECORDED(Table<CodeCondition, 1, kMaxCodeConditions>) CodeConditions;
RECORDED(Table<ParameterCondition, 1, kMaxParameterConditions>) ParameterConditions;
RECORDED(Table<ParameterPairCondition, 1, kMaxParameterPairConditions>) ParameterPairConditions;
RECORDED(Table<LeadPairCondition, 1, kMaxLeadPairConditions>) LeadPairConditions;
RECORDED(Table<Statement, 1, kMaxStatements>) Statements;
RECORDED(Table<VariantCondition, 1, kMaxVariantConditions>) VariantConditions;
/// StatementOrder and RelatedStatements.
RECORDED(StatementOrderFile) StatementOrderRecord;
/// Readable explanations of rules: the first lines of a text file, in code page 1251.
RECORDED(Table<std::string, 1, 15>) RuleCommentLines;

/// The rules of one ECG. A rule of LeadMode::kSomeReciprocal gets its tested leads anew whenever another rule asks for
/// it; nothing else changes after loading.
RECORDED(Table<Rule, 1, kMaxRules>) Rules;
RECORDED(Table<SubRule, 1, kMaxSubRules>) SubRules;

// The comparison with the previous ECG: its own rules, and conditions that only it has.
RECORDED(Table<Rule, 1, kMaxRules>) DynamicsRules;
RECORDED(Table<SubRule, 1, kMaxSubRules>) DynamicsSubRules;
RECORDED(Table<ChangeCondition, 1, kMaxChangeConditions>) ChangeConditions;
RECORDED(Table<StatementChangeCondition, 1, kMaxStatementChangeConditions>) StatementChangeConditions;
RECORDED(Table<PreviousStatementRule, 1, kMaxPreviousStatementRules>) PreviousStatementRules;
RECORDED(StatementChangeTable) ComparisonStatements;

/// Entry 1 is the program for one ECG, entry 2 that of the comparison.
RECORDED(Table<RuleProgram, 1, 2>) RulePrograms;

/// Number of elements by ConditionKind.
RECORDED(Table<SmallInt, 1, kConditionKinds>) RuleCounts;
/// Numbers of DynamicsRules and DynamicsSubRules.
RECORDED(Table<SmallInt, 1, 2>) DynamicsRuleCounts;

/// The RuleSet in force: it decides which rules, sub-rules, program and counts apply.
RECORDED(Byte) RuleSetMode;

}  // namespace ecg
