#pragma once

#include <gtest/gtest.h>

#include <string>

#include "base/recorded.h"
#include "conclusions/conclusion_state.h"
#include "conclusions/evaluation/condition_tests.h"
#include "conclusions/evaluation/lead_lists.h"
#include "conclusions/evaluation/statement_rules.h"
#include "conclusions/rule_base.h"
#include "conclusions/rule_tables.h"
#include "recording/ecg_result.h"
#include "support/rule_base_builder.h"

namespace ecg::test_rules {

/// A 12-lead ECG in which everything measures 0, and a rule base that goes from its files to the statuses of its
/// statements. These stay as the rules have made them: they don't interact, and nothing is written.
class RuleEngineTest : public testing::Test {
 protected:
  RuleEngineTest() { StartAnew(); }

  void StartAnew() {
    ResetRecordedData();
    SetRecordLeads();
    RuleListingOff = 1;
    rules_ = {};
  }

  void Evaluate() const {
    rules_.Load();
    MarkConditions(CodeConditions);
    MarkConditions(ParameterConditions);
    MarkConditions(ParameterPairConditions);
    for (const auto& [place, record] : rules_.lead_pairs) {
      ConclusionState.LeadPairConditionMarks[place] = TestLeadPairCondition(LeadPairConditions[place]);
    }
    ApplyStatementRules();
  }

  /// Whether a statement that rests on the element is made.
  bool States(RuleReference element) {
    const RuleReference statement = rules_.AddStatement({.slots = {{element}}});
    Evaluate();
    return StatusOf(statement) == StatementStatus::kStated;
  }

  /// A new condition that holds where SetIn has put a value into the parameter.
  RuleReference Sign(int parameter, const Leads& leads) {
    return rules_.AddParameter({.parameter = parameter, .relation = kAbove, .limit = 0, .leads = leads});
  }

  static void SetIn(const std::vector<int>& rows, int parameter, float value = 1) {
    for (const int row : rows) EcgResult.Parameters[row][parameter] = value;
  }

  static int StatusOf(RuleReference statement) { return ConclusionState.StatementStatus[statement.number]; }

  /// The numbers of a table, with blanks between them.
  static std::string Row(const auto& table) {
    std::string text;
    for (const int value : table) text += (text.empty() ? "" : " ") + std::to_string(value);
    return text;
  }

  static void MarkConditions(auto& table) {
    for (int place = 1; place <= table.kLast; ++place) {
      const auto* const condition = FindElement(table, place);
      if (condition != nullptr && condition->Scope.LeadMode != LeadMode::kLeadOfRule) MarkCondition(*condition);
    }
  }

  RuleBaseBuilder rules_;
};

}  // namespace ecg::test_rules
