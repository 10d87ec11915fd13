/*
 * Turns a kind and number read from a rule file into a table entry, a mark or a set of leads.
 * Marks and leads are looked up only after the existence check has passed, since that check keeps
 * the number inside the table. For rules and sub-rules the answer also depends on RuleSetMode,
 * which selects the tables to search.
 */
#include "conclusions/rule_elements.h"

#include "conclusions/rule_tables.h"

namespace ecg {

// Any mode other than kOneEcg selects the comparison rules. Both sets share RuleMarks and
// ConditionLeads.Rules, so a number found there belongs to whichever set was evaluated last.
Table<Rule, 1, kMaxRules>& RulesInForce() { return RuleSetMode == RuleSet::kOneEcg ? Rules : DynamicsRules; }

Table<SubRule, 1, kMaxSubRules>& SubRulesInForce() {
  return RuleSetMode == RuleSet::kOneEcg ? SubRules : DynamicsSubRules;
}

bool ElementExists(RuleReference reference) {
  // Generic because each kind has its own record type and capacity.
  const auto is_in = [&](auto& table) { return FindElement(table, reference.number) != nullptr; };
  switch (reference.kind) {
    case ConditionKind::kCode:
      return is_in(CodeConditions);
    case ConditionKind::kParameter:
      return is_in(ParameterConditions);
    case ConditionKind::kParameterPair:
      return is_in(ParameterPairConditions);
    case ConditionKind::kLeadPair:
      return is_in(LeadPairConditions);
    case ConditionKind::kRule:
      return is_in(RulesInForce());
    case ConditionKind::kSubRule:
      return is_in(SubRulesInForce());
    case ConditionKind::kStatement:
      return is_in(Statements);
    case ConditionKind::kVariant:
      return is_in(VariantConditions);
    case ConditionKind::kChange:
      return is_in(ChangeConditions);
    case ConditionKind::kStatementChange:
      return is_in(StatementChangeConditions);
    case ConditionKind::kPreviousStatement:
      return is_in(PreviousStatementRules);
    default:
      return false;
  }
}

int MarkOf(RuleReference reference) {
  // Must come before any indexing: rule 1021 exceeds kMaxRules = 1020, so it yields 0 here and
  // never reaches RuleMarks.
  if (!ElementExists(reference)) return 0;
  const int number = reference.number;
  switch (reference.kind) {
    case ConditionKind::kCode:
      return ConclusionState.CodeConditionMarks[number];
    case ConditionKind::kParameter:
      return ConclusionState.ParameterConditionMarks[number];
    case ConditionKind::kParameterPair:
      return ConclusionState.ParameterPairConditionMarks[number];
    case ConditionKind::kLeadPair:
      return ConclusionState.LeadPairConditionMarks[number];
    case ConditionKind::kRule:
      return ConclusionState.RuleMarks[number];
    case ConditionKind::kSubRule:
      return ConclusionState.SubRuleMarks[number];
    case ConditionKind::kStatement:
      // Statements keep a graded status instead of a mark; the comparison reduces it to 1 or 0.
      return ConclusionState.StatementStatus[number] >= StatementStatus::kDoubtful;
    case ConditionKind::kChange:
      return ConclusionState.ChangeConditionMarks[number];
    case ConditionKind::kStatementChange:
      return ConclusionState.StatementChangeMarks[number];
    default:
      return 0;
  }
}

// The pointer leads into the shared ConditionLeads, so writing through it changes what later
// callers see; ConditionLeadsOf hands out a copy.
LeadTriple* FindConditionLeads(RuleReference reference) {
  if (!ElementExists(reference)) return nullptr;
  switch (reference.kind) {
    case ConditionKind::kCode:
      return &ConditionLeads.CodeConditions[reference.number];
    case ConditionKind::kParameter:
      return &ConditionLeads.ParameterConditions[reference.number];
    case ConditionKind::kParameterPair:
      return &ConditionLeads.ParameterPairConditions[reference.number];
    case ConditionKind::kRule:
      return &ConditionLeads.Rules[reference.number];
    case ConditionKind::kChange:
      return &ConditionLeads.ChangeConditions[reference.number];
    default:
      return nullptr;
  }
}

LeadTriple ConditionLeadsOf(RuleReference reference) {
  const LeadTriple* const leads = FindConditionLeads(reference);
  return leads != nullptr ? *leads : LeadTriple{};
}

}  // namespace ecg
