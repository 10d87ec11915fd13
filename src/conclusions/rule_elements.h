#pragma once

#include <algorithm>
#include <string>

#include "base/table.h"
#include "base/text_1251.h"
#include "conclusions/conclusion_state.h"
#include "conclusions/rule_records.h"

namespace ecg {

// The way from a number in a rule file to what it means. A file can hold anything, so its numbers index no table but
// through these functions.

/// An element of the rule base: a ConditionKind and a place in the table of that kind.
struct RuleReference {
  int kind = ConditionKind::kNone;
  int number = 0;
};

template <class AnyTable>
constexpr bool HasEntry(const AnyTable&, int index) {
  return index >= AnyTable::kFirst && index <= AnyTable::kLast;
}

/// The element at a place of its table; none when there is no such place, when no file has filled it or when the record
/// has an impossible number. The Number of an element that was found can index its marks.
template <class Element, int Capacity>
Element* FindElement(Table<Element, 1, Capacity>& table, int place) {
  return HasEntry(table, place) && HasEntry(table, table[place].Number) ? &table[place] : nullptr;
}

/// The tables of the RuleSetMode.
Table<Rule, 1, kMaxRules>& RulesInForce();
Table<SubRule, 1, kMaxSubRules>& SubRulesInForce();

bool ElementExists(RuleReference reference);

/// The mark of a condition, rule or sub-rule; 1 for a statement that is part of the conclusion, if only as a doubtful
/// one. 0 for anything else, and for what doesn't exist.
int MarkOf(RuleReference reference);
inline bool ElementHolds(RuleReference reference) { return MarkOf(reference) != 0; }

/// The ConditionLeads of an element; none for kinds that have none, and for what doesn't exist.
LeadTriple* FindConditionLeads(RuleReference reference);
/// The same, with an empty triple for none.
LeadTriple ConditionLeadsOf(RuleReference reference);

// ---- Fields of records

/// Reference 1..5 of a rule, 1..16 of a sub-rule.
inline RuleReference ReferenceOf(const Rule& rule, int i) { return {rule.ReferenceKinds[i], rule.ReferenceNumbers[i]}; }
inline RuleReference ReferenceOf(const SubRule& sub_rule, int i) {
  return {sub_rule.ReferenceKinds[i], sub_rule.ReferenceNumbers[i]};
}

inline int PreviousParameterOf(const ChangeCondition& condition) {
  return condition.PreviousParameter == 0 ? condition.Parameter : condition.PreviousParameter;
}

inline RuleReference SlotElement(const Statement& statement, int slot) {
  return {statement.SlotKinds[slot], statement.SlotNumbers[slot]};
}

/// The HeartRegion of a slot; 0 = none.
inline int SlotGroup(const Statement& statement, int slot) {
  const int group = statement.SlotGroups[slot];
  return group >= 1 && group <= kHeartRegions ? group : 0;
}

/// A text of a record, cut to the capacity of its field.
template <int Capacity>
std::string RuleText(TextBuffer<Capacity> text) {
  text.length = std::min<int>(text.length, Capacity);
  return BufferToString(text);
}

/// An empty text and a single blank stand for "none".
template <int Capacity>
bool HasText(const TextBuffer<Capacity>& text) {
  return RuleText(text) > " ";
}

}  // namespace ecg
