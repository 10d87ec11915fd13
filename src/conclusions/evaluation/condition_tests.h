#pragma once

#include "conclusions/rule_records.h"

namespace ecg {

// Whether a condition holds in one row of the results: 0 = the record as a whole, 1..12 = a lead. One that names a
// code, parameter, row or relation that doesn't exist never holds.

/// Whether the value has a ValueRelation to the sum of the limits.
bool CompareByRelation(float value, float limit1, float limit2, int relation);

/// The record as a whole has the lead codes of lead I.
bool TestCodeCondition(const CodeCondition& condition, int row);
bool TestParameterCondition(const ParameterCondition& condition, int row);
bool TestParameterPairCondition(const ParameterPairCondition& condition, int row);
bool TestChangeCondition(const ChangeCondition& condition, int row);
/// It names its rows itself. The code conditions are marked before.
bool TestLeadPairCondition(const LeadPairCondition& condition);

/// CodeCondition::Code counts the codes of a lead first, then those of the record.
inline constexpr int kLeadCodeCount = 15;
inline constexpr int kCodeCount = 49;

/// The value of the code that a condition asks for, in the ECG that it is about. Code and row exist.
int CodeValue(const CodeCondition& condition, int row);

}  // namespace ecg
