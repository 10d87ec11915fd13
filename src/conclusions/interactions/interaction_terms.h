#pragma once

#include "conclusions/statement_terms.h"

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

/// Unites statements that say the same: of each direction of ST the strong change absorbs the others.
void MergeStPairs();

/// kAcuteFocus absorbs kStrongStElevation, which keeps for it only the regions where no acute focus was found.
void MergeStElevationIntoAcuteFocus();

// The steps of ApplyStatementInteractions.
void SettleFocalFindings(InteractionState& state);
void SettleRepolarization(InteractionState& state);

}  // namespace ecg::conclusion
