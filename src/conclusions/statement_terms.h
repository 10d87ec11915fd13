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
