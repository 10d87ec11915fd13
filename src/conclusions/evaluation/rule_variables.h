#pragma once

#include "conclusions/rule_elements.h"
#include "conclusions/rule_records.h"

namespace ecg {

inline constexpr int kAllReferences = 0;

/// Combines the references of a rule for a lead (0 = the record as a whole), or looks at one of them (1..5) alone.
/// Returns 0 or 1; under RuleCombination::kTheOnly the value of the reference, which can be a number of leads. Notes
/// FirstTrueReference.
int EvalRuleVariables(const Rule& rule, int lead, int only_reference = kAllReferences);

/// Whether the element is a condition or rule of LeadMode::kLeadOfRule: it has no mark, but a value in each lead.
bool FollowsLeadOfRule(RuleReference reference);

/// The value of such an element in a lead.
int ValueInLead(RuleReference reference, int lead);

}  // namespace ecg
