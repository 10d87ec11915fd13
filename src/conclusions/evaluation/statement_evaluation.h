#pragma once

#include "conclusions/rule_records.h"

namespace ecg {

/// Sets the status, GroupMarks and SlotStates of a statement from the marks that its slots and exceptions name.
void EvaluateStatement(const Statement& statement);

}  // namespace ecg
