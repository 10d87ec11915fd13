#include <algorithm>
#include <optional>

#include "conclusions/comparison/comparison_steps.h"
#include "conclusions/evaluation/statement_phrases.h"
#include "conclusions/report_lines.h"
#include "conclusions/report_messages.h"
#include "conclusions/statement_order.h"
#include "recording/text_tables.h"

namespace ecg::conclusion {
namespace {

constexpr int kRightBlock = kRightBundleBranchBlockStatement;
constexpr int kLeftBlock = kLeftBundleBranchBlockStatement;
/// The one statement whose leads are compared one by one.
constexpr int kStatementByLeads = 7;

// Columns of StatementChangeTable::Levels that count without an extra condition.
constexpr int kAppearanceLevel = 0;
constexpr int kDisappearanceLevel = 3;

/// A change of the QRS duration that is more than an error of measurement, in seconds.
constexpr double kQrsTolerance = 0.02;

/// Whether an ECG has the leads in which a statement would show.
bool CanShow(int statement, const auto& has_lead) {
  if (IsAmong(statement, {5, 6})) {
    return std::ranges::all_of(Numbers{kLeadI, kLeadII, kLeadIII, kLeadAvl, kLeadAvf}, has_lead);
  }
  if (IsAmong(statement, {15, kRightBlock, 90})) return std::ranges::any_of(Numbers{kLeadV1, kLeadV2}, has_lead);
  if (IsAmong(statement, {kLeftBlock, 91})) {
    return std::ranges::any_of(Numbers{kLeadV5, kLeadV6, kLeadI, kLeadII}, has_lead);
  }
  return true;
}

/// Statements 90, 91 and 92 are the lesser forms of these three.
std::optional<int> FullFormOf(int statement) {
  if (statement == 90) return kRightBlock;
  if (statement == 91) return kLeftBlock;
  if (statement == 92) return kWpwStatement;
  return std::nullopt;
}

bool WidensQrs(int statement) { return IsAmong(statement, {kRightBlock, kLeftBlock, kWpwStatement}); }

/// Whether the other ECG has the leads in which a statement was seen: all of them, or all but one of three and more.
bool OtherEcgHasItsLeads(const Table<Byte, 1, kLeadSlots>& seen_in, int last_slot, const auto& other_has) {
  int seen = 0;
  int shared = 0;
  for (int slot = 1; slot <= last_slot; ++slot) {
    if (seen_in[slot] != 1) continue;
    ++seen;
    if (other_has(slot)) ++shared;
  }
  return shared == seen || (shared > 1 && shared == seen - 1);
}

/// One row of the table: a statement whose coming and going is worth a line.
class ChangeRow {
 public:
  ChangeRow(int row, const Statement& statement, const ComparedLeads& leads)
      : row_(row), statement_(statement), number_(statement.Number), leads_(leads) {}

  void Report() const {
    if (!BothCanShowIt() || !PassesMainCondition()) return;
    if (!Present(number_) && WasStated(number_)) {
      ReportDisappearance();
    } else if (Present(number_) && Status(number_) <= StatementStatus::kStatedInRegion) {
      ReportAppearance();
    }
  }

 private:
  auto HasLeadNow() const {
    return [this](int lead) { return leads_.LeadsPresent[lead]; };
  }

  bool BothCanShowIt() const {
    return RecordLeadCount == PreviousLeadCount || (CanShow(number_, HasLeadNow()) && CanShow(number_, PreviousEcgHas));
  }

  bool PassesMainCondition() const {
    const RuleReference condition{table_.MainConditionKind[row_], table_.MainConditionNumber[row_]};
    const int negation = table_.MainNegation[row_];
    const int mark = MarkOf(condition);
    return !IsGiven(condition) || !((negation == 0 && mark == 0) || (negation == 1 && mark == 1));
  }

  bool MeetsExtraCondition(int extra) const {
    return IsMet({table_.ExtraConditionKinds[row_][extra], table_.ExtraConditionNumbers[row_][extra]},
                 table_.ExtraConditionNegations[row_][extra]);
  }

  /// Among the other statements that can stand for this one.
  bool AnyRelative(const auto& test) const {
    const auto& related = StatementOrderRecord.RelatedStatements;
    return HasEntry(related, statement_.RelatedGroup) &&
           std::ranges::any_of(related[statement_.RelatedGroup],
                               [&](int other) { return IsStatementNumber(other) && other != number_ && test(other); });
  }

  void WriteLine(int message, const ConclusionCopy& conclusion) const {
    ReportText(AnalysisMessages[message]);
    WritePhraseTexts(statement_, PhrasePlacement::kBeforeText, conclusion.PhraseMarks);
    ReportText(RuleText(statement_.StatementText));
    WritePhraseTexts(statement_, PhrasePlacement::kAfterText, conclusion.PhraseMarks);
    ReportLine();
  }

  // ---- Disappearance

  void ReportDisappearance() const {
    if (const auto full = FullFormOf(number_); full && Stated(*full)) {
      DynamicsFlags.QrsChangeCode = QrsChange::kBlockReceded;
    }
    if (AnyRelative([](int other) { return Present(other) && !WasPresent(other); })) return;
    NoteQrsAtDisappearance();
    if (MayOnlyBeHidden()) return;
    if (InListMode() && !ListDisappearance()) return;
    DynamicsFlags.ChangeLevel = kImproved;
    WriteLine(kDisappearedMessage, PreviousConclusionCodeRecord);
  }

  void NoteQrsAtDisappearance() const {
    const bool narrower =
        ValueNow(kRecordRow, EcgParameter::kQrs) < ValueBefore(kRecordRow, EcgParameter::kQrs) - kQrsTolerance;
    const bool changed_sides =
        (number_ == kRightBlock && Stated(kLeftBlock)) || (number_ == kLeftBlock && Stated(kRightBlock));
    if ((WidensQrs(number_) && narrower) || changed_sides) DynamicsFlags.QrsChangeCode = QrsChange::kBlockReceded;
    if (IsAmong(number_, {35, 55})) DynamicsFlags.QrsChangeCode = QrsChange::kRhythmEnded;
  }

  /// By another finding, or for want of leads.
  bool MayOnlyBeHidden() const {
    if (number_ == 28) return WasFound(29);
    if (number_ == 6) return ConclusionState.StatementChangeMarks[23] == 0;
    if (number_ == 37) return AnyFound({55, 35, 87, 48, 46, 86});
    return number_ == kStatementByLeads &&
           !OtherEcgHasItsLeads(FirstEcgStatementLeads[number_], kLeadSlots, HasLeadNow());
  }

  /// Result: false when an extra condition says that the disappearance means nothing.
  bool ListDisappearance() const {
    int level = table_.Levels[row_][kDisappearanceLevel];
    for (const int extra : {3, 4}) {
      if (!MeetsExtraCondition(extra)) continue;
      level = table_.Levels[row_][extra + 1];
      if (level == 0) return false;
      break;
    }
    if (level != 0) AddToList(DynamicsLists.DisappearedRows, row_);
    if (level == kImproved) {
      DynamicsLists.ImprovementSeen = true;
      DynamicsFlags.RowLevels[row_] = kImproved;
    }
    return true;
  }

  // ---- Appearance

  void ReportAppearance() const {
    if (const auto full = FullFormOf(number_); full && WasStated(*full)) {
      DynamicsFlags.QrsChangeCode = QrsChange::kBlockReceded;
    }
    const std::optional<int> level = LevelOfExtraConditions();
    if (!level || !IsNews(*level)) return;
    NoteQrsAtAppearance();
    if (number_ == kStatementByLeads &&
        !OtherEcgHasItsLeads(SecondEcgStatementLeads[number_], kMaxLeads, PreviousEcgHas)) {
      return;
    }
    if (InListMode()) ListAppearance(*level > 0 ? *level : int{table_.Levels[row_][kAppearanceLevel]});
    DynamicsFlags.ChangeLevel = kWorsened;
    WriteLine(kAppearedMessage, ConclusionCodeRecord);
  }

  /// 0 = no extra condition is met; none = one says that nothing has become worse.
  std::optional<int> LevelOfExtraConditions() const {
    int level = 0;
    for (const int extra : {1, 2}) {
      if (!MeetsExtraCondition(extra)) continue;
      if (table_.Levels[row_][extra] < kWorsened) return std::nullopt;
      RaiseTo(level, table_.Levels[row_][extra]);
    }
    return level;
  }

  /// A finding that was there before, if under another name, is only news when an extra condition makes it so.
  bool IsNews(int level) const {
    if (WasPresent(number_) && IsAmong(level, {0, 35, 38})) return false;
    if (level == 0 && AnyRelative([](int other) { return !Present(other) && WasPresent(other); })) return false;
    return number_ != 6 || ConclusionState.StatementChangeMarks[50] == 0;
  }

  void NoteQrsAtAppearance() const {
    const bool wider =
        ValueNow(kRecordRow, EcgParameter::kQrs) > ValueBefore(kRecordRow, EcgParameter::kQrs) + kQrsTolerance;
    const bool changed_sides =
        (number_ == kRightBlock && WasStated(kLeftBlock)) || (number_ == kLeftBlock && WasStated(kRightBlock));
    Byte& code = DynamicsFlags.QrsChangeCode;
    if ((WidensQrs(number_) && wider) || changed_sides) code = QrsChange::kBlockAppeared;
    if (IsAmong(number_, {35, 55}) && code == 0) code = QrsChange::kRhythmBegan;
  }

  void ListAppearance(int level) const {
    if (level == 0) return;
    RaiseTo(DynamicsLists.WorstLevel, level);
    DynamicsFlags.RowLevels[row_] = level;
    AddToList(DynamicsLists.AppearedRows, row_);
  }

  const StatementChangeTable& table_ = ComparisonStatements;
  const int row_;
  const Statement& statement_;
  const int number_;
  const ComparedLeads& leads_;
};

}  // namespace

void ReportStatementChanges(const ComparedLeads& leads) {
  for (int row = 1; row <= kChangeRows; ++row) {
    const Statement* const statement = FindElement(Statements, ComparisonStatements.Statement[row]);
    if (statement != nullptr) ChangeRow(row, *statement, leads).Report();
  }

  // Statements 70 and 71 would only repeat what these rows have said.
  for (const int row : {35, 36, 38, 39, 42, 43, 45}) {
    if (DynamicsFlags.RowLevels[row] > kWorsened) DropIf(Present, {70});
    if (DynamicsFlags.RowLevels[row] == kImproved) DropIf(Present, {71});
  }
}

}  // namespace ecg::conclusion
