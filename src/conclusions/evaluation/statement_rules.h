#pragma once

#include "conclusions/rule_records.h"

namespace ecg {

// This room decides what holds. Conditions are tested against the measurements (condition_tests.h) in their leads
// (lead_lists.h); rules combine them (rule_variables.h), sub-rules count them, and statements are made of all these
// (statement_evaluation.h), in the order of the rule program. Afterwards statements can take one another's place
// (statement_set.h) and get their phrases (statement_phrases.h). All of it is left in conclusion_state.h.
//
// Whoever passes a record has it from FindElement.

/// Runs the program of the rule set in force: marks its rules and sub-rules and evaluates its statements. The
/// conditions are marked before.
void ApplyStatementRules();

/// Whether enough of its references are marked. Conditions of the comparison don't count.
bool EvalSubRule(const SubRule& sub_rule);

}  // namespace ecg
