/*
 * Writes the stated findings in the order of OrderedStatements, notes in flags whether doubtful
 * ones and remarks are there, and lists the doubtful ones in a second run. Findings raise
 * UrgencyLevel, which CloseFindings may still lower before AdviseOnUrgency copies it to
 * ConclusionCodes[0]. Findings and remarks share one counter for their codes, so the order of the
 * calls is the order in that table.
 */
#include "conclusions/conclusion_report.h"

#include <algorithm>
#include <string>

#include "conclusions/compared_ecgs.h"
#include "conclusions/conclusion_codes.h"
#include "conclusions/report_lines.h"
#include "conclusions/report_messages.h"
#include "conclusions/statement_order.h"
#include "conclusions/statement_terms.h"
#include "conclusions/texts/statement_text.h"
#include "recording/ecg_result.h"
#include "recording/text_tables.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

using namespace conclusion;

/// A status that is listed among the doubtful ones although it lies above the stated ones.
constexpr int kHighDoubtfulStatus = 7;
// Compared strictly from both sides: at a rate of exactly 40 no case on the rate applies and the
// class of the rule base stands.
constexpr int kSlowRate = 40;

bool Doubtful(int number) { return (Present(number) && !Stated(number)) || Status(number) == kHighDoubtfulStatus; }

bool IsOfOneEcg(const Statement& statement) { return statement.StatementClass != StatementClass::kComparison; }

/// The urgency class, but for statements whose urgency depends on the circumstances.
int UrgencyOf(const Statement& statement) {
  // The first case that fits decides, so the order counts: kTChange with CodeMarked(9) is rated 4
  // even if it is doubtful too, which alone would give 6.
  const int number = statement.Number;
  if (number == kSlightTChange && StatedInRegion(13)) return 4;
  if (number == kTChange && CodeMarked(9)) return 4;
  if (number == kTChange && DoubtfulInRegion(kTChange)) return 6;
  if (IsAmong(number, {kRightBundleBranchBlockStatement, kLeftBundleBranchBlockStatement}) && !RuleMarked(722))
    return 2;
  if (number == 46 && RecordHeartRate > kSlowRate) return 2;
  if (number == 29 && RecordHeartRate < kSlowRate) return 3;
  if (number == 96 && RecordHeartRate < kSlowRate) return kMostUrgent;
  return statement.UrgencyClass;
}

// The urgency of an area only goes up, so levels 3, 5 and 2 leave 5 in any order. An Area beyond
// the table means that the areas follow from the regions of the statement; one below 1 raises
// nothing. Doubtful findings don't come here.
void RaiseAreaUrgency(const Statement& statement, int level) {
  const auto raise = [=](int area) { AreaUrgency[area] = std::max<int>(AreaUrgency[area], level); };
  if (statement.Area > AreaUrgency.kLast) {
    for (const int region : kAllRegions) {
      if (InOrDoubtful(statement.Number, region)) raise(GroupAreas[region]);
    }
  } else if (statement.Area >= 1) {
    raise(statement.Area);
  }
}

bool CanHaveMirrorImage(int number) {
  return (number == kAcuteFocus && RuleMarked(644)) ||
         IsAmong(number, {kProvenTChange, kStElevation, kStrongStElevation, kProvenStElevation});
}

void WriteNormalLine() {
  ReportLine("2");
  String_ToByteArray<100>("  " + TextOf(AnalysisMessages, kNormalMessage), StatementCodeText);
  ReportLine(AnalysisMessages[kNormalMessage]);
  ReportLine("1");
}

}  // namespace

bool ConclusionReport::ListFindings(bool reciprocal_changes) {
  if (!ListStated(reciprocal_changes)) return false;
  if (has_doubtful_) ListDoubtful();
  // Stated findings of urgency class 1 don't set abnormal_found_, so the normal line can follow
  // them. A remark prevents it, although ListRemarks writes the remark later.
  if (!abnormal_found_ && !has_doubtful_ && !has_remark_) WriteNormalLine();
  return true;
}

bool ConclusionReport::ListStated(bool reciprocal_changes) {
  for (const int number : OrderedStatements()) {
    const Statement& statement = Statements[number];
    if (!Present(number) || !IsOfOneEcg(statement)) continue;
    if (Doubtful(number)) {
      has_doubtful_ = true;
      continue;
    }
    if (FileOpenError > 0) return false;
    if (statement.UrgencyClass == kRemarkClass) {
      has_remark_ = true;
      continue;
    }

    const int level = UrgencyOf(statement);
    CountFinding(statement, level);
    RaiseAreaUrgency(statement, level);
    WriteStatementText(statement);
    if (reciprocal_changes && CanHaveMirrorImage(number)) {
      // Cleared so that the message comes once, behind the first statement that can have a mirror
      // image.
      reciprocal_changes = false;
      ReportLine("1");
      ReportLine(AnalysisMessages[kReciprocalChangesMessage]);
    }
  }
  return true;
}

void ConclusionReport::ListDoubtful() {
  ReportLine("3");
  ReportLine(std::string(25, ' ') + TextOf(AnalysisMessages, kRuleOutMessage));
  for (const int number : OrderedStatements()) {
    const Statement& statement = Statements[number];
    if (!Doubtful(number) || !IsOfOneEcg(statement)) continue;
    // Doubtful statements up to class 1 are written but not counted. The class of the rule base
    // decides this, not the level from UrgencyOf.
    if (statement.UrgencyClass > 1) CountFinding(statement, UrgencyOf(statement));
    WriteStatementText(statement);
  }
}

void ConclusionReport::CountFinding(const Statement& statement, int level) {
  if (statement.UrgencyClass > 1) abnormal_found_ = true;
  if (level <= kMostUrgent && level > UrgencyLevel) UrgencyLevel = level;
  NoteCode(statement);
  AppendStatementCode(statement);
}

void ConclusionReport::NoteCode(const Statement& statement) {
  // Counts first, so the codes start at entry 1 and entry 0 stays free for the urgency. When the
  // table is full, the counter runs on and further codes are dropped.
  if (++listed_code_count_ <= ConclusionCodes.kLast) ConclusionCodes[listed_code_count_] = statement.Number;
}

void ConclusionReport::CloseFindings() const {
  // Lowers 7 to 6, which drops the message below and makes AdviseOnUrgency choose kDoctorMessage.
  // It has to wait until the findings are counted, because a later one could raise the level
  // again.
  if (UrgencyLevel >= kMostUrgent && CodeMarked(72)) UrgencyLevel = kMostUrgent - 1;
  const bool comparison_has_alarmed = DynamicsUrgency == kMostUrgent;
  if (UrgencyLevel >= kMostUrgent && !comparison_has_alarmed) {
    ReportLine("2");
    ReportLine(AnalysisMessages[kCitoMessage]);
  }
  ReportLine("3");
  ReportLine("9");
}

void ConclusionReport::ListRemarks() {
  constexpr int kRemarkForFewLeads = 64;
  DashOff = 1;
  for (int number = 1; number < RuleCounts[ConditionKind::kStatement]; ++number) {  // the last one is never a remark
    const Statement* const statement = FindElement(Statements, number);
    if (statement == nullptr || !Stated(number) || statement->UrgencyClass != kRemarkClass) continue;
    if (LeadCount < 6 && statement->Number != kRemarkForFewLeads) return;
    NoteCode(*statement);
    WriteStatementText(*statement);
  }
}

void ConclusionReport::AdviseOnUrgency() const {
  ConclusionCodes[0] = UrgencyLevel;
  if (UrgencyLevel <= 3) return;
  ReportLine("10");
  ReportLine("3");
  ReportLine(AnalysisMessages[UrgencyLevel >= kMostUrgent ? kDoctorAtOnceMessage : kDoctorMessage]);
}

}  // namespace ecg
