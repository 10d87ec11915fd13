#include "conclusions/comparison/comparison.h"

#include <algorithm>

#include "conclusions/comparison/comparison_steps.h"
#include "conclusions/conclusion_codes.h"
#include "conclusions/evaluation/statement_rules.h"
#include "conclusions/evaluation/table_passes.h"
#include "conclusions/report_lines.h"
#include "conclusions/report_messages.h"
#include "conclusions/rule_base.h"
#include "recording/patient_info.h"
#include "recording/text_tables.h"

namespace ecg {
namespace {

using namespace conclusion;

void ClearDynamicsFlags() { DynamicsFlags = DynamicsFlagRecord{}; }

/// A pacemaker that lets the heart become fast or slow may have failed.
struct PacedRateAlarm {
  int row;
  int message;
  int statement;
};
constexpr PacedRateAlarm kPacedTachycardia{.row = 1, .message = kPacedTachycardiaMessage, .statement = 28};
constexpr PacedRateAlarm kPacedBradycardia{.row = 2, .message = kPacedBradycardiaMessage, .statement = 29};

void Raise(const PacedRateAlarm& alarm, float rate_change) {
  constexpr int kAlarmLevel = 6;
  if (InListMode()) {
    DynamicsLists.WorstLevel = kAlarmLevel;
    AddToList(DynamicsLists.AppearedRows, alarm.row);
  }
  DynamicsFlags.RowLevels[alarm.row] = kAlarmLevel;
  DynamicsFlags.ChangeLevel = kAlarmLevel;
  DynamicsUrgency = kMostUrgent;
  Status(alarm.statement) = StatementStatus::kStatedInRegion;
  ConclusionCodes[1] = alarm.statement;
  ReportLine(AnalysisMessages[alarm.message]);
  ReportLine("   " + TextOf(AnalysisMessages, kHeartRateMessage) + " " + FloatToPaddedStr(3, 0, rate_change));
}

/// Result: whether there was something to report.
bool ComparePacedRates() {
  const float rate = ValueNow(kRecordRow, EcgParameter::kHeartRate);
  const float change = ValueChange(kRecordRow, EcgParameter::kHeartRate);
  const bool fast = change > 9 && (rate >= 90 || ValueNow(kRecordRow, EcgParameter::kEpisodeRate) >= 90);
  const bool slow = change < -9 && rate <= 50;
  if (fast || slow) Raise(fast ? kPacedTachycardia : kPacedBradycardia, change);
  return fast || slow;
}

void ApplyComparisonRules(const ComparedLeads& leads) {
  ClearDynamicsRuleFlags();
  MarkConditionsOfPasses(kPreviousEcgPass, kPreviousEcgPass);
  MarkChangeConditions();
  ForEachElement(StatementChangeConditions, ConditionKind::kStatementChange, [](const auto& condition) {
    ConclusionState.StatementChangeMarks[condition.Number] = TestStatementSetCondition(condition);
  });
  MarkCurrentRegions(leads);
  ApplyStatementRules();
  MarkPhrases(RuleSet::kComparison);
}

void CompareFindings() {
  const ComparedLeads leads = CompareLeadSets();
  ApplyComparisonRules(leads);
  ReportIntervalChanges();
  ReportStatementChanges(leads);
  ReportGrownAndShrunkFindings(leads);
  AdjustComparisonStatements(leads);
  ListComparisonFindings(leads);
}

void RateTheChanges() {
  if (DynamicsFlags.ChangeLevel == 0) ReportLine(AnalysisMessages[kNoChangeMessage]);
  if (DynamicsUrgency == kMostUrgent) {
    ReportLine("2");
    ReportLine(AnalysisMessages[kCitoMessage]);
  }
  if (InListMode()) {
    DynamicsFlags.ChangeLevel = std::max(DynamicsLists.WorstLevel, DynamicsLists.ImprovementSeen ? kImproved : 0);
    return;
  }

  // What was there before, in leads that could show it, is no emergency.
  const bool known_already = DynamicsFlags.ChangeLevel < kWorsened && RecordLeadCount <= PreviousLeadCount &&
                             !RuleMarked(kReservedComparisonRule);
  if (known_already && UrgencyLevel >= kMostUrgent) UrgencyLevel = kMostUrgent - 1;
  RaiseTo(UrgencyLevel, DynamicsUrgency);
}

}  // namespace

bool HasPacemakerDiagnosis(const EcgResultRecord& result) {
  return result.RecordCodes[EcgRecordCode::kDiagnosis1] == kPacemakerDiagnosis ||
         result.RecordCodes[EcgRecordCode::kDiagnosis2] == kPacemakerDiagnosis;
}

void ComposeDynamics() {
  DynamicsUrgency = 0;
  DashOff = 0;
  ClearDynamicsFlags();
  DynamicsLists = DynamicsListRecord{};

  if (!HasPacemakerDiagnosis(EcgResult) && !HasPacemakerDiagnosis(PreviousEcgResult)) {
    CompareFindings();
    RateTheChanges();
  } else if (ComparePacedRates()) {
    RateTheChanges();
  }
  ReportLine("7");
}

}  // namespace ecg
