#pragma once

#include <string>
#include <string_view>

namespace ecg {

/// The path of a file in RuleDirectory.
std::string RulePath(std::string_view name);

/// Loads the conclusion rules from RuleDirectory and leaves nothing marked. The files come in groups; one that can't be
/// read is left out with the rest of its group. Nothing in a file is an error.
void LoadRules();

/// Puts the rules of one ECG in force and forgets everything that rules have found.
void ClearRuleFlags();

/// Puts the rules of the comparison in force and forgets what they find anew. What the conditions on one ECG have
/// found stays, and so do its statements.
void ClearDynamicsRuleFlags();

}  // namespace ecg
