#pragma once

#include <functional>

#include "conclusions/conclusion_state.h"
#include "conclusions/rule_records.h"

namespace ecg {

/// Whether the record under analysis has the lead.
bool RecordHasLead(int lead);
/// Whether a lead can be tested: the record has it and, in a comparison, so has the previous ECG.
bool LeadAvailable(int lead);

/// The value of an element in a lead; lead 0 is the record as a whole.
using LeadTest = std::function<int(int lead)>;

/// Tests an element in the leads that its LeadMode asks for, with allowances for leads that the ECG lacks. Returns its
/// mark: 0 or 1, or the number of leads where the mode counts them. Leaves FoundLeads and FoundLeadCount.
int EvalLeadListRule(LeadScope scope, const LeadTest& test);

/// Overwrites the first FoundLeadCount entries with FoundLeads.
void KeepFoundLeads(LeadTriple& leads);

/// Tests a condition over its leads and sets its mark and its ConditionLeads.
void MarkCondition(const CodeCondition& condition);
void MarkCondition(const ParameterCondition& condition);
void MarkCondition(const ParameterPairCondition& condition);
void MarkCondition(const ChangeCondition& condition);

}  // namespace ecg
