#include "conclusions/conclusion_pass.h"

#include <string>
#include <string_view>

#include "base/errors.h"
#include "base/record_file.h"
#include "conclusions/compared_ecgs.h"
#include "conclusions/comparison/comparison.h"
#include "conclusions/conclusion_codes.h"
#include "conclusions/conclusion_report.h"
#include "conclusions/conclusion_state.h"
#include "conclusions/evaluation/statement_rules.h"
#include "conclusions/evaluation/table_passes.h"
#include "conclusions/interactions/statement_interactions.h"
#include "conclusions/rule_base.h"
#include "conclusions/rule_stack.h"
#include "recording/conclusion_text.h"
#include "recording/processing_options.h"

namespace ecg {
namespace {

void ForgetEarlierConclusion() {
  RuleListingOff = 1;
  ClearRuleFlags();
  Statement103Mark = 0;
  DashOff = 0;
  MergedInto98 = 0;
  MergedInto103 = 0;
  UrgencyLevel = 1;
  StatementCodeText.length = 0;
  for (int i = 1; i <= ConclusionCodes.kLast; ++i) ConclusionCodes[i] = 0;
  STEK.depth = 0;
  TakeoverCount = 0;
  TakeoverList.Fill(0);
  TakeoverRuleKind.Fill(0);
  TakeoverRuleNumber.Fill(0);
  if (EcgSelector == EcgChoice::kFirstOfPair) FirstEcgStatementLeads.Fill(0);
  if (EcgSelector == EcgChoice::kSecondOfPair) SecondEcgStatementLeads.Fill(0);
}

InteractionOutcome ChooseStatements() {
  MarkConditionsOfPasses(1, kPreviousEcgPass - 1);
  MarkLeadPairConditions();
  ApplyStatementRules();
  MarkPhrases(RuleSet::kOneEcg);
  return ApplyStatementInteractions();
}

void SaveStateIfAsked(std::string_view name) {
  if (ConclusionSaveFlag == 0 || SilentMode != 0) return;
  const std::string path = RulePath(name);
  const ConclusionStateRecord& state = ConclusionState;
  const IoResult result = ReplaceFile(path, {reinterpret_cast<const char*>(&state), sizeof state});
  if (result != IoResult::kOk) throw Error("can't write " + path);
}

void KeepForComparison() {
  ConclusionCodeRecord.Statuses = ConclusionState.StatementStatus;
  ConclusionCodeRecord.GroupMarks = GroupMarks;
  ConclusionCodeRecord.PhraseMarks = ConclusionState.PhraseMarks;
}

void CompareAndClose(ConclusionReport& report) {
  DynamicsUrgency = 0;
  if (EcgSelector == EcgChoice::kSecondOfPair) ComposeDynamics();
  report.CloseFindings();
  SaveStateIfAsked("usd.tmp");
  report.ListRemarks();
  report.AdviseOnUrgency();
}

void Conclude() {
  ConclusionReport report;
  // Paced complexes say nothing of what the rules look for.
  if (HasPacemakerDiagnosis(EcgResult) ||
      (EcgSelector == EcgChoice::kSecondOfPair && HasPacemakerDiagnosis(PreviousEcgResult))) {
    if (EcgSelector > EcgChoice::kFirstOfPair) CompareAndClose(report);
    return;
  }

  const InteractionOutcome outcome = ChooseStatements();
  SaveStateIfAsked("uss.tmp");
  KeepForComparison();
  if (EcgSelector == EcgChoice::kFirstOfPair) return;
  if (report.ListFindings(outcome.ReciprocalChanges)) CompareAndClose(report);
}

}  // namespace

void ApplyConclusionRules() {
  ForgetEarlierConclusion();
  Conclude();
  TConclLogger::ConclSetDir();
}

}  // namespace ecg
