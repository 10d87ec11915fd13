/*
 * Folds statements into one another or takes single regions from them, working on the shared
 * statuses and GroupMarks, so that later rules meet fewer statements that overlap.
 */
#include "conclusions/interactions/interaction_terms.h"

#include "conclusions/evaluation/statement_set.h"

namespace ecg::conclusion {

void MergeIf(bool (&test)(int statement), Numbers statements, int into, int level) {
  for (const int statement : statements) {
    if (test(statement)) AddStatement(statement, into, level);
  }
}

bool SupersedeIn(int statement, int region) {
  if (!In(statement, region)) return false;
  GroupMarks[statement][region] = GroupMark::kSuperseded;
  return true;
}

void Prune(int statement) {
  if (!InAny(statement, kAllRegions)) Drop({statement});
}

void MergeStPairs() {
  if (Present(kStrongStElevation)) {
    MergeIf(Present, {kStElevation}, kStrongStElevation);
    // Passing the strong change's own status as the level lets a slight one join without making it
    // any surer.
    MergeIf(Stated, {kSlightStElevation}, kStrongStElevation, Status(kStrongStElevation));
  }
  if (Present(kStrongStDepression)) MergeIf(Present, {kStDepression}, kStrongStDepression);
}

void MergeStElevationIntoAcuteFocus() {
  for (const int region : kAllRegions) {
    // Has to come before the merge below, which would otherwise still meet the strong elevation in
    // these regions.
    if (FoundIn(kAcuteFocus, region)) GroupMarks[kStrongStElevation][region] = GroupMark::kSuperseded;
  }
  AddStatement(kStrongStElevation, kAcuteFocus, kAsStatedInRegion);
}

}  // namespace ecg::conclusion
