/*
 * Gathers the elements that support a statement and finds the leads behind them by following rules
 * and sub-rules to their conditions. LeadsOfEvidence joins those leads into one set, and
 * ExplainEvidence uses them to avoid explaining the same leads twice. The search calls itself
 * through FollowReference, and LeadsBehind begins a new walk for each element. It reads the leads
 * stored by the evaluation and leaves the marks alone.
 */
#include "conclusions/texts/statement_evidence.h"

#include <vector>

#include "conclusions/conclusion_state.h"
#include "conclusions/evaluation/statement_set.h"
#include "conclusions/rule_elements.h"
#include "conclusions/rule_stack.h"
#include "conclusions/texts/rule_explanation.h"

namespace ecg {
namespace {

// The order counts, because ExplainEvidence prefers earlier elements: slots come first, regions
// taken over after them.
std::vector<RuleReference> EvidenceOf(const Statement& statement) {
  std::vector<RuleReference> evidence;
  for (int slot = 1; slot <= kStatementSlots; ++slot) {
    if (SlotStates[statement.Number][slot] != SlotState::kOff) evidence.push_back(SlotElement(statement, slot));
  }
  // An entry of 0 means that the statement has taken over no regions.
  if (const int entry = TakeoverEntry(statement.Number)) {
    for (int group = 1; group <= kHeartRegions; ++group) {
      evidence.push_back({TakeoverRuleKind[entry][group], TakeoverRuleNumber[entry][group]});
    }
  }
  // Groups without a rule were added as they stand, so elements that don't exist are removed in
  // one go here.
  std::erase_if(evidence, [](RuleReference element) { return !ElementExists(element); });
  return evidence;
}

void CollectRuleLeads(RuleReference element, EvidenceLeads& leads);

void CollectFromReference(RuleReference reference, EvidenceLeads& leads) {
  if (reference.kind == ConditionKind::kNone || !CheckReference(reference)) return;
  FollowReference([&] { CollectRuleLeads(reference, leads); });
}

/// Adds the leads of an element and of all that it refers to, whether that holds or not. What must be absent, the
/// circumstances of a finding and changes since another ECG say nothing about its place.
void CollectRuleLeads(RuleReference element, EvidenceLeads& leads) {
  if (!ElementExists(element) || element.kind == ConditionKind::kChange) return;
  // Unused places in the triple hold 0 and must not set bit 0.
  for (const std::size_t lead : ConditionLeadsOf(element)) {
    if (lead != 0) leads.set(lead);
  }
  if (element.kind == ConditionKind::kRule) {
    const Rule& rule = RulesInForce()[element.number];
    // With kWith, the first reference is the finding and the rest are circumstances, so the loop
    // ends after 1.
    const int last = rule.Combination == RuleCombination::kWith ? 1 : rule.ReferenceKinds.kLast;
    for (int i = 1; i <= last; ++i) {
      if (rule.Negations[i] != 1) CollectFromReference(ReferenceOf(rule, i), leads);
    }
  } else if (element.kind == ConditionKind::kSubRule) {
    const SubRule& sub_rule = SubRulesInForce()[element.number];
    for (int i = 1; i <= sub_rule.ReferenceKinds.kLast; ++i) CollectFromReference(ReferenceOf(sub_rule, i), leads);
  }
}

EvidenceLeads LeadsBehind(RuleReference element) {
  EvidenceLeads leads;
  // Starting afresh keeps one element's search from using up the walk of the next.
  BeginRuleWalk();
  CollectRuleLeads(element, leads);
  return leads;
}

}  // namespace

EvidenceLeads LeadsOfEvidence(const Statement& statement) {
  EvidenceLeads leads;
  for (const RuleReference element : EvidenceOf(statement)) leads |= LeadsBehind(element);
  return leads;
}

void ExplainEvidence(const Statement& statement) {
  EvidenceLeads explained;
  for (const RuleReference element : EvidenceOf(statement)) {
    const EvidenceLeads leads = LeadsBehind(element);
    // After an element in leads 2 and 3, one in 3 and 4 is passed over and its lead 4 is not
    // noted, so a later one in 4 alone is still explained. An element without leads shares none
    // and is always passed on.
    if ((leads & explained).any()) continue;
    // This begins a walk of its own, so the leads have to be collected before it and kept in a
    // local set.
    ListRuleConditions(element, statement.Number);
    explained |= leads;
  }
}

}  // namespace ecg
