#pragma once

#include "conclusions/rule_records.h"

namespace ecg {

/// Writes the leads of a condition or rule of a ConditionKind in the words of its LeadMode, without ending the line;
/// where the mode counts leads, these are the FoundLeads. For a pair of ECGs it notes them as leads of the statement
/// that is being explained.
void WriteStatementLeads(int statement, int kind, int use_mark, const LeadScope& scope);

}  // namespace ecg
