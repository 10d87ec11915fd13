#pragma once

#include "conclusions/rule_records.h"

namespace ecg {

// A condition in words, as a line of the report; `statement` is the one that it helps to explain.
//
// With RuleListingOff a condition on one ECG is only written while it is marked, and loses its mark; one that follows
// the lead of its rule is written every time. Otherwise each is written in full, with a heading.

void ListCodeCondition(const CodeCondition& condition, int statement);
void ListParameterCondition(const ParameterCondition& condition, int statement);
void ListParameterPairCondition(const ParameterPairCondition& condition, int statement);
void ListLeadPairCondition(const LeadPairCondition& condition);
void ListChangeCondition(const ChangeCondition& condition, int statement);
void ListStatementChangeCondition(const StatementChangeCondition& condition);

}  // namespace ecg
