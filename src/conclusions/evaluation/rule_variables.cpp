/*
 * Gives the value of a rule from the elements that it refers to. For each reference that
 * EvalRuleVariables reaches, ValueOf tests the element in the lead at hand, goes to the opposite
 * leads, or takes the mark that the element already has, so such marks must be set before. Rules
 * can refer to rules, and the evaluation then calls itself through FollowReference. On the way it
 * notes FirstTrueReference and, in a comparison, the leads of rules on the whole record.
 */
#include "conclusions/evaluation/rule_variables.h"

#include <algorithm>

#include "conclusions/conclusion_state.h"
#include "conclusions/evaluation/condition_tests.h"
#include "conclusions/evaluation/lead_lists.h"
#include "conclusions/heart_regions.h"
#include "conclusions/rule_stack.h"
#include "conclusions/rule_tables.h"

namespace ecg {
namespace {

/// LeadMode::kRecord for kinds that have none, and for what doesn't exist.
int LeadModeOf(RuleReference reference) {
  if (!ElementExists(reference)) return LeadMode::kRecord;
  switch (reference.kind) {
    case ConditionKind::kCode:
      return CodeConditions[reference.number].Scope.LeadMode;
    case ConditionKind::kParameter:
      return ParameterConditions[reference.number].Scope.LeadMode;
    case ConditionKind::kParameterPair:
      return ParameterPairConditions[reference.number].Scope.LeadMode;
    case ConditionKind::kRule:
      return RulesInForce()[reference.number].Scope.LeadMode;
    case ConditionKind::kChange:
      return ChangeConditions[reference.number].Scope.LeadMode;
    default:
      return LeadMode::kRecord;
  }
}

/// Tests a rule in the leads opposite to one lead. They stay in the rule as its tested leads.
int ValueInReciprocalLeads(Rule& rule, int lead) {
  auto& tested = rule.Scope.TestedLeads;
  // Clears what an earlier lead has left, so that a shorter list, or none, ends in zeros.
  tested.Fill(0);
  if (!HasEntry(ReciprocalLeads, lead)) return 0;
  std::copy(ReciprocalLeads[lead].begin(), ReciprocalLeads[lead].end(), tested.begin());
  if (tested[1] == 0) return 0;
  return EvalLeadListRule(rule.Scope, [&](int opposite) { return EvalRuleVariables(rule, opposite); });
}

int ValueOf(RuleReference reference, int lead) {
  if (FollowsLeadOfRule(reference)) return ValueInLead(reference, lead);
  if (reference.kind == ConditionKind::kRule && LeadModeOf(reference) == LeadMode::kSomeReciprocal) {
    return ValueInReciprocalLeads(RulesInForce()[reference.number], lead);
  }
  return MarkOf(reference);
}

bool KindHasValue(int kind) {
  // A variant lies inside the range but has no value, so in EvalRuleVariables the value before it
  // stays.
  return kind >= ConditionKind::kCode && kind <= ConditionKind::kStatementChange && kind != ConditionKind::kVariant;
}

/// A rule on the whole record has no leads of its own: in a comparison it gets those in which the change was seen.
void GatherLeads(const Rule& rule, RuleReference reference) {
  LeadTriple& leads = ConditionLeads.Rules[rule.Number];
  // New leads go behind those of earlier references, without repeats: 2 in the rule and 2, 5 from
  // the condition give 2, 5. What doesn't fit is dropped.
  Byte* free = std::find(leads.begin(), leads.end(), 0);
  for (const int lead : ConditionLeadsOf(reference)) {
    if (free == leads.end() || lead == 0) break;
    if (std::find(leads.begin(), free, lead) == free) *free++ = lead;
  }
}

}  // namespace

bool FollowsLeadOfRule(RuleReference reference) { return LeadModeOf(reference) == LeadMode::kLeadOfRule; }

// The element must exist. ValueOf comes here after FollowsLeadOfRule, which is false for one that
// doesn't.
int ValueInLead(RuleReference reference, int lead) {
  const int number = reference.number;
  switch (reference.kind) {
    case ConditionKind::kCode:
      return TestCodeCondition(CodeConditions[number], lead);
    case ConditionKind::kParameter:
      return TestParameterCondition(ParameterConditions[number], lead);
    case ConditionKind::kParameterPair:
      return TestParameterPairCondition(ParameterPairConditions[number], lead);
    case ConditionKind::kRule:
      return EvalRuleVariables(RulesInForce()[number], lead);
    case ConditionKind::kChange:
      return TestChangeCondition(ChangeConditions[number], lead);
    default:
      return 0;
  }
}

int EvalRuleVariables(const Rule& rule, int lead, int only_reference) {
  const bool one_is_enough = rule.Combination == RuleCombination::kOr || rule.Combination == RuleCombination::kOneOf;
  // The value when no reference settles it: 0 if a single true one would have been enough, 1 if it
  // takes a false one to fail. A rule without references gets it too.
  const int undecided = one_is_enough ? 0 : 1;
  const bool gathers_leads = RuleSetMode == RuleSet::kComparison && rule.Scope.LeadMode == LeadMode::kRecord;
  const int turns = only_reference == kAllReferences ? rule.ReferenceKinds.kLast : 1;

  int value = 0;  // a reference without a value of its own takes that of the one before it
  for (int turn = 1; turn <= turns && rule.ReferenceKinds[turn] > 0; ++turn) {
    const int i = only_reference == kAllReferences ? turn : only_reference;
    const RuleReference reference = ReferenceOf(rule, i);
    if (reference.kind == ConditionKind::kRule) {
      if (!FollowReference([&] { value = ValueOf(reference, lead); })) return undecided;
    } else if (KindHasValue(reference.kind)) {
      value = ValueOf(reference, lead);
    }

    if (rule.Negations[i] > 0) {
      // A mark of 4 leads becomes 0, and a 0 becomes 1. Negated references gather no leads.
      value = value == 0;
    } else if (value != 0 && gathers_leads) {
      GatherLeads(rule, reference);
    }

    // The value is passed on as it is, so a number of leads survives; the other combinations give
    // 0 or 1.
    if (rule.Combination == RuleCombination::kTheOnly) return value;
    if (one_is_enough && value != 0) {
      FirstTrueReference[rule.Number] = i;
      return 1;
    }
    // The references behind the first 0 are not evaluated and gather no leads.
    if (!one_is_enough && value == 0) return 0;
  }
  return undecided;
}

}  // namespace ecg
