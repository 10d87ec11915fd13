#pragma once

#include "conclusions/rule_elements.h"

namespace ecg {

/// Explains in the report why an element that has made a statement holds, down through rules and sub-rules to the
/// conditions. What is explained loses its mark, so nothing is explained twice. Without RuleListingOff all that the
/// element is made of is listed instead, and the marks stay.
void ListRuleConditions(RuleReference element, int statement);

/// The same for a rule or sub-rule, within a walk that has begun.
void RunRule(RuleReference element, int statement);

/// Whether a reference lies within the elements that were loaded. When it doesn't, the report says so.
bool CheckReference(RuleReference reference);

}  // namespace ecg
