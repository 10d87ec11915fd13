#pragma once

#include <vector>

#include "conclusions/rule_elements.h"
#include "conclusions/rule_tables.h"

namespace ecg {

inline bool IsStatementNumber(int number) { return HasEntry(Statements, number); }

/// The statements in the order in which they are listed, as far as the rule base has records for them.
inline std::vector<int> OrderedStatements() {
  std::vector<int> numbers;
  for (const int number : StatementOrderRecord.StatementOrder) {
    if (number < 1) break;
    if (FindElement(Statements, number) != nullptr) numbers.push_back(number);
  }
  return numbers;
}

}  // namespace ecg
