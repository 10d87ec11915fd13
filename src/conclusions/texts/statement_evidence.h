#pragma once

#include <bitset>

#include "conclusions/rule_records.h"
#include "recording/lead_list.h"

namespace ecg {

// The evidence of a statement: the elements of its slots that are on, then those that came with the regions that it
// has taken over.

/// By lead number; bit 0 is not used.
using EvidenceLeads = std::bitset<kMaxLeads + 1>;

/// The leads in which the evidence was found.
EvidenceLeads LeadsOfEvidence(const Statement& statement);

/// Explains the evidence in the report, but no element that shares a lead with one explained before it.
void ExplainEvidence(const Statement& statement);

}  // namespace ecg
