#pragma once

namespace ecg {

/// Loads the conclusion rules from RuleDirectory. A rule file that can't be read is left out.
void LoadRules();

}  // namespace ecg
