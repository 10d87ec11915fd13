/*
 * Refines the comparison of two ECGs in two separate steps. One reports findings that grew or
 * shrank, according to PreviousStatementRules; the other corrects the comparison statements,
 * grades the ST and T changes by region and lead, and removes statements that a stronger one makes
 * redundant. Results go into the shared DynamicsFlags, DynamicsLists and statement states. The
 * second step reads QrsChangeCode, which ReportStatementChanges sets, so it has to run after that.
 */
#include <algorithm>
#include <cmath>
#include <string>

#include "conclusions/comparison/comparison_steps.h"
#include "conclusions/evaluation/statement_set.h"
#include "conclusions/evaluation/table_passes.h"
#include "conclusions/report_lines.h"
#include "conclusions/report_messages.h"
#include "conclusions/statement_order.h"
#include "recording/text_tables.h"

namespace ecg::conclusion {
namespace {

constexpr int kLowerVoltageStatement = 72;
constexpr int kTransitionZoneStatement = 114;

// ---- Findings that have grown or shrunk

bool AnyStatementOf(const PreviousStatementRule& rule, bool (&test)(int statement)) {
  // The number is checked first, so that a slot holding no valid statement number never reaches
  // the test.
  return std::ranges::any_of(rule.Statements, [&](int number) { return IsStatementNumber(number) && test(number); });
}

// `which` is 1 for growth and 2 for shrinkage. A condition on a lead pair counts as not met.
bool ConditionHolds(const PreviousStatementRule& rule, int which) {
  const RuleReference condition{rule.ConditionKinds[which], rule.ConditionNumbers[which]};
  return condition.kind != ConditionKind::kLeadPair && ElementHolds(condition);
}

void ReportGrowth(const PreviousStatementRule& rule) {
  if (!ConditionHolds(rule, 1) || AnyStatementOf(rule, WasFound) || !AnyStatementOf(rule, Present)) return;
  DynamicsFlags.ChangeLevel = kWorsened;
  ReportLine(TextOf(AnalysisMessages, kIncreasedMessage) + RuleText(rule.Phrase));
  // The line above is written in either mode; the levels and lists below are kept only in list
  // mode.
  if (!InListMode()) return;
  DynamicsFlags.PhraseLevels[rule.Number] = kWorsened;
  AddToList(DynamicsLists.IncreasedPhrases, RuleText(rule.Phrase));
  RaiseTo(DynamicsLists.WorstLevel, kWorsened);
}

// The mirror image of ReportGrowth: one of the statements was present before and none is found
// now.
void ReportShrinkage(const PreviousStatementRule& rule) {
  if (!ConditionHolds(rule, 2) || !AnyStatementOf(rule, WasPresent) || AnyStatementOf(rule, Found)) return;
  DynamicsFlags.ChangeLevel = kImproved;
  ReportLine("-Снизилась " + RuleText(rule.Phrase));
  if (!InListMode()) return;
  DynamicsFlags.PhraseLevels[rule.Number] = kImproved;
  AddToList(DynamicsLists.DecreasedPhrases, RuleText(rule.Phrase));
  DynamicsLists.ImprovementSeen = true;
}

// ---- Changes of the QRS complex

/// The transition zone has only moved when the complexes differ both where it was and where it is.
void StateMovedTransitionZone(const ComparedLeads& leads) {
  const bool conduction_changed =
      IsAmong(DynamicsFlags.QrsChangeCode, {QrsChange::kBlockReceded, QrsChange::kBlockAppeared});
  const int now = EcgResult.RecordCodes[EcgRecordCode::kTransitionZone];
  const int before = PreviousEcgResult.RecordCodes[EcgRecordCode::kTransitionZone];
  // A bundle branch block that came or went reshapes the complexes by itself, so a moved zone
  // would say nothing more.
  if (conduction_changed || !leads.SameLeadSet || now == before) return;

  const auto differs_in = [](int zone) {
    // Zone 1 is V1, zone 3 is V3. A zone outside V1 to V6 never counts as differing, which
    // prevents the statement. R changed by 4 and S by 3 make 7 and pass.
    const int lead = kLeadV1 + zone - 1;
    return lead >= kLeadV1 && lead <= kLeadV6 &&
           std::abs(ValueChange(lead, EcgParameter::kR)) + std::abs(ValueChange(lead, EcgParameter::kS)) > 6;
  };
  if (differs_in(now) && differs_in(before)) Status(kTransitionZoneStatement) = StatementStatus::kStated;
}

/// R has fallen over the front of the heart, and S hasn't fallen with it.
bool HasLostOnlyR(int lead) {
  const float lost_r = -ValueChange(lead, EcgParameter::kR);
  const float lost_s = -ValueChange(lead, EcgParameter::kS);
  const float s_wave = ValueNow(lead, EcgParameter::kS);
  const bool in_front = lead == kLeadI || lead == kLeadAvl || (lead >= kLeadV1 && lead <= kLeadV5);
  // The stricter limit on S decides: at an S of 12 it may have lost less than 2.4, from 15 upwards
  // less than 3.
  return in_front && lost_r > 5 && std::abs(lost_s) < 3 && lost_s < 0.2 * s_wave && s_wave > 10;
}

/// Complexes that are lower in most leads and of another width have changed their conduction, not lost muscle.
bool VoltageFollowsQrsWidth() {
  int lower = 0;
  int against = 0;
  for (int position = 1; position <= RecordLeadCount; ++position) {
    const int lead = LeadList[position];
    if (!PreviousEcgHas(lead)) continue;
    const float now = ValueNow(lead, EcgParameter::kR) + ValueNow(lead, EcgParameter::kS);
    const float before = ValueBefore(lead, EcgParameter::kR) + ValueBefore(lead, EcgParameter::kS);
    const float fall = before - now;
    // The second test catches small complexes: from 6 to 3.5 counts (6 > 5.6), from 10 to 7
    // doesn't (10 < 11.2).
    if (fall > 4 || (fall > 2 && before > 1.6 * now)) ++lower;
    if (fall < -4) ++against;
    // Such a lead can count as lower as well: one that lost 6 of R and nothing of S raises both
    // counters.
    if (HasLostOnlyR(lead)) ++against;
  }
  // At least six lower leads, at most one against, and a QRS duration that differs by 0.03 s or
  // more in either direction.
  return lower > 5 && against < 2 && std::abs(ValueChange(kRecordRow, EcgParameter::kQrs)) >= 0.03;
}

// ---- Changes of ST and T: family A

/// 0 = the statement isn't of this family.
int FamilyAGrade(int number) {
  if (IsAmong(number, {68, 74, 84})) return 3;
  if (IsAmong(number, {75, 85})) return kWorsened;
  return IsAmong(number, {119, 76, 81}) ? kImproved : 0;
}

/// An improvement doesn't cover up a worsening.
void SetGrade(auto& level, int grade) {
  // An improvement is only written over 0, while a worsening replaces whatever is there, so their
  // order doesn't matter.
  if (grade != kImproved || level == 0) level = grade;
}

void MarkChangedLeads(RuleReference element) {
  if (!IsAmong(element.kind, {ConditionKind::kRule, ConditionKind::kChange})) return;
  for (const int lead : ConditionLeadsOf(element)) {
    if (HasEntry(DynamicsFlags.ChangedLeads, lead)) DynamicsFlags.ChangedLeads[lead] = 1;
  }
}

// Of a sub-rule, only the references that hold mark their leads. A sub-rule inside it marks none,
// because MarkChangedLeads passes over that kind.
void MarkChangedLeadsOfSlot(RuleReference element) {
  if (element.kind != ConditionKind::kSubRule) return MarkChangedLeads(element);
  const SubRule* const sub_rule = FindElement(SubRulesInForce(), element.number);
  if (sub_rule == nullptr) return;
  for (int i = 1; i <= sub_rule->ReferenceKinds.kLast; ++i) {
    if (ElementHolds(ReferenceOf(*sub_rule, i))) MarkChangedLeads(ReferenceOf(*sub_rule, i));
  }
}

void RateFamilyA(const Statement& statement, const ComparedLeads& leads) {
  const int grade = FamilyAGrade(statement.Number);
  if (grade == 0 || !Credible(statement.Number)) return;
  // With fewer than kMaxLeads leads in either ECG, a region stays only if each ECG has some lead
  // that shows it. That may leave nothing of the statement, hence the second look at Present.
  if (RecordLeadCount < kMaxLeads || PreviousLeadCount < kMaxLeads) {
    // The two ECGs needn't see a region through the same lead.
    KeepComparableRegions(statement, [&](int region) {
      return AnyLeadOfRegion(region, [&](int lead) { return leads.LeadsPresent[lead]; }) &&
             AnyLeadOfRegion(region, PreviousEcgHas);
    });
    if (!Present(statement.Number)) return;
  }

  // The overall level is capped at kWorsened; the regions below keep the full grade.
  SetGrade(DynamicsFlags.FamilyALevel, std::min(grade, kWorsened));
  for (int slot = 1; slot <= kStatementSlots; ++slot) {
    const int region = SlotGroup(statement, slot);
    if (region == 0 || !In(statement.Number, region)) continue;
    SetGrade(DynamicsFlags.FamilyAGroupLevels[region], grade);
    MarkChangedLeadsOfSlot(SlotElement(statement, slot));
  }
}

// ---- Which statements stand together

void LetStrongerChangesPrevail() {
  // The order matters: 74 is still there when this condition is tested, and 119 then displaces it.
  // With 74 and 75 present but not 119, 74 stays and 75 goes.
  if (AnyPresent({74, 119})) {
    if (Present(119)) DropIf(Present, {74});
    DropIf(Present, {68, 85, 75, 84});
    if (Present(76)) AddStatement(76, 81, 0);
  }
  if (Present(68) && Present(85)) AddStatement(85, 68, 0);
  if (AnyPresent({68, 85})) Drop({75});
  if (Present(76) && Present(81)) AddStatement(81, 76, 0);
  // This can take back what StateMovedTransitionZone has stated earlier in the same run.
  if (AnyPresent({20, 79, 80, 119, 108, 101})) Drop({kTransitionZoneStatement});
}

}  // namespace

void ReportGrownAndShrunkFindings(const ComparedLeads& leads) {
  // Sizes are only comparable between equal lead sets.
  if (RuleMarked(kReservedComparisonRule) || !leads.SameLeadSet) return;
  ForEachElement(PreviousStatementRules, ConditionKind::kPreviousStatement, [](const PreviousStatementRule& rule) {
    if (!HasText(rule.Phrase)) return;
    ReportGrowth(rule);
    ReportShrinkage(rule);
  });
}

void AdjustComparisonStatements(const ComparedLeads& leads) {
  if (DynamicsFlags.QrsChangeCode > 0 && Present(76)) AddStatement(76, 81, 0);
  StateMovedTransitionZone(leads);
  // Comes before the rating, which would otherwise still see these statements.
  if (Present(101)) Drop({74, 68, 85, 75});
  for (const int number : OrderedStatements()) RateFamilyA(Statements[number], leads);
  if (Present(kLowerVoltageStatement) && VoltageFollowsQrsWidth()) Drop({kLowerVoltageStatement});
  // Comes last: the grades and marked leads of statements dropped here have already been recorded
  // by RateFamilyA and stay.
  LetStrongerChangesPrevail();
}

}  // namespace ecg::conclusion
