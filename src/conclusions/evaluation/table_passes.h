#pragma once

#include "conclusions/rule_elements.h"
#include "conclusions/rule_tables.h"

namespace ecg {

// Conditions and phrases are not part of a rule program: they are evaluated table by table.

/// Visits the elements of the table of a ConditionKind in the order of its file.
void ForEachElement(auto& table, int kind, const auto& visit) {
  for (int place = 1; place <= RuleCounts[kind]; ++place) {
    if (const auto* const element = FindElement(table, place)) visit(*element);
  }
}

/// Marks the conditions on codes, parameters and pairs of parameters whose Pass lies in this range.
void MarkConditionsOfPasses(int first, int last);
/// The code conditions are marked before.
void MarkLeadPairConditions();
void MarkChangeConditions();

/// Sets the PhraseMarks of the variant conditions of a RuleSet.
void MarkPhrases(int rule_set);

}  // namespace ecg
