#pragma once

#include <string>
#include <vector>

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "conclusions/rule_records.h"

namespace ecg {

// How the comparison rates the changes. Levels come from the rule base: 0 = no change, kImproved, and from kWorsened on
// how much worse it is.

inline constexpr int kImproved = 1;
inline constexpr int kWorsened = 2;

struct QrsChange {
  static constexpr int kBlockReceded = 1;   ///< a block has gone, become incomplete or changed sides
  static constexpr int kBlockAppeared = 2;  ///< with a wider QRS, or in the place of the other side's
  static constexpr int kRhythmEnded = 3;    ///< that of statement 35 or 55
  static constexpr int kRhythmBegan = 4;
};

/// The statements that have an entry in StatementLevels; 0 = none.
inline constexpr Table<int, 1, 32> StatementLevelSlots{69, 106, 112, 113, 70, 108, 101, 77, 119, 20, 72,
                                                       66, 79,  80,  0,   84, 74,  68,  85, 75,  0,  76,
                                                       81, 0,   0,   0,   71, 82,  83,  89, 0,   114};

/// Family A are the statements on changes of ST and T, family B those on changes of the QRS complex.
struct DynamicsFlagRecord {
  /// Of the change that was reported last; in list mode the highest of all.
  Integer ChangeLevel;
  /// A QrsChange; 0 = none.
  Byte QrsChangeCode;
  Integer FamilyALevel;
  Table<Byte, 1, kHeartRegions> FamilyAGroupLevels;
  Table<Byte, 1, kHeartRegions> FamilyBGroupLevels;
  /// 1 = a statement of family A rests on the lead.
  Table<Byte, 1, kMaxLeads> ChangedLeads;
  // In list mode: by PreviousStatementRule, by row of ComparisonStatements, and by entry of StatementLevelSlots.
  Table<Byte, 1, kMaxPreviousStatementRules> PhraseLevels;
  Table<Integer, 1, kChangeRows> RowLevels;
  Table<Integer, 1, 32> StatementLevels;
};
/// The result of a comparison, for its caller.
RECORDED(DynamicsFlagRecord) DynamicsFlags;

/// Above 0 = list mode: the changes are also rated one by one and collected in DynamicsLists. Always 0.
RECORDED(Byte) DynamicsListMode;

/// A list keeps its first ten entries.
struct DynamicsListRecord {
  // Rows of ComparisonStatements; 1 and 2 also stand for a paced heart that has become fast or slow.
  std::vector<int> AppearedRows;
  std::vector<int> DisappearedRows;
  // Texts.
  std::vector<std::string> IncreasedPhrases;
  std::vector<std::string> DecreasedPhrases;
  std::vector<std::string> WorsenedStatements;
  std::vector<std::string> ImprovedStatements;
  int WorstLevel = 0;
  bool ImprovementSeen = false;
};
RECORDED(DynamicsListRecord) DynamicsLists;

}  // namespace ecg
