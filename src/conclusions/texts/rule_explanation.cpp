/*
 * Walks from an element of a statement down through rules and sub-rules and writes what it meets.
 * WriteElement sends conditions to their listing functions and rules to RunRule, which leads back
 * to WriteElement for their references. Each mode has its own pair of functions: the Explain ones
 * follow reasons that hold and clear marks, the List ones write everything. The walk passes leads
 * down through the shared ParentLeads and FoundLeads, and TakeRuleSteps bounds the amount of
 * output. BeginRuleWalk has to come before the first element.
 */
#include "conclusions/texts/rule_explanation.h"

#include <string>

#include "conclusions/evaluation/rule_variables.h"
#include "conclusions/rule_stack.h"
#include "conclusions/rule_tables.h"
#include "conclusions/texts/condition_listings.h"
#include "conclusions/texts/listing_words.h"
#include "conclusions/texts/statement_leads.h"

namespace ecg {
namespace {

using namespace rule_listing;

// Rules and sub-rules are counted in a separate table while two ECGs are compared; kRule is entry
// 1 there. An unknown kind has a count of 0, so CheckReference refuses every number of it.
int LoadedCount(int kind) {
  const bool has_two_tables = kind == ConditionKind::kRule || kind == ConditionKind::kSubRule;
  if (has_two_tables && RuleSetMode == RuleSet::kComparison) return DynamicsRuleCounts[kind - ConditionKind::kRule + 1];
  return HasEntry(RuleCounts, kind) ? static_cast<int>(RuleCounts[kind]) : 0;
}

/// A condition on statements has two lines of its own and at most one for each of its ten statements.
int MostLinesOf(int kind) { return kind == ConditionKind::kStatementChange ? 12 : 1; }

void WriteElement(RuleReference element, int statement) {
  // Rules are passed on before any steps are taken, since their own lines and references are
  // accounted for further down.
  if (element.kind == ConditionKind::kRule || element.kind == ConditionKind::kSubRule) {
    RunRule(element, statement);
    return;
  }
  // The steps for the largest possible output are taken in advance: 12 lines for a condition on
  // statements, one for others. An element that doesn't exist takes none, and nothing is written
  // once the steps are refused.
  if (!ElementExists(element) || !TakeRuleSteps(MostLinesOf(element.kind) * kStepsOfLine)) return;
  const int number = element.number;
  switch (element.kind) {
    case ConditionKind::kCode:
      return ListCodeCondition(CodeConditions[number], statement);
    case ConditionKind::kParameter:
      return ListParameterCondition(ParameterConditions[number], statement);
    case ConditionKind::kParameterPair:
      return ListParameterPairCondition(ParameterPairConditions[number], statement);
    case ConditionKind::kLeadPair:
      return ListLeadPairCondition(LeadPairConditions[number]);
    case ConditionKind::kChange:
      return ListChangeCondition(ChangeConditions[number], statement);
    case ConditionKind::kStatementChange:
      return ListStatementChangeCondition(StatementChangeConditions[number]);
    case ConditionKind::kStatement:
      // A statement is named but not followed any further. In a short explanation it stays silent.
      if (IsFullListing()) ReportLine(Words(kStatementLabel) + IntToPaddedStr(number, 0));
      return;
    default:
      return;
  }
}

void WriteNegation(const Rule& rule, int i) {
  if (rule.Negations[i] == 1) ReportText(Words(kNot));
}

/// A rule that follows the lead of another one passes on the leads of that one.
void OfferLeadsToReferences(const Rule& rule) {
  if (rule.Scope.LeadMode != LeadMode::kLeadOfRule) ParentLeads = ConditionLeads.Rules[rule.Number];
}

void TakeUpLeads(const Rule& rule) {
  // FoundLeads serves the lead text of the rule itself, ParentLeads the references below it.
  FoundLeads = ConditionLeads.Rules[rule.Number];
  OfferLeadsToReferences(rule);
}

/// A long line counts for more steps, so that circular rules can't fill the memory with it.
void WriteCommentLine(const std::string& label, const Rule& rule) {
  const std::string& line = RuleCommentLines[rule.CommentLine];
  // The size is counted in CP1251 bytes, one for each character. A line of 80 characters takes 10
  // steps on top of those of an ordinary line.
  if (TakeRuleSteps(kStepsOfLine + static_cast<int>(line.size() / 8))) ReportLine(label + Cp1251ToUtf8(line));
}

// ---- The explanation of what holds

/// An element that follows the lead of its rule has no leads of its own until it is tested in those of the rule. Each
/// keeps its place in the triple.
void RetestInParentLeads(RuleReference element) {
  // Works on the stored leads, which the listing function reads later, so it has to run before
  // WriteElement. With parent leads 2, 5 and 0 and a value only in lead 5, the result is 0, 5, 0.
  LeadTriple& leads = *FindConditionLeads(element);
  leads = {};
  for (int i = 1; i <= LeadTriple::kLast; ++i) {
    if (ParentLeads[i] != 0 && ValueInLead(element, ParentLeads[i]) != 0) leads[i] = ParentLeads[i];
  }
}

/// Whether a reference is the reason why its rule holds, or one of the reasons. Circumstances are none.
bool IsReason(const Rule& rule, int i) {
  switch (rule.Combination) {
    case RuleCombination::kWith:
      return i == 1;
    case RuleCombination::kOr:
    case RuleCombination::kOneOf:
      // Of alternatives, only the one that was noted as the first to hold is given as the reason.
      return i == FirstTrueReference[rule.Number];
    default:
      return true;
  }
}

void ExplainReference(const Rule& rule, int i, int statement) {
  const RuleReference reference = ReferenceOf(rule, i);
  if (!CheckReference(reference)) return;
  FollowReference([&] {
    WriteNegation(rule, i);
    // Only a reference that follows its rule is tested again; others keep the leads from their own
    // evaluation.
    if (FollowsLeadOfRule(reference)) RetestInParentLeads(reference);
    WriteElement(reference, statement);
    // A rule below may have put its own leads into ParentLeads. They are set back here, or the
    // next reference would be tested in the wrong leads.
    OfferLeadsToReferences(rule);
  });
}

void ExplainRule(const Rule& rule, int statement) {
  // A comment line replaces the whole explanation of the rule. It returns before the mark is
  // looked at, so the mark stays and no references are followed.
  if (HasEntry(RuleCommentLines, rule.CommentLine)) {
    WriteCommentLine("", rule);
    return;
  }
  // A rule that follows the lead of another may be needed again with different leads, so it is
  // explained each time and its mark is not asked for.
  if (rule.Scope.LeadMode != LeadMode::kLeadOfRule && !TakeMark(ConclusionState.RuleMarks[rule.Number])) return;
  TakeUpLeads(rule);
  if (rule.Combination > 0) WriteStatementLeads(statement, ConditionKind::kRule, rule.UseMark, rule.Scope);

  for (int i = 1; i <= rule.ReferenceKinds.kLast; ++i) {
    // An empty slot is skipped and doesn't end the loop, as later slots may still be in use.
    if (rule.ReferenceKinds[i] == ConditionKind::kNone || !IsReason(rule, i)) continue;
    ExplainReference(rule, i, statement);
    // One reason is enough for these two combinations. For kTheOnly it is the first reference in
    // use, as IsReason accepts them all.
    if (rule.Combination == RuleCombination::kOr || rule.Combination == RuleCombination::kTheOnly) break;
  }
}

/// Explains no more of its marked references than it needs. Statements are not among them.
void ExplainSubRule(const SubRule& sub_rule, int statement) {
  if (!TakeMark(ConclusionState.SubRuleMarks[sub_rule.Number])) return;
  int explained = 0;
  // With a required count of 2 and references 1, 3 and 4 holding, 1 and 3 are explained and 4 is
  // left out.
  for (int i = 1; i <= sub_rule.ReferenceKinds.kLast && explained < sub_rule.RequiredCount; ++i) {
    const RuleReference reference = ReferenceOf(sub_rule, i);
    if (reference.kind == ConditionKind::kNone || !CheckReference(reference)) continue;
    FollowReference([&] {
      if (reference.kind == ConditionKind::kStatement || !ElementHolds(reference)) return;
      // Counted even if WriteElement then writes nothing because the mark was taken earlier; it
      // has still helped to meet the required count.
      ++explained;
      WriteElement(reference, statement);
    });
  }
}

// ---- The full listing

std::string Connector(int combination, int i) {
  // The slot number decides, not the number of references written so far. The first slot has no
  // "with" before it, and for kTheOnly it is the strong one while the rest are weak.
  switch (combination) {
    case RuleCombination::kWith:
      return i > 1 ? Words(kWith) : "";
    case RuleCombination::kOr:
      return Words(kOr);
    case RuleCombination::kAnd:
      return Words(kAnd);
    case RuleCombination::kOneOf:
      return Words(kBlank);
    case RuleCombination::kTheOnly:
      return Words(i == 1 ? kStrong : kWeak);
    default:
      return "";
  }
}

void ListRule(const Rule& rule, int statement) {
  ReportText(Words(kRuleLabel) + IntToPaddedStr(rule.Number, 2) + " ");
  if (!HasEntry(Rules, rule.Number)) {
    ReportLine(" *****");
    return;
  }
  WriteHeadingRemarks(rule.Pass, rule.UseMark);
  if (HasText(rule.Comment)) ReportLine(Words(kCommentLabel) + RuleText(rule.Comment));
  // Unlike in ExplainRule, the replacement text is an addition here and the references are still
  // listed.
  if (HasEntry(RuleCommentLines, rule.CommentLine)) WriteCommentLine(Words(kReplacementLabel), rule);
  TakeUpLeads(rule);
  WriteStatementLeads(statement, ConditionKind::kRule, rule.UseMark, rule.Scope);
  ReportLine();

  for (int i = 1; i <= rule.ReferenceKinds.kLast; ++i) {
    const RuleReference reference = ReferenceOf(rule, i);
    if (reference.kind == ConditionKind::kNone || !CheckReference(reference)) continue;
    FollowReference([&] {
      // Each level of the walk indents by eight columns, so a depth of 2 gives 16 blanks before
      // the connector.
      ReportText(std::string(8U * STEK.depth, ' ') + Connector(rule.Combination, i));
      WriteNegation(rule, i);
      WriteElement(reference, statement);
      // Needed for the same reason as in ExplainReference: a nested rule may have changed
      // ParentLeads.
      OfferLeadsToReferences(rule);
    });
  }
}

/// Its references are only named.
void ListSubRule(const SubRule& sub_rule) {
  ReportText(Words(kSubRuleLabel) + IntToPaddedStr(sub_rule.Number, 2));
  WriteHeadingRemarks(sub_rule.RequiredCount, sub_rule.UseMark);
  ReportText("  " + RuleText(sub_rule.Text));
  if (sub_rule.Group > 0) ReportText("  " + TextOf(InfarctZoneNames, sub_rule.Group));
  ReportLine(Words(kAtLeastOpening) + IntToPaddedStr(sub_rule.RequiredCount, 0) + Words(kAtLeastClosing));

  int written = 0;
  for (int i = 1; i <= sub_rule.ReferenceKinds.kLast; ++i) {
    const RuleReference reference = ReferenceOf(sub_rule, i);
    if (reference.kind == ConditionKind::kNone) continue;
    // The count is raised before the test, so the line breaks before the 6th and the 12th
    // reference: five fit on the first line and six on the next.
    if (++written % 6 == 0) ReportLine();
    // Slot, kind and number: slot 3 with element 17 of kind 2 reads "3- 2. 17".
    ReportText(' ' + IntToPaddedStr(i, 2) + "- " + IntToPaddedStr(reference.kind, 0) + "." +
               IntToPaddedStr(reference.number, 3) + "      ");
  }
  ReportLine();
}

}  // namespace

bool CheckReference(RuleReference reference) {
  if (reference.number >= 1 && reference.number <= LoadedCount(reference.kind)) return true;
  // The complaint takes steps like any other line. When they have run out it is left unwritten,
  // but the reference is still refused.
  if (TakeRuleSteps(kStepsOfLine)) {
    ReportLine(Words(kWrongNumber) + IntToPaddedStr(reference.kind, 0) + "." + IntToPaddedStr(reference.number, 0));
  }
  return false;
}

void RunRule(RuleReference element, int statement) {
  if (element.kind == ConditionKind::kRule) {
    // A rule number beyond the table fails this test even in a full listing and is then left to
    // ElementExists.
    if (IsFullListing() && HasEntry(Rules, element.number)) {
      ListRule(RulesInForce()[element.number], statement);
    } else if (ElementExists(element)) {
      ExplainRule(RulesInForce()[element.number], statement);
    }
  } else if (element.kind != ConditionKind::kSubRule) {
    ReportLine("неверно обращение к Pec56");
  } else if (const SubRule* const sub_rule = FindElement(SubRulesInForce(), element.number)) {
    IsFullListing() ? ListSubRule(*sub_rule) : ExplainSubRule(*sub_rule, statement);
  }
}

void ListRuleConditions(RuleReference element, int statement) {
  // Elements about other statements are refused only as the starting point. As references further
  // down they still reach WriteElement.
  if (element.kind == ConditionKind::kStatement || element.kind == ConditionKind::kStatementChange) return;
  BeginRuleWalk();
  WriteElement(element, statement);
}

}  // namespace ecg
