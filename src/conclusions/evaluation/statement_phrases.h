#pragma once

#include "conclusions/conclusion_state.h"
#include "conclusions/rule_records.h"

namespace ecg {

/// Whether the conditions of phrase 1 or 2 are met.
bool EvalPhraseCondition(const VariantCondition& variant, int phrase);

/// Writes the marked phrases of a statement that have this PhrasePlacement into the report, each with a blank on the
/// side of the statement's text.
void WritePhraseTexts(const Statement& statement, int placement, const PhraseMarkTable& marks);

}  // namespace ecg
