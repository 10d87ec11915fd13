#pragma once

#include "base/numbers.h"
#include "base/table.h"
#include "base/text_1251.h"
#include "conclusions/heart_regions.h"

namespace ecg {

// The records of the rule base, as they lie in its files. Conditions compare measurements of EcgResult, rules and
// sub-rules combine conditions, and statements, the sentences of the conclusion, name what makes them true.
//
// An element is known by its kind and its number, which is its place in the file of that kind, from 1 on. Lists of
// references keep kinds and numbers in two tables.

struct ConditionKind {
  static constexpr int kNone = 0;
  static constexpr int kCode = 1;
  static constexpr int kParameter = 2;
  static constexpr int kParameterPair = 3;
  static constexpr int kLeadPair = 4;
  static constexpr int kRule = 5;
  static constexpr int kSubRule = 6;
  static constexpr int kStatement = 7;
  static constexpr int kVariant = 8;
  static constexpr int kChange = 9;
  static constexpr int kStatementChange = 10;
  static constexpr int kPreviousStatement = 11;
};
inline constexpr int kConditionKinds = 11;

// How many elements of each kind there can be.
inline constexpr int kMaxCodeConditions = 230;
inline constexpr int kMaxParameterConditions = 460;
inline constexpr int kMaxParameterPairConditions = 150;
inline constexpr int kMaxLeadPairConditions = 140;
inline constexpr int kMaxRules = 1020;
inline constexpr int kMaxSubRules = 110;
inline constexpr int kMaxStatements = 127;
inline constexpr int kMaxVariantConditions = 50;
inline constexpr int kMaxChangeConditions = 120;
inline constexpr int kMaxStatementChangeConditions = 75;
inline constexpr int kMaxPreviousStatementRules = 4;

/// The two sets of rules.
struct RuleSet {
  static constexpr int kOneEcg = 0;      ///< what one ECG shows
  static constexpr int kComparison = 1;  ///< what has changed since the previous ECG
};

// ---- What the elements have in common

struct RuleElement {
  /// Its own number.
  Packed<Integer> Number;
  /// Conditions on codes, parameters and pairs of parameters: 1..14 = on the ECG under analysis, kPreviousEcgPass = on
  /// the previous one. Change conditions: above 0 = in use. No meaning in others.
  Packed<Integer> Pass;
  /// 1 = the program itself asks for this element by its number.
  Packed<Integer> UseMark;
};
inline constexpr int kPreviousEcgPass = 15;

/// In which leads a condition or rule has to hold. "Listed" and "all but the listed" only differ in the wording: the
/// tested leads are always those in TestedLeads.
struct LeadMode {
  static constexpr int kRecord = 0;           ///< it is tested once, for the record as a whole
  static constexpr int kLeadOfRule = 1;       ///< in the lead in which the rule that refers to it is tested
  static constexpr int kFirst = 2;            ///< in the first of the tested leads
  static constexpr int kAll = 3;              ///< in all of them that the ECG has
  static constexpr int kAllListed = 4;        ///< the same
  static constexpr int kAllButListed = 5;     ///< the same
  static constexpr int kSome = 6;             ///< in at least LeadCount of them
  static constexpr int kSomeListed = 7;       ///< the same
  static constexpr int kSomeButListed = 8;    ///< the same
  static constexpr int kTwo = 9;              ///< rules: in two leads, or in one and its second reference in another
  static constexpr int kSomeReciprocal = 10;  ///< rules: in leads opposite to that of the referring rule
};

struct LeadScope {
  Packed<Integer> LeadMode;
  Packed<Integer> LeadCount;
  // Lead numbers; the first one below 1 ends the list.
  /// Leads that the explanation of a conclusion names.
  Table<Packed<Integer>, 1, kMaxLeads> ListedLeads;
  Table<Packed<Integer>, 1, kMaxLeads> TestedLeads;
};

struct ValueOperation {
  static constexpr int kDifference = 1;       ///< how far A and B are apart, in the direction of the relation
  static constexpr int kAgainstFraction = 2;  ///< A - B / factor
  static constexpr int kSum = 3;              ///< A + B
  static constexpr int kAgainstMultiple = 4;  ///< A - B * factor
};

struct ValueRelation {
  static constexpr int kBelow = 1;
  static constexpr int kAtMost = 2;
  static constexpr int kAbove = 3;
  static constexpr int kAtLeast = 4;
  static constexpr int kDiffersBy = 5;  ///< by at least the limit, in either direction
};

/// How two values A and B are compared: the operation makes one value of them, which has the relation to the sum of the
/// limits.
struct PairComparison {
  /// A ValueOperation; any other makes the value 0.
  Packed<Integer> Operation;
  Packed<Integer> Relation;
  /// The factor, in operations that have one; the limit is then Limit2 alone.
  Packed<Single> Limit1;
  Packed<Single> Limit2;
};

// ---- Conditions

/// A code of EcgResult is one of some values.
struct CodeCondition : RuleElement {
  /// 1..15 = EcgLeadCode, from 16 on EcgRecordCode + 15.
  Packed<Integer> Code;
  /// The first value below 1 ends the list.
  Table<Packed<Integer>, 1, 4> Values;
  /// kNoneOfValues = the code must be none of them.
  Packed<Integer> Sense;
  LeadScope Scope;
};
inline constexpr int kNoneOfValues = 2;
static_assert(sizeof(CodeCondition) == 140);

/// An EcgParameter has the relation to Limit1 + Limit2.
struct ParameterCondition : RuleElement {
  Packed<Integer> Parameter;
  Packed<Integer> Relation;
  Packed<Single> Limit1;
  Packed<Single> Limit2;
  LeadScope Scope;
};
static_assert(sizeof(ParameterCondition) == 132);

/// Two parameters of the same row of EcgResult.
struct ParameterPairCondition : RuleElement {
  Packed<Integer> ParameterA;
  Packed<Integer> ParameterB;
  PairComparison Comparison;
  LeadScope Scope;
};
static_assert(sizeof(ParameterPairCondition) == 140);

/// Two parameters, each with a row of its own.
struct LeadPairCondition : RuleElement {
  Packed<Integer> ParameterA;
  Packed<Integer> ParameterB;
  PairComparison Comparison;
  Packed<Integer> RowA;
  Packed<Integer> RowB;
};
static_assert(sizeof(LeadPairCondition) == 44);

/// A parameter of the ECG under analysis (A) and one of the previous ECG (B).
struct ChangeCondition : RuleElement {
  Packed<Integer> Parameter;
  /// 0 = the same parameter.
  Packed<Integer> PreviousParameter;
  PairComparison Comparison;
  LeadScope Scope;
};
static_assert(sizeof(ChangeCondition) == 140);

/// Statements that one of the two ECGs has or lacks. "Present" includes doubtful statements, "stated" doesn't.
struct StatementTest {
  static constexpr int kNonePresent = 0;
  static constexpr int kSomeStated = 1;
  static constexpr int kNoneStated = 2;
  static constexpr int kSomePresent = 3;
};

struct StatementChangeCondition {
  Packed<Integer> Number;
  Packed<Integer> UseMark;
  /// Below 1 = no statement. The test looks at the first five.
  Table<Packed<Integer>, 1, 10> Statements;
  /// 0 = the previous ECG, else the one under analysis.
  Byte Source;
  /// 0 = in any region, else in one of the regions in Groups.
  Byte GroupTest;
  /// A StatementTest.
  Packed<Integer> Test;
  /// Below 1 = no region.
  Table<Packed<Integer>, 1, kHeartRegions> Groups;
};
static_assert(sizeof(StatementChangeCondition) == 82);

// ---- Rules

/// Which references of a rule have to hold; with a value that isn't here all of them.
struct RuleCombination {
  static constexpr int kWith = 1;     ///< all; the first one is the finding, the others are its circumstances
  static constexpr int kOr = 2;       ///< any
  static constexpr int kAnd = 3;      ///< all
  static constexpr int kOneOf = 4;    ///< any
  static constexpr int kTheOnly = 5;  ///< the rule has the value of its reference
};

struct Rule : RuleElement {
  /// A kind below 1 ends the list.
  Table<Packed<Integer>, 1, 5> ReferenceKinds;
  Table<Packed<Integer>, 1, 5> ReferenceNumbers;
  /// Above 0 = the element must not hold.
  Table<Packed<Integer>, 1, 5> Negations;
  Packed<Integer> Combination;
  LeadScope Scope;
  TextBuffer<80> Comment;
  /// 1..15 = entry of RuleCommentLines that explains the rule.
  Packed<Integer> CommentLine;
};
static_assert(sizeof(Rule) == 265);

/// Holds when enough of its references do.
struct SubRule {
  Packed<Integer> Number;
  Packed<Integer> RequiredCount;
  Packed<Integer> UseMark;
  TextBuffer<80> Text;
  /// A HeartRegion; 0 = none.
  Packed<Integer> Group;
  /// Kind 0 = no reference; others may follow.
  Table<Packed<Integer>, 1, 16> ReferenceKinds;
  Table<Packed<Integer>, 1, 16> ReferenceNumbers;
};
static_assert(sizeof(SubRule) == 225);

/// The order in which the rules of a set are evaluated: a positive step is the number of an element, a negative one
/// names the kind (kRule, kSubRule or kStatement) of those that follow, 0 ends the program. It begins with rules.
using RuleProgram = Table<Integer, 1, 1500>;
static_assert(sizeof(RuleProgram) == 6000);

// ---- Statements

struct StatementClass {
  static constexpr int kAlwaysDoubtful = 1;
  static constexpr int kComparison = 2;  ///< says what has changed since the previous ECG
};

/// UrgencyClass of remarks. 0 and 1 are normal findings, 2..7 abnormal ones of rising urgency.
inline constexpr int kRemarkClass = 8;

inline constexpr int kStatementSlots = 8;

/// A statement is made when the element of one of its slots holds and no exception takes it back.
struct Statement {
  Packed<Integer> Number;
  TextBuffer<80> StatementText;
  TextBuffer<10> StatementCode;
  Table<Byte, 1, 92> unused_1;
  TextBuffer<40> Note;
  Byte UrgencyClass;
  Byte StatementClass;
  /// 1 = the conditions behind the statement are listed after its text.
  Byte ListingSwitch;
  /// Numbers of the variant conditions whose phrases go with the text; 0 = none.
  Table<Byte, 1, 4> VariantConditions;

  // Exceptions of the whole statement: a kind below 1 ends the list; reservation 0 = the exception takes the statement
  // back, else it makes it doubtful.
  Table<Packed<Integer>, 1, 15> ExceptionKinds;
  Table<Packed<Integer>, 1, 15> ExceptionNumbers;
  Table<Byte, 1, 15> ExceptionReservations;

  // Slots: a kind below 1 = the slot is empty; reservation above 0 = what it states is always doubtful; group = the
  // HeartRegion for which it holds, 0 = none.
  Table<Packed<Integer>, 1, kStatementSlots> SlotKinds;
  Table<Packed<Integer>, 1, kStatementSlots> SlotNumbers;
  Table<Byte, 1, kStatementSlots> SlotReservations;
  Table<Packed<Integer>, 1, kStatementSlots> SlotGroups;

  // Exceptions of each slot, as those of the statement.
  Table<Packed<Integer>, 1, kStatementSlots, 1, 10> SlotExceptionKinds;
  Table<Packed<Integer>, 1, kStatementSlots, 1, 10> SlotExceptionNumbers;
  Table<Byte, 1, kStatementSlots, 1, 10> SlotExceptionReservations;

  // What a comparison statement says about the patient: 0 = nothing, 1 = an improvement, above 1 = how much worse it
  // is. The second level counts when the gate holds; gate negation 1 = the element must not hold.
  Packed<Integer> ComparisonLevel;
  Packed<Integer> GatedComparisonLevel;
  Packed<Integer> GateKind;
  Packed<Integer> GateNumber;
  Packed<Integer> GateNegation;
  Table<Byte, 1, 4> unused_2;

  /// Row of RelatedStatements; below 1 = none.
  Packed<Integer> RelatedGroup;
  Table<Byte, 1, 8> unused_3;
  /// Entry of AreaUrgency; above 16 = those of the statement's regions (GroupAreas), below 1 = none.
  Packed<Integer> Area;
};
static_assert(sizeof(Statement) == 1235);

struct PhrasePlacement {
  static constexpr int kEmpty = 0;  ///< the element isn't in use
  static constexpr int kAfterText = 1;
  static constexpr int kBeforeText = 2;
};

/// Two phrases that can qualify a statement.
struct VariantCondition {
  Packed<Integer> Number;
  Packed<Integer> Placement;
  /// The RuleSet that evaluates it.
  Packed<Integer> RuleSet;
  /// Nothing but blanks = no phrase.
  Table<TextBuffer<40>, 1, 2> PhraseTexts;
  Table<Byte, 1, 82> unused_1;
  // [phrase][condition]: kind 0 = no condition; polarity 0 = it must hold, 1 = it must not, others = it doesn't count.
  Table<Packed<Integer>, 1, 2, 1, 3> ConditionKinds;
  Table<Packed<Integer>, 1, 2, 1, 3> ConditionNumbers;
  Table<Packed<Integer>, 1, 2, 1, 3> ConditionPolarities;
};
static_assert(sizeof(VariantCondition) == 248);

/// The order of the statements in the conclusion, and which of them stand for one another.
struct StatementOrderFile {
  /// Statement numbers; the first one below 1 ends the list.
  Table<Packed<Integer>, 1, kMaxStatements> StatementOrder;
  Table<Byte, 1, 2475> unused_1;
  /// Below 1 = no statement.
  Table<Packed<Integer>, 1, 55, 1, 8> RelatedStatements;
  Table<Byte, 1, 508> unused_2;
};
static_assert(sizeof(StatementOrderFile) == 5251);

// ---- Comparison with the previous ECG

/// A phrase saying that a finding has increased or decreased.
struct PreviousStatementRule {
  Packed<Integer> Number;
  TextBuffer<80> Phrase;
  TextBuffer<80> unused_1;
  /// Statements that show the finding; below 1 = none.
  Table<Packed<Integer>, 1, 4> Statements;
  /// The first condition goes with an increase, the second with a decrease.
  Table<Packed<Integer>, 1, 2> ConditionKinds;
  Table<Packed<Integer>, 1, 2> ConditionNumbers;
};
static_assert(sizeof(PreviousStatementRule) == 198);

inline constexpr int kChangeRows = 52;

/// Statements whose appearance or disappearance is worth a line, one in each row. Negations: 0 = the condition must
/// hold, 1 = it must not.
struct StatementChangeTable {
  /// Below 1 = the row is empty.
  Table<Packed<Integer>, 1, kChangeRows> Statement;
  // What has to hold for either line; kind 0 = nothing.
  Table<Packed<Integer>, 1, kChangeRows> MainNegation;
  Table<Packed<Integer>, 1, kChangeRows> MainConditionKind;
  Table<Packed<Integer>, 1, kChangeRows> MainConditionNumber;
  /// How much the change matters: 0 = appearance, 1 and 2 = appearance when extra condition 1 or 2 holds; 3 =
  /// disappearance, 4 and 5 = disappearance when extra condition 3 or 4 holds.
  Table<Packed<Integer>, 1, kChangeRows, 0, 5> Levels;
  Table<Packed<Integer>, 1, kChangeRows, 1, 4> ExtraConditionKinds;
  Table<Packed<Integer>, 1, kChangeRows, 1, 4> ExtraConditionNumbers;
  Table<Packed<Integer>, 1, kChangeRows, 1, 4> ExtraConditionNegations;
};
static_assert(sizeof(StatementChangeTable) == 4576);

}  // namespace ecg
