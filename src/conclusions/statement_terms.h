#pragma once

#include <algorithm>
#include <initializer_list>

#include "base/comparisons.h"
#include "conclusions/conclusion_state.h"

// The words in which the fixed rules of the conclusion and of the comparison speak of statements. These rules know
// statements and conditions by their numbers in the rule base.
namespace ecg::conclusion {

/// Numbers of statements, regions or leads.
using Numbers = std::initializer_list<int>;

inline constexpr Numbers kAllRegions{1, 2, 3, 4, 5, 6, 7};

// ---- What a statement says
//
// The wording belongs to the rule base; these are the statements whose meaning follows from the fixed rules. Beside
// them 13, 53, 122 and 67 are focal findings (infarctions) without signs of an acute stage, 103, 16 and 58 slight
// changes of T, and 88 is a statement that only stands where there is nothing but slight changes.

/// An infarction with signs of an acute stage.
inline constexpr int kAcuteFocus = 27;

// ST is raised in the leads above an injury, and lowered in those that look at it from the opposite side.
inline constexpr int kSlightStElevation = 1;
inline constexpr int kStElevation = 14;
inline constexpr int kStrongStElevation = 98;
inline constexpr int kSlightStDepression = 18;
inline constexpr int kStDepression = 11;
inline constexpr int kStrongStDepression = 100;
inline constexpr Numbers kStElevations{kStElevation, kStrongStElevation};
inline constexpr Numbers kStDepressions{kStDepression, kStrongStDepression};

inline constexpr int kSlightTChange = 3;
inline constexpr int kTChange = 19;
inline constexpr int kStrongTChange = 57;

// The same changes with further signs that prove them: findings of their own, which absorb those above.
inline constexpr int kProvenStElevation = 52;
inline constexpr int kProvenStDepression = 121;
inline constexpr int kProvenTChange = 118;

// ---- How sure a statement is

inline Byte& Status(int statement) { return ConclusionState.StatementStatus[statement]; }

/// Something spoke for it, even if it was dropped since.
inline bool Found(int statement) { return Status(statement) > StatementStatus::kNotFound; }
/// It is part of the conclusion.
inline bool Present(int statement) { return Status(statement) > StatementStatus::kDropped; }
/// It is stated, or doubtful but with a place in the heart.
inline bool Credible(int statement) { return Status(statement) > StatementStatus::kDoubtful; }
inline bool Stated(int statement) { return Status(statement) > StatementStatus::kDoubtfulInRegion; }
inline bool DoubtfulInRegion(int statement) { return Status(statement) == StatementStatus::kDoubtfulInRegion; }
inline bool StatedInRegion(int statement) { return Status(statement) == StatementStatus::kStatedInRegion; }

inline bool AnyFound(Numbers statements) { return std::ranges::any_of(statements, Found); }
inline bool AnyPresent(Numbers statements) { return std::ranges::any_of(statements, Present); }
inline bool AnyCredible(Numbers statements) { return std::ranges::any_of(statements, Credible); }
inline bool AnyStated(Numbers statements) { return std::ranges::any_of(statements, Stated); }

/// Also those that were never found count as dropped then.
inline void Drop(Numbers statements) {
  for (const int statement : statements) Status(statement) = StatementStatus::kDropped;
}

inline void DropIf(bool (&test)(int statement), Numbers statements) {
  for (const int statement : statements) {
    if (test(statement)) Status(statement) = StatementStatus::kDropped;
  }
}

// ---- Where it holds

inline bool In(int statement, int region) { return GroupMarks[statement][region] == GroupMark::kMember; }

inline bool InOrDoubtful(int statement, int region) {
  return In(statement, region) || GroupMarks[statement][region] == GroupMark::kDoubtful;
}

/// It was found there, even if another statement has superseded it.
inline bool FoundIn(int statement, int region) { return GroupMarks[statement][region] != GroupMark::kOutside; }

inline bool InAny(int statement, Numbers regions) {
  return std::ranges::any_of(regions, [=](int region) { return In(statement, region); });
}

inline bool AnyIn(Numbers statements, int region) {
  return std::ranges::any_of(statements, [=](int statement) { return In(statement, region); });
}

inline bool AnyFoundIn(Numbers statements, int region) {
  return std::ranges::any_of(statements, [=](int statement) { return FoundIn(statement, region); });
}

// ---- What else holds. Explaining a statement clears the marks of what it was explained with.

inline bool CodeMarked(int number) { return ConclusionState.CodeConditionMarks[number] != 0; }
inline bool ParameterMarked(int number) { return ConclusionState.ParameterConditionMarks[number] != 0; }
inline bool RuleMarked(int number) { return ConclusionState.RuleMarks[number] != 0; }
inline bool SubRuleMarked(int number) { return ConclusionState.SubRuleMarks[number] != 0; }

}  // namespace ecg::conclusion
