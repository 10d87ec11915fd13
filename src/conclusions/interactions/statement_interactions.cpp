#include "conclusions/interactions/statement_interactions.h"

#include <algorithm>

#include "conclusions/interactions/interaction_terms.h"
#include "conclusions/statement_order.h"
#include "recording/ecg_result.h"

namespace ecg::conclusion {
namespace {

constexpr float kDangerouslySlowRate = 35.0F;

// Two conditions of the rule base say that the record doesn't allow some statements. Under the first these are dropped.
constexpr int kDroppingCondition = 371;
constexpr Numbers DropTableA{39, 109, 8, 105, 4, 44, 92, 32, 38, 43, 73, 102};
// Under the second these become doubtful, and those are dropped.
constexpr int kDoubtingCondition = 370;
constexpr Numbers DoubtTable{35, 48, 55, 87,  39, 109, 99, 97,  50, 96, 49, 51, 54, 8,  105,
                             4,  44, 92, 24,  90, 15,  25, 91,  5,  6,  13, 53, 67, 57, 19,
                             14, 98, 11, 100, 65, 3,   63, 103, 16, 58, 1,  18, 88, 52, 32};
constexpr Numbers DropTableC{46, 40, 62, 17, 42, 7, 9, 2, 22, 12, 26, 10};

int CountAffectedRegions() {
  return static_cast<int>(std::ranges::count_if(kAllRegions, [](int region) {
    return AnyIn(
        {kTChange, kStrongTChange, kAcuteFocus, 13, 53, 122, kStrongStElevation, kStrongStDepression, kStElevation},
        region);
  }));
}

void ApplyRhythmRules() {
  if (Credible(55)) DropIf(Present, {kSlightStElevation, 58, kSlightStDepression});
  if (EcgResult.Parameters[kRecordRow][EcgParameter::kHeartRate] <= kDangerouslySlowRate) UrgencyLevel = kMostUrgent;
  if (Stated(46)) DropIf(Present, {36, 94});
}

void MakeDoubtful(Numbers statements) {
  for (const int statement : statements) {
    if (Status(statement) == StatementStatus::kStated) Status(statement) = StatementStatus::kDoubtful;
    if (StatedInRegion(statement)) Status(statement) = StatementStatus::kDoubtfulInRegion;
  }
}

/// Looks at the whole order, also behind an entry that ends the listing.
bool AnyOrderedStatementPresent() {
  return std::ranges::any_of(StatementOrderRecord.StatementOrder,
                             [](int statement) { return IsStatementNumber(statement) && Present(statement); });
}

void WithdrawWhatTheRecordCannotShow() {
  const bool dropping = ParameterMarked(kDroppingCondition);
  const bool doubting = ParameterMarked(kDoubtingCondition);
  if (dropping) DropIf(Found, DropTableA);
  if (doubting) {
    MakeDoubtful(DoubtTable);
    DropIf(Found, DropTableC);
  }
  // Such a record must not pass for a normal one.
  if ((dropping || doubting) && !AnyOrderedStatementPresent()) Status(41) = StatementStatus::kStated;
}

}  // namespace
}  // namespace ecg::conclusion

namespace ecg {

InteractionOutcome ApplyStatementInteractions() {
  using namespace conclusion;
  if (Credible(kTChange)) MergeIf(Credible, {kSlightTChange}, kTChange, Status(kTChange));
  MergeStPairs();
  InteractionState state{.GroupCount = CountAffectedRegions()};
  ApplyRhythmRules();
  SettleFocalFindings(state);
  SettleRepolarization(state);
  WithdrawWhatTheRecordCannotShow();
  return {.ReciprocalChanges = state.ReciprocalChanges};
}

}  // namespace ecg
