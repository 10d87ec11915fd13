#include <algorithm>
#include <cmath>

#include "conclusions/comparison/comparison_steps.h"
#include "conclusions/conclusion_codes.h"
#include "conclusions/statement_order.h"
#include "conclusions/texts/statement_text.h"

namespace ecg::conclusion {
namespace {

/// Changes of the QRS complex; all but the last are for the worse.
constexpr Numbers kFamilyB{20, 66, 72, 79, 80, 82};
constexpr int kFamilyBImprovement = 82;

void NoteUrgency(const Statement& statement) {
  if (statement.UrgencyClass <= 1) return;
  if (statement.UrgencyClass <= kMostUrgent) RaiseTo(DynamicsUrgency, statement.UrgencyClass);
  if (InListMode()) AppendStatementCode(statement);
}

void RateFamilyB(const Statement& statement, const ComparedLeads& leads) {
  if (RecordLeadCount != PreviousLeadCount) {
    KeepComparableRegions(statement, [&](int region) { return leads.GroupComparable[region]; });
  }
  for (const int region : HeldSlotRegions(statement)) {
    RaiseTo(DynamicsFlags.FamilyBGroupLevels[region], statement.Number == kFamilyBImprovement ? kImproved : kWorsened);
  }
}

// ---- List mode

/// Whether QRS has become worse in a region where ST and T have too. `held_only` leaves out superseded regions.
bool WorsenedWithStChange(bool held_only) {
  return std::ranges::any_of(Numbers{84, 74, 68}, [=](int st_change) {
    if (!Found(st_change)) return false;
    for (int slot = 1; slot <= kStatementSlots; ++slot) {
      const int region = SlotGroup(Statements[st_change], slot);
      if (region == 0 || DynamicsFlags.FamilyBGroupLevels[region] < kWorsened) continue;
      if (held_only ? In(st_change, region) : FoundIn(st_change, region)) return true;
    }
    return false;
  });
}

/// Result: the level that the worsening has in the end.
int ListWorsening(const Statement& statement, int level, bool gate_holds) {
  const int number = statement.Number;
  if (number == 66 && WorsenedWithStChange(gate_holds)) level = kMostUrgent;
  if (level == 6 && !Stated(number)) level = 4;
  RaiseTo(DynamicsLists.WorstLevel, level);
  if (IsAmong(number, {68, 74, 75, 84, 85})) RaiseTo(DynamicsFlags.FamilyALevel, level);
  AddToList(DynamicsLists.WorsenedStatements, RuleText(statement.StatementText));
  return level;
}

void ListChange(const Statement& statement) {
  int entry = StatementLevelSlots.kLast;
  while (entry >= 1 && StatementLevelSlots[entry] != statement.Number) --entry;
  if (entry < 1) return;

  const bool gate_holds = IsMet({statement.GateKind, statement.GateNumber}, statement.GateNegation);
  int level = gate_holds ? statement.GatedComparisonLevel : statement.ComparisonLevel;
  if (level < kImproved) return;
  if (level == kImproved) {
    DynamicsLists.ImprovementSeen = true;
    AddToList(DynamicsLists.ImprovedStatements, RuleText(statement.StatementText));
  } else {
    level = ListWorsening(statement, level, gate_holds);
  }
  Integer& kept = DynamicsFlags.StatementLevels[entry];
  kept = gate_holds ? level : std::max<int>(kept, level);
}

// ---- The leads of family A

bool StOrTChangedIn(int lead) {
  return std::ranges::any_of(
      Numbers{EcgParameter::kSt, EcgParameter::kPositiveT, EcgParameter::kNegativeT}, [=](int parameter) {
        const float change = std::abs(ValueChange(lead, parameter));
        const float before = ValueBefore(lead, parameter);
        return (change > 0.5 && change > 0.2 * before) || (change >= 0.4 && change > before * 0.16666667F);
      });
}

void UnmarkUnchangedLeads() {
  for (int position = 1; position <= RecordLeadCount; ++position) {
    const int lead = LeadList[position];
    if (PreviousEcgHas(lead) && !StOrTChangedIn(lead)) DynamicsFlags.ChangedLeads[lead] = 0;
  }
}

}  // namespace

void ListComparisonFindings(const ComparedLeads& leads) {
  for (const int place : OrderedStatements()) {
    const Statement& statement = Statements[place];
    const bool of_comparison = statement.StatementClass == StatementClass::kComparison;
    if (!Present(place) || !of_comparison || statement.UrgencyClass == kRemarkClass) continue;

    NoteUrgency(statement);
    if (IsAmong(statement.Number, kFamilyB)) RateFamilyB(statement, leads);
    if (!Present(place)) continue;
    WriteStatementText(statement);
    DynamicsFlags.ChangeLevel = kImproved;  // whatever the statement says
    if (InListMode()) ListChange(statement);
  }
  if (DynamicsFlags.FamilyALevel > 0 && !InListMode()) UnmarkUnchangedLeads();
}

}  // namespace ecg::conclusion
