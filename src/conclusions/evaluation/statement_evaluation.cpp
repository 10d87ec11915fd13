/*
 * Decides whether a statement holds, and in which regions, by one fixed sequence over marks that
 * the whole evaluation shares. Slots that hold fire first, their own exceptions then weaken or
 * remove them, and the best remaining slot sets the status. Exceptions to the statement as a whole
 * come next, acting on all of it or only on shared regions, and at last the slots are brought in
 * line with the regions. The order counts, because each step reads what the one before it left.
 * Exceptions can name other statements, so the result also depends on what has been evaluated so
 * far.
 */
#include "conclusions/evaluation/statement_evaluation.h"

#include <algorithm>

#include "conclusions/compared_ecgs.h"
#include "conclusions/conclusion_state.h"
#include "conclusions/rule_elements.h"
#include "conclusions/statement_terms.h"

namespace ecg {
namespace {

/// The statement of a comparison that is only made for regions in which the ECG has a finding.
constexpr int kChangeInRegionOfFinding = 74;

/// What exceptions make of a slot or a statement.
enum class Verdict { kKept, kDoubtful, kTakenBack };

/// A mere suspicion of WPW is no reason to hold back another statement.
bool ExceptionHolds(RuleReference exception) {
  if (!ElementHolds(exception)) return false;
  const bool is_wpw = exception.kind == ConditionKind::kStatement && exception.number == kWpwStatement;
  return !is_wpw || ConclusionState.StatementStatus[kWpwStatement] >= StatementStatus::kStated;
}

// Works directly on the shared entries of one statement: status, groups and slots are held by
// reference, so every intermediate value is in force at once and nothing is copied back at the
// end.
class StatementEvaluation {
 public:
  explicit StatementEvaluation(const Statement& statement)
      : statement_(statement),
        status_(ConclusionState.StatementStatus[statement.Number]),
        groups_(GroupMarks[statement.Number]),
        slots_(SlotStates[statement.Number]) {}

  void Run() {
    FireSlots();
    // When no slot has fired, no exception is heard and the region marks stay as they were.
    if (status_ == StatementStatus::kNotFound) return;
    for (int slot = 1; slot <= kStatementSlots; ++slot) {
      if (slots_[slot] != SlotState::kOff) ApplySlotExceptions(slot);
    }
    TakeStatusFromSlots();
    if (status_ == StatementStatus::kDropped) return;

    const Verdict verdict = ApplyStatementExceptions();
    if (verdict == Verdict::kTakenBack) {
      TakeBack();
      return;
    }
    if (verdict == Verdict::kDoubtful) MakeDoubtful();
    LetSlotsFollowGroups();
    // From here on the status alone says what is doubtful.
    ReplaceGroupMarks(GroupMark::kDoubtful, GroupMark::kMember);
  }

 private:
  /// A region whose slot has fired is not the statement's own until the exceptions have been heard.
  void FireSlots() {
    status_ = StatementStatus::kNotFound;
    for (int slot = 1; slot <= kStatementSlots; ++slot) {
      const RuleReference element = SlotElement(statement_, slot);
      // A slot that names another statement can't fire, whatever the status of that statement.
      const bool fires = element.kind != ConditionKind::kStatement && ElementHolds(element);
      slots_[slot] = fires ? SlotState::kOn : SlotState::kOff;
      if (!fires) continue;
      if (const int group = SlotGroup(statement_, slot)) groups_[group] = GroupMark::kSuperseded;
      status_ = StatementStatus::kStated;
    }
  }

  // One exception with reservation 0 settles the matter at once. The others only cast doubt, as a
  // reservation on the slot itself does from the start. The list ends at the first kind that is
  // not positive.
  Verdict SlotVerdict(int slot) const {
    Verdict verdict = statement_.SlotReservations[slot] > 0 ? Verdict::kDoubtful : Verdict::kKept;
    const auto& kinds = statement_.SlotExceptionKinds[slot];
    for (int i = 1; i <= kinds.kLast && kinds[i] > 0; ++i) {
      if (!ExceptionHolds({kinds[i], statement_.SlotExceptionNumbers[slot][i]})) continue;
      if (statement_.SlotExceptionReservations[slot][i] == 0) return Verdict::kTakenBack;
      verdict = Verdict::kDoubtful;
    }
    return verdict;
  }

  void ApplySlotExceptions(int slot) {
    const int group = SlotGroup(statement_, slot);
    const Verdict verdict = SlotVerdict(slot);
    if (verdict == Verdict::kTakenBack) {
      slots_[slot] = SlotState::kOff;
      // If slots 1 and 2 both fired for region 3 and slot 1 is taken back, the region becomes
      // kOutside here, but a kept slot 2 makes it kMember in TakeStatusFromSlots.
      if (group > 0 && groups_[group] == GroupMark::kSuperseded) groups_[group] = GroupMark::kOutside;
    } else if (verdict == Verdict::kDoubtful) {
      slots_[slot] = SlotState::kDoubtful;
    } else if (statement_.Number == kChangeInRegionOfFinding && (group == 0 || CurrentRegions[group] == 0)) {
      // Reached only by a slot free of doubt: a doubtful one stays doubtful without this look at
      // the current regions.
      slots_[slot] = SlotState::kOff;
    }
  }

  /// The best slot decides.
  void TakeStatusFromSlots() {
    int status = StatementStatus::kDropped;
    for (int slot = 1; slot <= kStatementSlots; ++slot) {
      const int group = SlotGroup(statement_, slot);
      if (slots_[slot] == SlotState::kOn) {
        status = std::max(status, group > 0 ? StatementStatus::kStatedInRegion : StatementStatus::kStated);
        if (group > 0) groups_[group] = GroupMark::kMember;
      } else if (slots_[slot] == SlotState::kDoubtful) {
        status = std::max(status, group > 0 ? StatementStatus::kDoubtfulInRegion : StatementStatus::kDoubtful);
        // A sure slot outweighs a doubtful one in either order. With slot 1 on and slot 2 doubtful
        // for region 5, this guard keeps kMember; the other way round, the branch above overwrites
        // kDoubtful.
        if (group > 0 && groups_[group] != GroupMark::kMember) groups_[group] = GroupMark::kDoubtful;
      }
    }
    status_ = status;
  }

  // The verdict only covers exceptions that act on the whole statement. Those that act by region
  // write their marks and the loop goes on, so a later exception can still take everything back.
  Verdict ApplyStatementExceptions() {
    Verdict verdict =
        statement_.StatementClass == StatementClass::kAlwaysDoubtful ? Verdict::kDoubtful : Verdict::kKept;
    for (int i = 1; i <= statement_.ExceptionKinds.kLast && statement_.ExceptionKinds[i] > 0; ++i) {
      const RuleReference exception{statement_.ExceptionKinds[i], statement_.ExceptionNumbers[i]};
      if (!ExceptionHolds(exception)) continue;
      const bool takes_back = statement_.ExceptionReservations[i] == 0;
      if (ActsByRegion(exception)) {
        MarkSharedGroups(exception.number, takes_back ? GroupMark::kSuperseded : GroupMark::kDoubtful);
      } else if (takes_back) {
        return Verdict::kTakenBack;
      } else {
        verdict = Verdict::kDoubtful;
      }
    }
    return verdict;
  }

  /// The first slot tells whether this is a statement about regions, whichever slot has fired.
  bool IsAboutRegions() const { return SlotGroup(statement_, 1) > 0; }

  /// Between two statements about regions an exception only concerns the regions that both have.
  bool ActsByRegion(RuleReference exception) const {
    // Asked only about an exception that holds. If the other statement is kDoubtful or kStated, it
    // was not found by region, and the exception then acts on the whole statement.
    if (exception.kind != ConditionKind::kStatement) return false;
    const int other = ConclusionState.StatementStatus[exception.number];
    return other != StatementStatus::kDoubtful && other != StatementStatus::kStated && IsAboutRegions();
  }

  void MarkSharedGroups(int other, int mark) {
    for (int group = 1; group <= kHeartRegions; ++group) {
      // Regions in which the other statement was doubtful count too once its Run is complete,
      // since that ends by turning their marks into kMember.
      if (GroupMarks[other][group] == GroupMark::kMember && conclusion::InOrDoubtful(statement_.Number, group))
        groups_[group] = mark;
    }
  }

  void TakeBack() {
    for (Byte& mark : groups_) {
      if (mark != GroupMark::kOutside) mark = GroupMark::kSuperseded;
    }
    slots_.Fill(SlotState::kOff);
    status_ = StatementStatus::kDropped;
  }

  void MakeDoubtful() {
    status_ = IsAboutRegions() ? StatementStatus::kDoubtfulInRegion : StatementStatus::kDoubtful;
    // This has to come before LetSlotsFollowGroups, which passes the doubt on to the slots of
    // these regions.
    ReplaceGroupMarks(GroupMark::kMember, GroupMark::kDoubtful);
  }

  void LetSlotsFollowGroups() {
    for (int slot = 1; slot <= kStatementSlots; ++slot) {
      const int group = SlotGroup(statement_, slot);
      // A slot without a region keeps its state. If it is on or doubtful, it saves the statement
      // from being dropped below, even when all regions are superseded.
      if (slots_[slot] == SlotState::kOff || group == 0) continue;
      if (groups_[group] == GroupMark::kSuperseded) slots_[slot] = SlotState::kOff;
      if (groups_[group] == GroupMark::kDoubtful) slots_[slot] = SlotState::kDoubtful;
    }
    if (std::count(slots_.begin(), slots_.end(), SlotState::kOff) == kStatementSlots) {
      status_ = StatementStatus::kDropped;
    }
  }

  void ReplaceGroupMarks(int old_mark, int new_mark) {
    std::replace(groups_.begin(), groups_.end(), old_mark, new_mark);
  }

  const Statement& statement_;
  Byte& status_;
  /// They are not cleared first: regions that no slot touches keep their marks.
  Table<Byte, 1, kHeartRegions>& groups_;
  Table<Byte, 1, kStatementSlots>& slots_;
};

}  // namespace

void EvaluateStatement(const Statement& statement) { StatementEvaluation(statement).Run(); }

}  // namespace ecg
