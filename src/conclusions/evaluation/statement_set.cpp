/*
 * Moves findings between statements after they have been evaluated. One statement can be absorbed
 * by an heir, which gains its regions together with the evidence for them, or it can lose to a
 * stronger one the regions that both hold. Status, region marks, slot states and the takeover list
 * are changed together, so that the evidence for an inherited region can still be found when its
 * heir is absorbed in turn.
 */
#include "conclusions/evaluation/statement_set.h"

#include <algorithm>

#include "conclusions/conclusion_state.h"
#include "conclusions/rule_elements.h"
#include "conclusions/rule_tables.h"
#include "conclusions/statement_terms.h"

namespace ecg {
namespace {

bool CanTakeOver(int absorbed, int heir, int group) {
  return GroupMarks[absorbed][group] == GroupMark::kMember && !conclusion::InOrDoubtful(heir, group);
}

bool HasGroupToTakeOver(int absorbed, int heir) {
  for (int group = 1; group <= kHeartRegions; ++group) {
    if (CanTakeOver(absorbed, heir, group)) return true;
  }
  return false;
}

bool SlotShowsGroup(int statement, int slot, int group) {
  return SlotStates[statement][slot] != SlotState::kOff && SlotGroup(Statements[statement], slot) == group;
}

/// The statement had found the region itself before it lost it to another one.
bool HasOwnEvidence(int statement, int group) {
  if (GroupMarks[statement][group] != GroupMark::kSuperseded) return false;
  for (int slot = 1; slot <= kStatementSlots; ++slot) {
    if (SlotShowsGroup(statement, slot, group)) return true;
  }
  return false;
}

void SetEvidence(int entry, int group, RuleReference element) {
  TakeoverRuleKind[entry][group] = element.kind;
  TakeoverRuleNumber[entry][group] = element.number;
}

/// The entry of the heir in TakeoverList, with what the absorbed statement has inherited earlier.
int PassOnEntry(int absorbed, int heir) {
  // If 5 was absorbed by 7 and 7 now by 9, then 9 simply takes over the entry of 7, unless it has
  // its own. In that case only the evidence for regions that 9 lacks is copied, and those regions
  // become its members.
  const int old_entry = TakeoverEntry(absorbed);
  int entry = TakeoverEntry(heir);
  if (entry == 0) {
    entry = old_entry > 0 ? old_entry : static_cast<int>(++TakeoverCount);
    TakeoverList[entry] = heir;
  } else if (old_entry > 0) {
    for (int group = 1; group <= kHeartRegions; ++group) {
      if (TakeoverRuleKind[old_entry][group] <= 0 || conclusion::InOrDoubtful(heir, group)) continue;
      SetEvidence(entry, group, {TakeoverRuleKind[old_entry][group], TakeoverRuleNumber[old_entry][group]});
      GroupMarks[heir][group] = GroupMark::kMember;
    }
  }
  return entry;
}

/// Of several slots for the region the last one stays as the evidence.
void PassOnSlots(int absorbed, int group, int entry) {
  // A region that the absorbed statement had itself inherited may have no slot here; its evidence
  // then stays as PassOnEntry left it.
  for (int slot = 1; slot <= kStatementSlots; ++slot) {
    if (!SlotShowsGroup(absorbed, slot, group)) continue;
    SetEvidence(entry, group, SlotElement(Statements[absorbed], slot));
    SlotStates[absorbed][slot] = SlotState::kOff;
  }
}

}  // namespace

int TakeoverEntry(int statement) {
  for (int entry = 1; entry <= TakeoverCount; ++entry) {
    if (TakeoverList[entry] == statement) return entry;
  }
  return 0;
}

void AddStatement(int absorbed, int heir, int level) {
  auto& status = ConclusionState.StatementStatus;
  // The status of the absorbed statement has to be read before the next line drops it.
  status[heir] = level != 0 ? level : std::max<int>(status[absorbed], status[heir]);
  status[absorbed] = StatementStatus::kDropped;
  // The status has changed by now even if no region moves. Testing first also avoids an entry in
  // the list for a heir that gains nothing.
  if (TakeoverCount == kMaxTakeovers || !HasGroupToTakeOver(absorbed, heir)) return;

  const int entry = PassOnEntry(absorbed, heir);
  for (int group = 1; group <= kHeartRegions; ++group) {
    if (!CanTakeOver(absorbed, heir, group)) continue;
    GroupMarks[absorbed][group] = GroupMark::kSuperseded;
    // Must come before the heir's mark is set, because HasOwnEvidence looks for kSuperseded. An
    // heir that regains a region through its own slots needs no foreign evidence.
    if (!HasOwnEvidence(heir, group)) PassOnSlots(absorbed, group, entry);
    GroupMarks[heir][group] = GroupMark::kMember;
  }
}

void SupersedeStatementGroups(int stronger, int weaker) {
  const int entry = TakeoverEntry(weaker);
  bool keeps_group = false;
  for (int group = 1; group <= kHeartRegions; ++group) {
    Byte& mark = GroupMarks[weaker][group];
    if (mark == GroupMark::kMember && GroupMarks[stronger][group] == GroupMark::kMember) mark = GroupMark::kSuperseded;
    if (mark == GroupMark::kMember) {
      keeps_group = true;
    } else if (entry > 0) {
      // Evidence goes with the region, or a later takeover would hand it on.
      SetEvidence(entry, group, {});
    }
  }
  // A weaker statement without any member region is dropped as well, even if the two share none.
  if (!keeps_group) ConclusionState.StatementStatus[weaker] = StatementStatus::kDropped;
}

}  // namespace ecg
