/*
 * Runs the test of one element over the leads of its scope and turns the results into a mark.
 * EvalLeadListRule picks one of three ways by LeadMode; they leave the leads in FoundLeads, and
 * Mark copies these to ConditionLeads before the next test starts them anew. In a list of leads,
 * those that the record or, in a comparison, the previous ECG lacks count as missing, not as
 * failed.
 */
#include "conclusions/evaluation/lead_lists.h"

#include "conclusions/compared_ecgs.h"
#include "conclusions/evaluation/condition_tests.h"
#include "conclusions/rule_tables.h"
#include "recording/ecg_result.h"
#include "recording/lead_list.h"

namespace ecg {
namespace {

void NoteFoundLead(int lead) {
  // There is room for three: when five leads hold, the mark can be 5 while FoundLeadCount stays at
  // 3.
  if (FoundLeadCount < LeadTriple::kLast) FoundLeads[++FoundLeadCount] = lead;
}

int TestInOneLead(int lead, const LeadTest& test) {
  if (lead != kRecordRow && !LeadAvailable(lead)) return 0;
  const int value = test(lead);
  // Set after the test, because the test of a rule can run over leads itself and overwrite both.
  // The lead is noted even if the value is 0.
  FoundLeadCount = 1;
  FoundLeads[1] = lead;
  return value;
}

/// At least a third of the leads must be there to show it.
bool HoldsInEveryLead(const LeadScope& scope, const LeadTest& test) {
  int held = 0;
  int missing = 0;
  for (const int lead : scope.TestedLeads) {
    if (lead < 1) break;
    if (!LeadAvailable(lead)) {
      ++missing;
      continue;
    }
    if (test(lead) == 0) return false;
    ++held;
    NoteFoundLead(lead);
  }
  // With six leads listed, 2 that hold and 4 missing are enough (4 >= 4), 1 and 5 are not (2 < 5).
  return held > 0 && 2 * held >= missing;
}

/// Missing leads might have shown it too, but a good part of the asked number must really do so.
int CountIfEnoughLeads(const LeadScope& scope, const LeadTest& test) {
  int held = 0;
  int missing = 0;
  for (const int lead : scope.TestedLeads) {
    if (lead < 1) break;
    if (!LeadAvailable(lead)) {
      ++missing;
    } else if (test(lead) == 1) {
      ++held;
      NoteFoundLead(lead);
    }
  }
  const int asked = scope.LeadCount;
  // When 5 leads are asked, a full record needs 3 that hold (2.45), a shorter one 2 (1.75). Held
  // and missing leads together must also reach 5.
  const double least_part = RecordLeadCount == kMaxLeads ? 0.49 : 0.35;
  return held + missing < asked || held < least_part * asked ? 0 : held;
}

template <class Condition>
void Mark(const Condition& condition, bool (*test)(const Condition&, int), auto& marks, auto& leads) {
  marks[condition.Number] = EvalLeadListRule(condition.Scope, [&](int lead) { return test(condition, lead); });
  KeepFoundLeads(leads[condition.Number]);
}

}  // namespace

bool RecordHasLead(int lead) {
  if (lead < 1 || lead > kMaxLeads) return false;
  for (int position = 1; position <= RecordLeadCount; ++position) {
    if (LeadList[position] == lead) return true;
  }
  return false;
}

bool LeadAvailable(int lead) {
  return RecordHasLead(lead) && (RuleSetMode == RuleSet::kOneEcg || PreviousLeadsPresent[lead] == 1);
}

// The scope is a copy, since a test can rewrite the leads of the rule that it belongs to.
int EvalLeadListRule(LeadScope scope, const LeadTest& test) {
  FoundLeadCount = 0;
  // The modes are compared by size, so a new LeadMode must get a number on the right side of
  // kFirst and kSome.
  if (scope.LeadMode < LeadMode::kFirst) return TestInOneLead(kRecordRow, test);
  if (scope.LeadMode == LeadMode::kFirst) return TestInOneLead(scope.TestedLeads[1], test);
  if (scope.LeadMode < LeadMode::kSome) return HoldsInEveryLead(scope, test);
  return CountIfEnoughLeads(scope, test);
}

void KeepFoundLeads(LeadTriple& leads) {
  for (int i = 1; i <= FoundLeadCount; ++i) leads[i] = FoundLeads[i];
}

void MarkCondition(const CodeCondition& condition) {
  Mark(condition, TestCodeCondition, ConclusionState.CodeConditionMarks, ConditionLeads.CodeConditions);
}

void MarkCondition(const ParameterCondition& condition) {
  Mark(condition, TestParameterCondition, ConclusionState.ParameterConditionMarks, ConditionLeads.ParameterConditions);
}

void MarkCondition(const ParameterPairCondition& condition) {
  Mark(condition, TestParameterPairCondition, ConclusionState.ParameterPairConditionMarks,
       ConditionLeads.ParameterPairConditions);
}

void MarkCondition(const ChangeCondition& condition) {
  Mark(condition, TestChangeCondition, ConclusionState.ChangeConditionMarks, ConditionLeads.ChangeConditions);
}

}  // namespace ecg
