#include "conclusions/evaluation/statement_phrases.h"

#include "conclusions/conclusion_state.h"
#include "conclusions/report_lines.h"
#include "conclusions/rule_elements.h"

namespace ecg {

bool EvalPhraseCondition(const VariantCondition& variant, int phrase) {
  constexpr int kMustHold = 0;
  constexpr int kMustFail = 1;
  const auto& kinds = variant.ConditionKinds[phrase];
  for (int i = 1; i <= kinds.kLast; ++i) {
    if (kinds[i] == ConditionKind::kNone) continue;
    const bool holds = ElementHolds({kinds[i], variant.ConditionNumbers[phrase][i]});
    if (variant.ConditionPolarities[phrase][i] == (holds ? kMustFail : kMustHold)) return false;
  }
  return true;
}

void WritePhraseTexts(const VariantCondition& variant) {
  for (int phrase = 1; phrase <= variant.PhraseTexts.kLast; ++phrase) {
    if (ConclusionState.PhraseMarks[variant.Number][phrase] == 0) continue;
    if (variant.Placement == PhrasePlacement::kAfterText) ReportText(" ");
    ReportText(RuleText(variant.PhraseTexts[phrase]));
    if (variant.Placement == PhrasePlacement::kBeforeText) ReportText(" ");
  }
}

}  // namespace ecg
