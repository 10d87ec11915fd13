/*
 * Decides whether a single condition holds in one row of EcgResult or PreviousEcgResult. Two
 * values are first brought down to one by Combine, and CompareByRelation sets the value against
 * the sum of the limits. A parameter that doesn't exist travels as an empty optional and makes the
 * condition fail. The tests change no shared state, but TestLeadPairCondition reads a mark of the
 * code conditions, which must be set by then.
 */
#include "conclusions/evaluation/condition_tests.h"

#include <cmath>
#include <optional>

#include "conclusions/conclusion_state.h"
#include "conclusions/rule_elements.h"
#include "recording/ecg_result.h"

namespace ecg {
namespace {

const EcgResultRecord& TestedEcg(const RuleElement& condition) {
  return condition.Pass < kPreviousEcgPass ? EcgResult : PreviousEcgResult;
}

std::optional<float> ParameterValue(const EcgResultRecord& ecg, int row, int parameter) {
  if (!HasEntry(ecg.Parameters, row) || !HasEntry(ecg.Parameters[row], parameter)) return std::nullopt;
  return ecg.Parameters[row][parameter];
}

// ---- Codes

bool CodeMatches(const CodeCondition& condition, int row, int sought) {
  // The two diagnoses of a patient come in any order.
  const int record_code = condition.Code - kLeadCodeCount;
  if (record_code == EcgRecordCode::kDiagnosis1 || record_code == EcgRecordCode::kDiagnosis2) {
    const auto& codes = TestedEcg(condition).RecordCodes;
    return sought == codes[EcgRecordCode::kDiagnosis1] || sought == codes[EcgRecordCode::kDiagnosis2];
  }
  // A T wave too flat to be found is a flat one.
  constexpr int kAbsentWave = 1;
  constexpr int kFlatWave = 7;
  const int value = CodeValue(condition, row);
  return sought == value || (condition.Code == EcgLeadCode::kT && sought == kFlatWave && value == kAbsentWave);
}

// ---- Pairs of values

/// What the comparison of two values comes down to.
struct Inequality {
  bool Holds() const { return CompareByRelation(value, limit1, limit2, relation); }

  float value;
  float limit1;
  float limit2;
  int relation;
};

// Limit1 has two roles: the limit of a sum or difference, or the factor in kAgainstFraction and
// kAgainstMultiple. As a factor it is used up here, so the limit becomes 0 and Limit2 alone
// remains.
Inequality Combine(const PairComparison& comparison, float a, float b) {
  const float limit = comparison.Limit1;
  const float factor = comparison.Limit1;
  const float tolerance = comparison.Limit2;
  const int relation = comparison.Relation;
  switch (comparison.Operation) {
    case ValueOperation::kDifference:
      if (relation == ValueRelation::kDiffersBy) return {std::fabs(a - b), limit, tolerance, relation};
      // "A is below B" is meant as "by more than the limit", like "A is above B".
      if (relation == ValueRelation::kBelow) return {b - a, limit, tolerance, ValueRelation::kAbove};
      // With limit 2 and tolerance 0, A = 1 and B = 4 give 3 >= 2 and the condition holds; A = 3
      // and B = 4 give 1 and it doesn't, though A is smaller.
      if (relation == ValueRelation::kAtMost) return {b - a, limit, tolerance, ValueRelation::kAtLeast};
      return {a - b, limit, tolerance, relation};
    case ValueOperation::kAgainstFraction:
      return {a - b / factor, 0, tolerance, relation};
    case ValueOperation::kSum:
      return {a + b, limit, tolerance, relation};
    case ValueOperation::kAgainstMultiple:
      return {a - b * factor, 0, tolerance, relation};
    default:
      return {0, limit, tolerance, relation};
  }
}

bool PairHolds(const PairComparison& comparison, std::optional<float> a, std::optional<float> b) {
  return a && b && Combine(comparison, *a, *b).Holds();
}

// ---- Pairs of leads

/// An R wave behind a clear Q is no initial R, unless a second one follows.
bool LacksInitialR(int row) {
  const auto& lead = EcgResult.Parameters[row];
  return lead[EcgParameter::kQ] > 1.0F && lead[EcgParameter::kSecondR] < 1.0F;
}

float RsSumUpToV6(int first_lead) {
  float sum = 0;
  for (int lead = first_lead; lead <= kLeadV6; ++lead) sum += EcgResult.Parameters[lead][EcgParameter::kRs];
  return sum;
}

/// Some conditions need more than their record can say, and are known by their numbers: ten have a higher limit for
/// the ECGs that a code condition picks out, and four are sums of voltages over more than two leads.
void CompleteByNumber(int number, Inequality& inequality) {
  constexpr int kRaisesLimits = 44;
  // Works on the limit that Combine has left: 5 becomes 7, and where Limit1 was a factor, 0
  // becomes 2 while the factor stays as it is.
  if (number >= 101 && number <= 110 && ConclusionState.CodeConditionMarks[kRaisesLimits] != 0) {
    inequality.limit1 += 2.0F;
  } else if (number == 126 || number == 127) {
    inequality.value += RsSumUpToV6(kLeadV6);
  } else if (number == 42) {
    inequality.value += RsSumUpToV6(kLeadV2);
  } else if (number == 128) {
    inequality.value += RsSumUpToV6(kLeadIII);
  }
}

}  // namespace

bool CompareByRelation(float value, float limit1, float limit2, int relation) {
  // With limits 10 and 2, a value of 12 is at most the limit but not below it. kDiffersBy can
  // share the test of kAtLeast, because for a difference Combine has already taken the absolute
  // value.
  const float limit = limit1 + limit2;
  switch (relation) {
    case ValueRelation::kBelow:
      return value < limit;
    case ValueRelation::kAtMost:
      return value <= limit;
    case ValueRelation::kAbove:
      return value > limit;
    case ValueRelation::kAtLeast:
    case ValueRelation::kDiffersBy:
      return value >= limit;
    default:
      return false;
  }
}

int CodeValue(const CodeCondition& condition, int row) {
  const EcgResultRecord& ecg = TestedEcg(condition);
  const int code = condition.Code;
  if (code > kLeadCodeCount) return ecg.RecordCodes[code - kLeadCodeCount];
  return ecg.LeadCodes[row == kRecordRow ? kLeadI : row][code];
}

bool TestCodeCondition(const CodeCondition& condition, int row) {
  // This comes before the sense is looked at, so a condition of sense kNoneOfValues doesn't hold
  // either for a code or row that doesn't exist.
  if (condition.Code < 1 || condition.Code > kCodeCount || !HasEntry(EcgResult.Parameters, row)) return false;
  const bool wants_match = condition.Sense != kNoneOfValues;
  for (const int sought : condition.Values) {
    // An entry below 1 ends the list. With the values 3 and 5, a code of 5 gives true, or false
    // for kNoneOfValues; an empty list holds for kNoneOfValues alone.
    if (sought < 1) break;
    if (CodeMatches(condition, row, sought)) return wants_match;
  }
  return !wants_match;
}

bool TestParameterCondition(const ParameterCondition& condition, int row) {
  const std::optional<float> value = ParameterValue(TestedEcg(condition), row, condition.Parameter);
  return value && CompareByRelation(*value, condition.Limit1, condition.Limit2, condition.Relation);
}

bool TestParameterPairCondition(const ParameterPairCondition& condition, int row) {
  const EcgResultRecord& ecg = TestedEcg(condition);
  return PairHolds(condition.Comparison, ParameterValue(ecg, row, condition.ParameterA),
                   ParameterValue(ecg, row, condition.ParameterB));
}

bool TestChangeCondition(const ChangeCondition& condition, int row) {
  // The present value is A and the previous one B, so a difference with kAbove asks for an
  // increase: 7 now and 4 before give 3.
  return PairHolds(condition.Comparison, ParameterValue(EcgResult, row, condition.Parameter),
                   ParameterValue(PreviousEcgResult, row, PreviousParameterOf(condition)));
}

bool TestLeadPairCondition(const LeadPairCondition& condition) {
  std::optional<float> a = ParameterValue(EcgResult, condition.RowA, condition.ParameterA);
  std::optional<float> b = ParameterValue(EcgResult, condition.RowB, condition.ParameterB);
  // Has to come before LacksInitialR, which indexes by row without a test of its own.
  if (!a || !b) return false;

  const bool is_r_progression = condition.Comparison.Operation == ValueOperation::kDifference &&
                                condition.ParameterA == EcgParameter::kFirstR &&
                                condition.ParameterB == EcgParameter::kFirstR;
  // A first R of 5 behind a Q of 2, without a second R, counts as 0: against 4 in the other lead
  // the difference is -4, not 1.
  if (is_r_progression && LacksInitialR(condition.RowA)) a = 0.0F;
  if (is_r_progression && LacksInitialR(condition.RowB)) b = 0.0F;

  Inequality inequality = Combine(condition.Comparison, *a, *b);
  CompleteByNumber(condition.Number, inequality);
  return inequality.Holds();
}

}  // namespace ecg
