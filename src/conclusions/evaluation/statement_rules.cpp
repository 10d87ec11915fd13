/*
 * Runs the rule program step by step and stores each result as a mark that later steps can read.
 * Rules are tested over their leads, sub-rules count marks, and statements are handed to their own
 * evaluation. The order in the program therefore decides what a step can see.
 */
#include "conclusions/evaluation/statement_rules.h"

#include "conclusions/compared_ecgs.h"
#include "conclusions/conclusion_state.h"
#include "conclusions/evaluation/lead_lists.h"
#include "conclusions/evaluation/rule_variables.h"
#include "conclusions/evaluation/statement_evaluation.h"
#include "conclusions/rule_elements.h"
#include "conclusions/rule_stack.h"
#include "conclusions/rule_tables.h"

namespace ecg {
namespace {

/// The first reference of such a rule is the strong sign of a finding, the second a weak one. A single lead with the
/// strong sign needs the weak one in another lead, unless a lead is missing that might have shown it.
bool HoldsInTwoLeads(const Rule& rule) {
  // With one strong lead and one missing, 1 + 1 > 1 is enough. With one strong lead and none
  // missing, the weak sign is sought in the other leads. Without a strong lead the rule fails,
  // however many are missing.
  constexpr int kStrongSign = 1;
  constexpr int kWeakSign = 2;
  LeadTriple& leads = ConditionLeads.Rules[rule.Number];
  int held = 0;
  int missing = 0;
  const auto note = [&](int lead) {
    // Leads beyond the size of the triple are counted but not kept.
    if (++held <= LeadTriple::kLast) leads[held] = lead;
  };

  for (const int lead : rule.Scope.TestedLeads) {
    if (lead < 1 || lead > kMaxLeads) continue;
    if (!LeadAvailable(lead)) {
      ++missing;
    } else if (EvalRuleVariables(rule, lead, kStrongSign) != 0) {
      note(lead);
    }
  }
  if (held == 0) return false;
  if (held + missing > 1) return true;

  for (const int lead : rule.Scope.TestedLeads) {
    if (lead != leads[1] && RecordHasLead(lead) && EvalRuleVariables(rule, lead, kWeakSign) != 0) note(lead);
  }
  return held > 1;
}

void EvaluateRule(const Rule& rule) {
  BeginRuleWalk();
  int mark = 0;
  if (rule.Scope.LeadMode == LeadMode::kTwo) {
    mark = HoldsInTwoLeads(rule);
  } else {
    mark = EvalLeadListRule(rule.Scope, [&](int lead) { return EvalRuleVariables(rule, lead); });
    KeepFoundLeads(ConditionLeads.Rules[rule.Number]);
  }
  // The walk state was reset at the start of this rule, so a cut noted now arose in it; the result
  // is then discarded as 0.
  ConclusionState.RuleMarks[rule.Number] = STEK.walk_cut == 0 ? mark : 0;
}

/// Four rules don't apply to the lead set that counts aVF apart.
bool IsLeftOutForLeadSet(int rule) {
  return RuleSetMode == RuleSet::kOneEcg && LeadSetCode == kLeadSetWithAvfApart &&
         (rule == 89 || rule == 145 || rule == 197 || rule == 246);
}

void RunStep(int kind, int number) {
  if (!ElementExists({kind, number})) return;
  if (kind == ConditionKind::kRule) {
    // A rule that is left out keeps the mark it had before, since nothing is written.
    if (!IsLeftOutForLeadSet(number)) EvaluateRule(RulesInForce()[number]);
  } else if (kind == ConditionKind::kSubRule) {
    const SubRule& sub_rule = SubRulesInForce()[number];
    ConclusionState.SubRuleMarks[sub_rule.Number] = EvalSubRule(sub_rule);
  } else if (kind == ConditionKind::kStatement) {
    EvaluateStatement(Statements[number]);
  }
}

}  // namespace

// A negative step switches the kind, a positive one is an element number of the current kind, and
// 0 ends the program. So 12, -k, 3, 0 runs rule 12 and then element 3 of kind k. After an unknown
// kind, numbers have no effect until the next switch.
void ApplyStatementRules() {
  int kind = ConditionKind::kRule;
  for (const int step : RulePrograms[RuleSetMode == RuleSet::kOneEcg ? 1 : 2]) {
    if (step == 0) break;
    if (step < 0) {
      kind = step >= -kConditionKinds ? -step : ConditionKind::kNone;
    } else {
      RunStep(kind, step);
    }
  }
}

bool EvalSubRule(const SubRule& sub_rule) {
  int count = 0;
  for (int i = 1; i <= sub_rule.ReferenceKinds.kLast; ++i) {
    const RuleReference reference = ReferenceOf(sub_rule, i);
    if (reference.kind < ConditionKind::kCode || reference.kind > ConditionKind::kStatement) continue;
    if (ElementHolds(reference)) ++count;
    // With 2 required, the second reference that holds ends the search. A required count of 0 is
    // met at the first reference of an accepted kind, held or not.
    if (count >= sub_rule.RequiredCount) return true;
  }
  return false;
}

}  // namespace ecg
