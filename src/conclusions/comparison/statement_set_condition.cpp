#include "conclusions/comparison/comparison_steps.h"
#include "conclusions/statement_order.h"

namespace ecg::conclusion {
namespace {

constexpr int kExaminedEntries = 5;

bool HasStatement(const StatementChangeCondition& condition, int statement, int least_status) {
  const bool of_previous_ecg = condition.Source == 0;
  if ((of_previous_ecg ? PreviousStatus(statement) : int{Status(statement)}) < least_status) return false;
  if (condition.GroupTest == 0) return true;

  const auto& marks = of_previous_ecg ? PreviousConclusionCodeRecord.GroupMarks[statement] : GroupMarks[statement];
  return std::ranges::any_of(
      condition.Groups, [&](int region) { return HasEntry(marks, region) && marks[region] != GroupMark::kOutside; });
}

bool HasSome(const StatementChangeCondition& condition, int least_status) {
  for (int i = 1; i <= kExaminedEntries; ++i) {
    const int statement = condition.Statements[i];
    if (IsStatementNumber(statement) && HasStatement(condition, statement, least_status)) return true;
  }
  return false;
}

}  // namespace

bool TestStatementSetCondition(const StatementChangeCondition& condition) {
  switch (condition.Test) {
    case StatementTest::kNonePresent:
      return !HasSome(condition, StatementStatus::kDoubtful);
    case StatementTest::kSomeStated:
      return HasSome(condition, StatementStatus::kStated);
    case StatementTest::kNoneStated:
      return !HasSome(condition, StatementStatus::kStated);
    case StatementTest::kSomePresent:
      return HasSome(condition, StatementStatus::kDoubtful);
    default:
      return false;
  }
}

}  // namespace ecg::conclusion
