#pragma once

#include <algorithm>
#include <vector>

#include "base/comparisons.h"
#include "conclusions/compared_ecgs.h"
#include "conclusions/comparison/comparison_results.h"
#include "conclusions/rule_elements.h"
#include "conclusions/statement_terms.h"
#include "recording/ecg_result.h"

// The steps of ComposeDynamics, and what they share.
namespace ecg::conclusion {

/// What the two ECGs can be compared in.
struct ComparedLeads {
  /// The counterpart of PreviousLeadsPresent.
  Table<bool, 1, kLeadSlots> LeadsPresent{};
  bool SameLeadSet = false;
  /// Both have one of the leads that show the region.
  Table<bool, 1, kHeartRegions> GroupComparable{};
};

ComparedLeads CompareLeadSets();
/// Sets CurrentRegions.
void MarkCurrentRegions(const ComparedLeads& leads);

bool TestStatementSetCondition(const StatementChangeCondition& condition);
void ReportIntervalChanges();
void ReportStatementChanges(const ComparedLeads& leads);
void ReportGrownAndShrunkFindings(const ComparedLeads& leads);
void AdjustComparisonStatements(const ComparedLeads& leads);
void ListComparisonFindings(const ComparedLeads& leads);

/// While this rule of the comparison holds, findings are not said to have grown or shrunk, and an unchanged urgent one
/// stays urgent.
inline constexpr int kReservedComparisonRule = 26;

// ---- The previous ECG

inline int PreviousStatus(int statement) { return PreviousConclusionCodeRecord.Statuses[statement]; }
inline bool WasFound(int statement) { return PreviousStatus(statement) > StatementStatus::kNotFound; }
inline bool WasPresent(int statement) { return PreviousStatus(statement) > StatementStatus::kDropped; }
inline bool WasStated(int statement) { return PreviousStatus(statement) > StatementStatus::kDoubtfulInRegion; }

inline bool PreviousEcgHas(int lead) { return PreviousLeadsPresent[lead] == 1; }

inline float ValueNow(int row, int parameter) { return EcgResult.Parameters[row][parameter]; }
inline float ValueBefore(int row, int parameter) { return PreviousEcgResult.Parameters[row][parameter]; }
inline float ValueChange(int row, int parameter) { return ValueNow(row, parameter) - ValueBefore(row, parameter); }

/// Whether one of the leads that show a region passes the test.
bool AnyLeadOfRegion(int region, const auto& test) {
  return std::ranges::any_of(GroupLeads[region], [&](int lead) { return lead > 0 && test(lead); });
}

// ---- Fields of the rule base

inline bool IsGiven(RuleReference condition) { return condition.kind > 0 && condition.number > 0; }

/// Negation 0 asks for a mark of exactly 1, negation 1 for none.
inline bool IsMet(RuleReference condition, int negation) {
  const int mark = MarkOf(condition);
  return IsGiven(condition) && ((mark == 1 && negation == 0) || (mark == 0 && negation == 1));
}

/// The regions of a statement's slots in which it holds, one for each such slot.
inline std::vector<int> HeldSlotRegions(const Statement& statement) {
  std::vector<int> regions;
  for (int slot = 1; slot <= kStatementSlots; ++slot) {
    const int region = SlotGroup(statement, slot);
    if (region != 0 && In(statement.Number, region)) regions.push_back(region);
  }
  return regions;
}

/// Takes from a statement the regions of its slots that can't be compared, and drops it when none is left.
void KeepComparableRegions(const Statement& statement, const auto& is_comparable) {
  for (int slot = 1; slot <= kStatementSlots; ++slot) {
    const int region = SlotGroup(statement, slot);
    if (region != 0 && !is_comparable(region)) GroupMarks[statement.Number][region] = GroupMark::kOutside;
  }
  if (HeldSlotRegions(statement).empty()) Drop({statement.Number});
}

// ---- Ratings

inline bool InListMode() { return DynamicsListMode > 0; }

template <class Entry>
void AddToList(std::vector<Entry>& list, const Entry& entry) {
  if (list.size() < 10) list.push_back(entry);
}

}  // namespace ecg::conclusion
