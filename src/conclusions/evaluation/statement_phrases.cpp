/*
 * Decides which optional phrases of a statement apply, and writes the marked ones around its text.
 * The two steps are separate: the writer doesn't test conditions, it relies on the marks it is
 * given.
 */
#include "conclusions/evaluation/statement_phrases.h"

#include <string>

#include "conclusions/report_lines.h"
#include "conclusions/rule_elements.h"
#include "conclusions/rule_tables.h"

namespace ecg {

// All conditions must agree with their polarity, so a phrase without conditions applies. A gap in
// the list is skipped and doesn't end it.
bool EvalPhraseCondition(const VariantCondition& variant, int phrase) {
  constexpr int kMustHold = 0;
  constexpr int kMustFail = 1;
  const auto& kinds = variant.ConditionKinds[phrase];
  for (int i = 1; i <= kinds.kLast; ++i) {
    if (kinds[i] == ConditionKind::kNone) continue;
    const bool holds = ElementHolds({kinds[i], variant.ConditionNumbers[phrase][i]});
    // Polarity 0 fails when the element doesn't hold, polarity 1 when it does.
    if (variant.ConditionPolarities[phrase][i] == (holds ? kMustFail : kMustHold)) return false;
  }
  return true;
}

void WritePhraseTexts(const Statement& statement, int placement, const PhraseMarkTable& marks) {
  for (const int place : statement.VariantConditions) {
    const VariantCondition* const variant = FindElement(VariantConditions, place);
    if (variant == nullptr || variant->Placement != placement) continue;
    for (const int phrase : {1, 2}) {
      if (marks[variant->Number][phrase] == 0) continue;
      const std::string text = RuleText(variant->PhraseTexts[phrase]);
      ReportText(placement == PhrasePlacement::kBeforeText ? text + " " : " " + text);
    }
  }
}

}  // namespace ecg
