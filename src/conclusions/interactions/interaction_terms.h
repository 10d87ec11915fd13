#pragma once

#include "conclusions/statement_terms.h"

// The wording of a statement belongs to the rule base. The fixed rules rely on these roles, the stronger ones first:
//
//   27                      a focal finding (an infarction) with signs of an acute stage
//   13, 53, 122, 67         focal findings without them
//   52, 121, 118, 119       findings of a region that absorb changes of ST and T
//   98 and 14, 100 and 11   changes of ST; the first of each pair absorbs the second, and the second pair is what
//                           the first one looks like from the opposite side
//   57, 19, 3               changes of T
//   103, 1, 18, 16, 58      slight changes of ST and T
//   88                      a statement that only stands where there is nothing but slight changes
namespace ecg::conclusion {

/// What the rules note for those that follow.
struct InteractionState {
  /// In how many regions something stronger than slight changes was found, before any was superseded.
  int GroupCount = 0;
  bool ReciprocalChanges = false;
  /// There is a change of ST that leaves no room for statement 88.
  bool StrongFinding = false;
  bool Keep88 = false;
};

// Levels of a merge: the status that the absorbing statement gets.
inline constexpr int kSurerOfBoth = 0;
inline constexpr int kAsDoubtfulInRegion = StatementStatus::kDoubtfulInRegion;
inline constexpr int kAsStatedInRegion = StatementStatus::kStatedInRegion;

/// The regions that lie opposite to the inferior wall.
inline constexpr Numbers kFrontRegions{HeartRegion::kAnterior, HeartRegion::kAnteroseptal, HeartRegion::kHighLateral};

/// Merges those of the statements that pass the test, one after the other, into another one.
void MergeIf(bool (&test)(int statement), Numbers statements, int into, int level = kSurerOfBoth);

/// Takes a region from a statement that holds there. Result: whether it did.
bool SupersedeIn(int statement, int region);

/// Drops a statement that holds in no region, also one that never did.
void Prune(int statement);

/// Unites statements that say the same: 98 absorbs 14 and 1, and 100 absorbs 11.
void MergeStPairs();

/// Statement 27 absorbs 98, which keeps for it only the regions where 27 wasn't found.
void Merge98Into27();

// The steps of ApplyStatementInteractions.
void SettleFocalFindings(InteractionState& state);
void SettleRepolarization(InteractionState& state);

}  // namespace ecg::conclusion
