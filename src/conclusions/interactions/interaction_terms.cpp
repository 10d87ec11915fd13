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
  if (Present(98)) {
    MergeIf(Present, {14}, 98);
    MergeIf(Stated, {1}, 98, Status(98));
  }
  if (Present(100)) MergeIf(Present, {11}, 100);
}

void Merge98Into27() {
  for (const int region : kAllRegions) {
    if (FoundIn(27, region)) GroupMarks[98][region] = GroupMark::kSuperseded;
  }
  AddStatement(98, 27, kAsStatedInRegion);
}

}  // namespace ecg::conclusion
