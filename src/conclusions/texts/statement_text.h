#pragma once

#include "conclusions/rule_records.h"

namespace ecg {

// This room writes a chosen statement into the report: its line, with phrases, the region of the heart
// (localisation.h) and measured values, and then the explanation of what it is based on (statement_evidence.h), down
// through rules and sub-rules (rule_explanation.h) to conditions (condition_listings.h) and their leads
// (statement_leads.h).
//
// Writing is more than text: what has been explained loses its mark, and a statement can lose a region. The later
// steps of the conclusion see that, so the order in which statements are written matters.

/// The statement comes from FindElement.
void WriteStatementText(const Statement& statement);

}  // namespace ecg
