/*
 * Puts the conditions that rules are built from into words on the report. The listing functions at
 * the end follow a common frame: a heading, then the wording, tolerance and leads, then the end of
 * the line. Helpers that return strings supply the pieces, while the Write functions append to the
 * report at once, so the order of calls is the order of the text. Most conditions depend on a mark
 * in ConclusionState when the listing is not full, and asking for it clears it. Leads are taken
 * from ConditionLeads and handed on through the shared FoundLeads.
 */
#include "conclusions/texts/condition_listings.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "conclusions/evaluation/condition_tests.h"
#include "conclusions/rule_tables.h"
#include "conclusions/texts/listing_words.h"
#include "conclusions/texts/statement_leads.h"
#include "recording/ecg_result.h"

namespace ecg {
namespace {

using namespace rule_listing;

// ---- Parameters

bool IsInRange(int parameter, int first, int last) { return parameter >= first && parameter <= last; }

// A number outside the table gives stars instead of a lookup. Parameters from kAge to kTSymmetry
// have their names in a second table that counts from 1, so kAge itself reads entry 0 + 1 = 1.
// Widths get the words for a duration in front, other parameters just a blank.
std::string ParameterName(int parameter) {
  if (!HasEntry(ParameterNames, parameter)) return " *****";
  if (IsInRange(parameter, EcgParameter::kAge, EcgParameter::kTSymmetry)) {
    return ' ' + TextOf(ExtraParameterNames, parameter - EcgParameter::kAge + 1);
  }
  const bool is_duration = IsInRange(parameter, EcgParameter::kRMinusSWidth, EcgParameter::kSWidth);
  return (is_duration ? Words(kDurationOf) : " ") + TextOf(ParameterNames, parameter);
}

// For the ST segment, the relations up to kAtMost share one wording. The table check comes first,
// so a relation outside the table gives stars for ST too.
std::string RelationName(int parameter, int relation) {
  if (!HasEntry(ComparisonTexts, relation)) return " ***** ";
  const bool is_st_depression = parameter == EcgParameter::kSt && relation <= ValueRelation::kAtMost;
  return is_st_depression ? Words(kLowerThan) : TextOf(ComparisonTexts, relation);
}

// The number of the parameter alone decides unit and precision. What no test claims falls through
// to seconds with two decimals, so a new parameter in another unit needs its own test before the
// last line. Rates get a blank instead of a unit, and an unknown parameter gives an empty text.
std::string ValueWithUnit(float value, int parameter) {
  if (!HasEntry(ParameterNames, parameter)) return {};
  if (parameter <= EcgParameter::kNegativeT || IsInRange(parameter, EcgParameter::kSokolowLyon, EcgParameter::kRs)) {
    return FloatToPaddedStr(4, 1, value) + Words(kMillimetres);
  }
  if (parameter == EcgParameter::kAge) return FloatToPaddedStr(3, 0, value) + Words(kYears);
  if (IsInRange(parameter, EcgParameter::kAxis, EcgParameter::kTSymmetry)) {
    return FloatToPaddedStr(4, 0, value) + Words(kDegrees);
  }
  if (IsInRange(parameter, EcgParameter::kHeartRate, EcgParameter::kAtrialRate))
    return FloatToPaddedStr(3, 0, value) + " ";
  return FloatToPaddedStr(5, 2, value) + Words(kSeconds);
}

// Zero means that there is no tolerance to show. The caller picks the decimals to suit its own
// limits.
void WriteTolerance(float tolerance, int decimals) {
  if (IsFullListing() && tolerance != 0) ReportText(" [" + FloatToPaddedStr(5, decimals, tolerance) + "] ");
}

// ---- Pairs of parameters

std::string DivisorText(float divisor) {
  // A divisor of 2.5 keeps its decimal, 3 takes one digit and 12 takes two, so that "1/" is
  // followed directly by the number.
  if (divisor != std::trunc(divisor)) return FloatToPaddedStr(3, 1, divisor);
  return FloatToPaddedStr(divisor >= 10 ? 2 : 1, 0, divisor);
}

/// With a second decimal only where it needs one.
std::string ShortFactorText(float factor) {
  // 1.25 gives 12.5 tenths, and the rest of 0.5 calls for "1.25". 1.5 gives 15 tenths with no rest
  // and stays "1.5". The threshold of 0.01 ignores a tiny excess from float arithmetic.
  const float tenths = 10 * factor;
  return tenths - std::trunc(tenths) >= 0.01 ? FloatToPaddedStr(4, 2, factor) : FloatToPaddedStr(3, 1, factor);
}

/// The pieces in which the kinds of pair conditions differ.
struct PairWording {
  std::string name_a;
  std::string name_b;
  // Used only when B is compared by a multiple, though the callers fill it for every operation.
  std::string factor;
  std::string before_b{};  ///< except in a sum
};

/// Parameter A gives the unit.
void WritePair(const PairComparison& comparison, int parameter_a, const PairWording& wording) {
  // A sum reads A + B, relation, limit. The other operations read A, relation, B, with the
  // fraction or factor put before B and a difference put after it. With kAgainstFraction and a
  // Limit1 of 3, B is preceded by "1/3 ".
  const std::string relation = RelationName(parameter_a, comparison.Relation);
  const std::string limit = ValueWithUnit(comparison.Limit1, parameter_a);
  if (comparison.Operation == ValueOperation::kSum) {
    ReportText(wording.name_a + " + " + wording.name_b + relation + limit);
    return;
  }
  ReportText(wording.name_a + relation);
  if (comparison.Operation == ValueOperation::kAgainstFraction) ReportText("1/" + DivisorText(comparison.Limit1) + " ");
  if (comparison.Operation == ValueOperation::kAgainstMultiple) ReportText(wording.factor);
  ReportText(wording.before_b + wording.name_b);
  // A difference of zero is a plain comparison of A with B, so no amount is added.
  if (comparison.Operation == ValueOperation::kDifference && comparison.Limit1 != 0) ReportText(Words(kBy) + limit);
}

// The lead is named only if the row has an entry among the lead names; otherwise the parameter
// stands alone.
std::string ParameterInRow(int parameter, int row) {
  return ParameterName(parameter) + (HasEntry(RecordLeadNames, row) ? " (" + NameOfLead(row) + ") " : "");
}

// ---- Codes

/// Of the values of codes only those that are numbers have a text.
std::string CodeValueName(int code, int value) {
  // Codes of the whole record are numbered after those of the leads, hence the added
  // kLeadCodeCount. A transition zone of 3 gives "V3".
  return code == kLeadCodeCount + EcgRecordCode::kTransitionZone ? 'V' + IntToPaddedStr(value, 0) : "";
}

// The word for the sense is repeated before each value. Zeros are skipped and don't end the list,
// so gaps in the values do no harm.
void WriteSoughtValues(const CodeCondition& condition) {
  for (const int value : condition.Values) {
    if (value > 0) ReportText(TextOf(NegationTexts, condition.Sense) + CodeValueName(condition.Code, value));
  }
}

// Reads the values back from the leads in which the condition was found. The first empty lead or
// zero value ends the list.
void WriteFoundValues(const CodeCondition& condition, const LeadTriple& leads) {
  const bool is_ratio = condition.Code == kLeadCodeCount + EcgRecordCode::kConductionRatio;
  for (int i = 1; i <= LeadTriple::kLast && leads[i] != 0; ++i) {
    const int value = CodeValue(condition, leads[i]);
    if (value == 0) break;
    if (i > 1) ReportText(", ");
    // A conduction ratio of 2 is written "2:1"; a ratio of 1 gets no such text.
    ReportText(is_ratio && value >= 2 ? IntToPaddedStr(value, 0) + ":1" : CodeValueName(condition.Code, value));
  }
}

/// What the code is tells more than what it must not be.
void WriteCode(const CodeCondition& condition, const LeadTriple& leads) {
  constexpr int kOneOfValues = 1;
  const int code = condition.Code;
  // Codes from kComplex on are named from another table, in which kComplex is entry 1.
  ReportText(code < EcgLeadCode::kComplex ? ' ' + TextOf(CodeNames, code) + ' '
                                          : TextOf(FindingGroupNames, code - EcgLeadCode::kComplex + 1));
  const bool has_leads = std::any_of(leads.begin(), leads.end(), [](int lead) { return lead != 0; });
  // The found values need leads to be read from. Without leads, in a full listing, or when the
  // condition asks for one of its values, the values of the condition itself are written.
  if (!IsFullListing() && condition.Sense != kOneOfValues && has_leads) {
    WriteFoundValues(condition, leads);
  } else {
    WriteSoughtValues(condition);
  }
}

// ---- The frame of a line

void WriteHeading(const std::string& label, const RuleElement& condition, std::string_view gap = " ") {
  // In a short explanation the line starts with the words of the condition itself, with no label
  // or number.
  if (!IsFullListing()) return;
  ReportText(label + IntToPaddedStr(condition.Number, 2));
  ReportText(gap);
  WriteHeadingRemarks(condition.Pass, condition.UseMark);
}

/// Says whether the condition is to be written, and takes its mark if that was the reason.
bool TakeTurn(const auto& condition, auto& marks) {
  // The order of these tests matters: TakeMark changes the mark, so it must come last. A full
  // listing and a condition that follows the lead of its rule thus leave the marks as they were.
  return IsFullListing() || condition.Scope.LeadMode == LeadMode::kLeadOfRule || TakeMark(marks[condition.Number]);
}

void WriteLeads(int statement, int kind, const auto& condition, const LeadTriple& leads) {
  // WriteStatementLeads has no argument for the leads, so they are put in the shared FoundLeads
  // before the call.
  FoundLeads = leads;
  WriteStatementLeads(statement, kind, condition.UseMark, condition.Scope);
}

void EndLine(const RuleElement& condition) {
  ReportLine(condition.Pass == kPreviousEcgPass ? Words(kInPreviousEcg) : "");
}

// ---- Statements of two ECGs

void WriteRegionsOfTest(const StatementChangeCondition& condition) {
  // A group test of 0 sets no limit on the region. Otherwise the groups are listed up to the first
  // 0.
  if (condition.GroupTest == 0) {
    ReportText(Words(kInAnyRegion));
    return;
  }
  for (const int group : condition.Groups) {
    if (group == 0) break;
    ReportText("  " + TextOf(InfarctZoneNames, group));
  }
}

void WriteStatementsOfTest(const StatementChangeCondition& condition) {
  ReportText(std::string(11, ' '));
  for (const int number : condition.Statements) {
    // Ends the list at the first unused entry and also keeps the index within the loaded
    // statements.
    if (number < 1 || number > RuleCounts[ConditionKind::kStatement]) break;
    // A statement whose text is a single blank is shown as stars on a line end of its own; others
    // are named by their code on the running line.
    if (RuleText(Statements[number].StatementText) == " ") {
      ReportLine("*******");
    } else {
      ReportText(RuleText(Statements[number].StatementCode) + ",  ");
    }
  }
}

}  // namespace

void ListCodeCondition(const CodeCondition& condition, int statement) {
  WriteHeading("Усл.1.", condition, "");
  // The mark is taken before the code is checked, so a condition with an unknown code loses its
  // mark as well.
  const bool is_due = TakeTurn(condition, ConclusionState.CodeConditionMarks);
  if (condition.Code < 1 || condition.Code > kCodeCount) return;
  if (is_due) {
    const LeadTriple& leads = ConditionLeads.CodeConditions[condition.Number];
    WriteCode(condition, leads);
    // A code of the whole record belongs to no lead, so it passes an empty triple here, although
    // WriteCode has used the stored leads to find its values.
    WriteLeads(statement, ConditionKind::kCode, condition, condition.Code <= kLeadCodeCount ? leads : LeadTriple{});
  }
  EndLine(condition);
}

void ListParameterCondition(const ParameterCondition& condition, int statement) {
  WriteHeading(Words(kParameterLabel), condition);
  if (TakeTurn(condition, ConclusionState.ParameterConditionMarks)) {
    const int parameter = condition.Parameter;
    ReportText(ParameterName(parameter) + RelationName(parameter, condition.Relation) +
               ValueWithUnit(condition.Limit1, parameter));
    // Limit1 is the limit in the wording; Limit2 holds the tolerance.
    WriteTolerance(condition.Limit2, 2);
    WriteLeads(statement, ConditionKind::kParameter, condition, ConditionLeads.ParameterConditions[condition.Number]);
  }
  EndLine(condition);
}

void ListParameterPairCondition(const ParameterPairCondition& condition, int statement) {
  WriteHeading(Words(kParameterPairLabel), condition);
  if (TakeTurn(condition, ConclusionState.ParameterPairConditionMarks)) {
    // The factor has two decimals whatever its value, unlike in pairs of leads, where
    // ShortFactorText drops a second decimal that isn't needed.
    WritePair(condition.Comparison, condition.ParameterA,
              {.name_a = ParameterName(condition.ParameterA),
               .name_b = ParameterName(condition.ParameterB),
               .factor = FloatToPaddedStr(4, 2, condition.Comparison.Limit1)});
    WriteTolerance(condition.Comparison.Limit2, 3);
    WriteLeads(statement, ConditionKind::kParameterPair, condition,
               ConditionLeads.ParameterPairConditions[condition.Number]);
  }
  EndLine(condition);
}

void ListLeadPairCondition(const LeadPairCondition& condition) {
  WriteHeading(Words(kLeadPairLabel), condition);
  // There is no lead mode to ask about here, so TakeTurn doesn't fit and the mark alone decides.
  // The leads are part of the names of A and B, which is why no list of leads follows.
  if (IsFullListing() || TakeMark(ConclusionState.LeadPairConditionMarks[condition.Number])) {
    WritePair(condition.Comparison, condition.ParameterA,
              {.name_a = ParameterInRow(condition.ParameterA, condition.RowA),
               .name_b = ParameterInRow(condition.ParameterB, condition.RowB),
               .factor = ShortFactorText(condition.Comparison.Limit1)});
    WriteTolerance(condition.Comparison.Limit2, 2);
  }
  ReportLine();
}

void ListChangeCondition(const ChangeCondition& condition, int statement) {
  WriteHeading("Усл.9.", condition);
  // No mark is asked for, so a change is worded in both modes. A is the later ECG and B the
  // earlier one, whose parameter may have another number and is found by PreviousParameterOf. The
  // limit takes its unit from the parameter of A.
  WritePair(condition.Comparison, condition.Parameter,
            {.name_a = ParameterName(condition.Parameter) + Words(kOfSecondEcg),
             .name_b = ParameterName(PreviousParameterOf(condition)) + Words(kOfFirstEcg),
             .factor = ShortFactorText(condition.Comparison.Limit1),
             .before_b = " "});
  WriteTolerance(condition.Comparison.Limit2, 2);
  WriteLeads(statement, ConditionKind::kChange, condition, ConditionLeads.ChangeConditions[condition.Number]);
  ReportLine();
}

void ListStatementChangeCondition(const StatementChangeCondition& condition) {
  // The heading is written here directly, not through WriteHeading, so it appears in a short
  // explanation too.
  ReportText("Усл.10." + IntToPaddedStr(condition.Number, 2) + " ");
  WriteUseMark(condition.UseMark);
  // The statements fill their list from entry 1, so a 0 there means that there is nothing to
  // compare.
  if (condition.Statements[1] == 0) {
    ReportLine(" *********");
    return;
  }
  ReportText(Words(kIn) + TextOf(EcgOrderTexts, condition.Source) + Words(kEcg) +
             TextOf(PresenceTexts, condition.Test));
  WriteRegionsOfTest(condition);
  ReportLine();
  WriteStatementsOfTest(condition);
  ReportLine();
}

}  // namespace ecg
