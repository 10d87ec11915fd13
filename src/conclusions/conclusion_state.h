#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "conclusions/heart_regions.h"
#include "conclusions/rule_records.h"

namespace ecg {

// What the rules have found out about the ECG under analysis. Elements of the rule base are known by their numbers.

// ---- What holds

/// Whether a statement is part of the conclusion: from kDoubtful on it is.
struct StatementStatus {
  static constexpr int kNotFound = 0;
  static constexpr int kDropped = 1;  ///< found, but taken back or merged into another statement
  static constexpr int kDoubtful = 2;
  static constexpr int kDoubtfulInRegion = 3;  ///< in one of the regions that its GroupMarks name
  static constexpr int kStated = 4;
  static constexpr int kStatedInRegion = 5;
};

/// [variant condition][phrase].
using PhraseMarkTable = Table<Byte, 1, kMaxVariantConditions, 1, 2>;

/// Marks: 0 = the element doesn't hold or has been explained already, else it holds; a mark can be the number of leads
/// in which it does. The rules of one ECG and those of the comparison share RuleMarks and SubRuleMarks.
struct ConclusionStateRecord {
  Table<Byte, 1, kMaxCodeConditions> CodeConditionMarks;
  Table<Byte, 1, kMaxParameterConditions> ParameterConditionMarks;
  Table<Byte, 1, kMaxParameterPairConditions> ParameterPairConditionMarks;
  Table<Byte, 1, kMaxLeadPairConditions> LeadPairConditionMarks;
  Table<Byte, 1, kMaxRules> RuleMarks;
  Table<Byte, 1, kMaxSubRules> SubRuleMarks;
  Table<Byte, 1, kMaxStatements> StatementStatus;
  PhraseMarkTable PhraseMarks;
  Table<Byte, 1, kMaxChangeConditions> ChangeConditionMarks;
  Table<Byte, 1, kMaxStatementChangeConditions> StatementChangeMarks;
};
static_assert(sizeof(ConclusionStateRecord) == 2532);  // the files "uss.tmp" and "usd.tmp" hold one

RECORDED(ConclusionStateRecord) ConclusionState;
/// 1 would save ConclusionState in these files; always 0.
RECORDED(Byte) ConclusionSaveFlag;

/// Statements that other parts of the analysis ask for.
inline constexpr int kRightBundleBranchBlockStatement = 24;
inline constexpr int kLeftBundleBranchBlockStatement = 25;
inline constexpr int kWpwStatement = 44;

/// By rule: the reference (1..5) that was enough to make it hold; 0 = there was none.
RECORDED(Table<SmallInt, 1, kMaxRules>) FirstTrueReference;

// ---- In which leads

/// Lead numbers; 0 = empty, and others may follow.
using LeadTriple = Table<Byte, 1, 3>;

/// The first leads in which an element holds, by its kind and number.
struct ConditionLeadTables {
  Table<LeadTriple, 1, kMaxCodeConditions> CodeConditions;
  Table<LeadTriple, 1, kMaxParameterConditions> ParameterConditions;
  Table<LeadTriple, 1, kMaxParameterPairConditions> ParameterPairConditions;
  Table<LeadTriple, 1, kMaxRules> Rules;
  Table<LeadTriple, 1, kMaxChangeConditions> ChangeConditions;
};
RECORDED(ConditionLeadTables) ConditionLeads;

/// The leads that the latest test of an element over its leads has found, and their number. A test inside another one
/// starts them anew, and the outer one goes on behind what that has left.
RECORDED(LeadTriple) FoundLeads;
RECORDED(Byte) FoundLeadCount;

/// Leads of the rule that was explained last. What it refers to is explained for these leads.
RECORDED(LeadTriple) ParentLeads;

// ---- In which regions of the heart

struct GroupMark {
  static constexpr int kOutside = 0;
  static constexpr int kMember = 1;
  static constexpr int kSuperseded = 2;  ///< another statement says it for this region
  static constexpr int kDoubtful = 3;
};
/// [statement][region].
using GroupMarkTable = Table<Byte, 1, kMaxStatements, 1, kHeartRegions>;
RECORDED(GroupMarkTable) GroupMarks;

struct SlotState {
  static constexpr int kOff = 0;
  static constexpr int kOn = 1;
  static constexpr int kDoubtful = 3;
};
/// Which of its slots have made a statement: [statement][slot].
RECORDED(Table<Byte, 1, kMaxStatements, 1, kStatementSlots>) SlotStates;

// Statements that have taken over regions from others, and the element that had shown the finding there:
// [entry of TakeoverList][region], kind 0 = none.
inline constexpr int kMaxTakeovers = 30;
RECORDED(Table<Byte, 1, kMaxTakeovers>) TakeoverList;
RECORDED(Byte) TakeoverCount;
RECORDED(Table<Integer, 1, kMaxTakeovers, 1, kHeartRegions>) TakeoverRuleKind;
RECORDED(Table<Integer, 1, kMaxTakeovers, 1, kHeartRegions>) TakeoverRuleNumber;

// ---- What the choice of the statements leaves for their texts

/// Highest urgency of the conclusion, from 1 (none) to 7; 0 = there is no conclusion yet.
RECORDED(Byte) UrgencyLevel;
inline constexpr int kMostUrgent = 7;
/// 2 = statement 98 includes another finding in the same region and has another text.
RECORDED(Byte) MergedInto98;
/// 1 = statement 103 stands for changes beside the region of another statement.
RECORDED(Byte) MergedInto103;
/// 1 = statement 14, 98, 11 or 100 includes changes of T; the first of them says so and clears the flag.
RECORDED(Byte) GroupsSuperseded;
/// 1 would leave out the texts of statements 1, 18 and 103; always 0.
RECORDED(Byte) Statement103Mark;
/// 1 = the texts of statements begin without their dash, as those of the closing remarks do.
RECORDED(Byte) DashOff;
/// 1 = the texts explain what a statement is based on, 0 = they list the rules with everything that belongs to them.
RECORDED(Byte) RuleListingOff;

}  // namespace ecg
