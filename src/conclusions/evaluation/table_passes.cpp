/*
 * Fills the condition and phrase marks by walking whole tables, where rules and statements follow
 * a program instead. Callers choose the passes or the rule set, and elements outside that choice
 * keep their marks.
 */
#include "conclusions/evaluation/table_passes.h"

#include <limits>

#include "conclusions/evaluation/condition_tests.h"
#include "conclusions/evaluation/lead_lists.h"
#include "conclusions/evaluation/statement_phrases.h"

namespace ecg {
namespace {

void MarkTable(auto& table, int kind, int first_pass, int last_pass) {
  ForEachElement(table, kind, [=](const auto& condition) {
    // Such a condition has no single result to store: its value depends on the lead that a rule is
    // looking at.
    const bool tested_by_its_rules = condition.Scope.LeadMode == LeadMode::kLeadOfRule;
    if (condition.Pass >= first_pass && condition.Pass <= last_pass && !tested_by_its_rules) MarkCondition(condition);
  });
}

}  // namespace

// The range includes both ends, and all codes in it are marked before the first parameter.
void MarkConditionsOfPasses(int first, int last) {
  MarkTable(CodeConditions, ConditionKind::kCode, first, last);
  MarkTable(ParameterConditions, ConditionKind::kParameter, first, last);
  MarkTable(ParameterPairConditions, ConditionKind::kParameterPair, first, last);
}

void MarkLeadPairConditions() {
  ForEachElement(LeadPairConditions, ConditionKind::kLeadPair, [](const LeadPairCondition& condition) {
    ConclusionState.LeadPairConditionMarks[condition.Number] = TestLeadPairCondition(condition);
  });
}

// Takes every pass from 1 upwards; a condition with a lower pass stays unmarked.
void MarkChangeConditions() { MarkTable(ChangeConditions, ConditionKind::kChange, 1, std::numeric_limits<int>::max()); }

void MarkPhrases(int rule_set) {
  ForEachElement(VariantConditions, ConditionKind::kVariant, [=](const VariantCondition& variant) {
    if (variant.RuleSet != rule_set || variant.Placement <= PhrasePlacement::kEmpty) return;
    for (const int phrase : {1, 2}) {
      // A phrase without text is not evaluated, so its mark is left untouched.
      if (!HasText(variant.PhraseTexts[phrase])) continue;
      ConclusionState.PhraseMarks[variant.Number][phrase] = EvalPhraseCondition(variant, phrase);
    }
  });
}

}  // namespace ecg
