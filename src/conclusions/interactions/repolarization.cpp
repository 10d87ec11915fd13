#include <algorithm>

#include "conclusions/evaluation/statement_set.h"
#include "conclusions/interactions/interaction_terms.h"
#include "recording/ecg_result.h"

namespace ecg::conclusion {
namespace {

constexpr Numbers kFocalFindings{13, 53, 122};
/// Findings that account for changes of T around their own region, and those that do so only within it.
constexpr Numbers kWideFindings{
    kAcuteFocus, 119, kProvenTChange, 13, 53, 122, kProvenStElevation, kStrongStElevation, kProvenStDepression};
constexpr Numbers kLocalFindings{67, kStElevation, kStrongStDepression, kStDepression};
/// The stronger ones first.
constexpr Numbers kTChanges{kStrongTChange, kTChange, kSlightTChange};
/// Those of the slight changes that give way to any stated change of ST or T.
constexpr Numbers kYieldingSlightChanges{kSlightStElevation, kSlightStDepression, 103};

// clang-format off
/// The regions that border on a region; 0 = no further one.
constexpr Table<int, 1, kHeartRegions, 1, 3> kNeighbourRegions{
    3, 4, 6,  // anterior: septum, apex, high lateral
    5, 4, 0,  // inferior: lateral, apex
    1, 0, 0,  // anteroseptal: anterior
    1, 5, 0,  // apical: anterior, lateral
    2, 4, 0,  // lateral: inferior, apex
    1, 2, 5,  // high lateral: anterior, inferior, lateral
    0, 0, 0,  // posterior
};
// clang-format on

bool ShareRegion(int a, int b) {
  return std::ranges::any_of(kAllRegions,
                             [=](int region) { return InOrDoubtful(a, region) && InOrDoubtful(b, region); });
}

/// The block changes ST and T by itself.
bool HasWideBundleBranchBlock() {
  return ParameterMarked(15) && AnyCredible({kRightBundleBranchBlockStatement, kLeftBundleBranchBlockStatement});
}

/// Takes the regions of a stronger statement from the credible ones among the weaker.
void SupersedeCredible(int stronger, Numbers weaker) {
  for (const int statement : weaker) {
    if (Credible(statement)) SupersedeStatementGroups(stronger, statement);
  }
}

/// Each of the stronger statements that is credible takes its regions from a weaker one.
void YieldToCredible(int weaker, Numbers stronger) {
  for (const int statement : stronger) {
    if (Credible(statement)) SupersedeStatementGroups(statement, weaker);
  }
}

// ---- Changes that turn out to be more

void RaiseStChanges(const InteractionState& state) {
  if (CodeMarked(8)) {
    MergeIf(Stated, {kStElevation}, kProvenStElevation, kAsStatedInRegion);
    MergeIf(Present, {kStrongStElevation}, kProvenStElevation, kAsStatedInRegion);
  }
  if (RuleMarked(357)) {
    MergeIf(StatedInRegion, kStElevations, kProvenStElevation, kAsStatedInRegion);
  }

  const bool explained_otherwise = AnyPresent({33, 30}) || CodeMarked(169) || state.ReciprocalChanges;
  if (RuleMarked(970) && !explained_otherwise) {
    MergeIf(Credible, kStDepressions, kProvenStDepression, kAsStatedInRegion);
  }
}

void RaiseTChanges() {
  const bool by_code = CodeMarked(103) && !AnyCredible({kAcuteFocus, 13, 53, 122, kProvenStElevation});
  const bool by_rule = RuleMarked(971) && !HasWideBundleBranchBlock();
  if (by_code || by_rule) MergeIf(Credible, {kStrongTChange}, kProvenTChange);

  if (Credible(kProvenTChange)) {
    SupersedeCredible(kProvenTChange, kStDepressions);
    YieldToCredible(kProvenTChange, kFocalFindings);
  }
}

// ---- The stronger finding absorbs the weaker

void AbsorbStChangesIntoAcuteFinding() {
  if (!Stated(kAcuteFocus)) return;
  MergeIf(Stated, {kStDepression}, kAcuteFocus, kAsStatedInRegion);
  MergeIf(Present, {kStrongStDepression}, kAcuteFocus);
}

/// Statements 16 and 58 can be the mirror image of a change of T over an infarction.
void DropMirroredSlightChanges() {
  const auto inverted_over_focus = [](int region) {
    return AnyIn({kAcuteFocus, 13, kStrongStElevation}, region) && AnyFoundIn({kTChange, kStrongTChange}, region);
  };
  const bool focus = AnyStated({kAcuteFocus, 13}) || Present(kStrongStElevation);
  const bool in_front = focus && std::ranges::any_of(kFrontRegions, inverted_over_focus);
  const bool inferior = focus && inverted_over_focus(HeartRegion::kInferior);

  if (Stated(16)) MergeIf(Stated, {58}, 16);
  for (const int statement : {16, 58}) {
    if (!Stated(statement)) continue;
    if (in_front) SupersedeIn(statement, HeartRegion::kInferior);
    if (inferior) {
      for (const int region : kFrontRegions) SupersedeIn(statement, region);
    }
    Prune(statement);
  }
}

/// With rhythm 45 or 107 slight changes mean nothing, and stronger ones count as slight.
void DiscountChangesOfTheRhythm() {
  if (!AnyPresent({45, 107}) || Credible(kAcuteFocus)) return;
  Drop({kSlightStElevation, kSlightStDepression, kSlightTChange, 103, 58});
  MergeIf(Credible, {kStDepression, kTChange, kStrongStDepression}, kSlightStDepression);
}

/// A strong elevation of ST over a focal finding makes that an acute one.
void RaiseFocusUnderStChange() {
  if (!Present(kStrongStElevation)) return;
  MergeIf(Stated, {kStElevation, kSlightStElevation}, kStrongStElevation, Status(kStrongStElevation));
  const bool over_13 = Stated(13) && ShareRegion(13, kStrongStElevation);
  const bool over_53_or_122 = AnyStated({53, 122}) && !HasWideBundleBranchBlock() &&
                              (ShareRegion(53, kStrongStElevation) || ShareRegion(122, kStrongStElevation));
  if (over_13 || over_53_or_122) Status(kAcuteFocus) = StatementStatus::kStatedInRegion;
  if (Stated(kAcuteFocus)) MergeStElevationIntoAcuteFocus();
}

/// A change of ST goes before one of T, and either before a slight change.
void RankChangesInTheSameRegion() {
  if (Credible(kStrongStDepression)) MergeIf(Credible, {kStDepression}, kStrongStDepression);
  if (Credible(kStDepression)) {
    MergeIf(Credible, {kSlightStDepression}, kStDepression, Status(kStDepression));
    SupersedeCredible(kStDepression, {kStrongTChange, kTChange});
  }
  if (Credible(kProvenStDepression)) DropIf(Credible, {kSlightStDepression, kStrongTChange, kTChange});
  if (Credible(kSlightStDepression)) YieldToCredible(kSlightStDepression, kTChanges);
}

bool HasStrongStChange() {
  return StatedInRegion(kStDepression) || StatedInRegion(kStrongStDepression) ||
         AnyCredible({kStElevation, kStrongStElevation, kProvenStElevation, kProvenStDepression, kProvenTChange});
}

/// A change of T in the region of a stronger finding is part of it, and slight changes aren't worth a word beside it.
void AbsorbTChangesWithinFindings() {
  if (!AnyCredible(kWideFindings) && !AnyCredible(kLocalFindings)) return;
  for (const int region : kAllRegions) {
    if (!AnyIn(kWideFindings, region) && !AnyIn(kLocalFindings, region)) continue;
    for (const int statement : {kTChange, kStrongTChange}) {
      if (FoundIn(statement, region)) GroupMarks[statement][region] = GroupMark::kSuperseded;
    }
  }
  Prune(kStrongTChange);
  Prune(kTChange);
  Drop({kSlightTChange, 103, 16, 58, kSlightStElevation, kSlightStDepression});
}

void YieldToStrongFindings(const InteractionState& state) {
  if (Credible(124) && (AnyStated({13, kAcuteFocus, 53, 122, kProvenTChange}) ||
                        AnyCredible({kStrongStElevation, kProvenStElevation, kProvenStDepression, kStElevation}))) {
    Drop({124});
    Status(7) = StatementStatus::kStated;
  }
  if (Stated(kProvenTChange)) MergeIf(Credible, {kStrongTChange}, kProvenTChange, kAsStatedInRegion);
  if (state.GroupCount > 1) DropIf(Credible, {103});

  const auto shares_region = [](int t_change) {
    return Credible(t_change) && ShareRegion(t_change, kStrongStElevation);
  };
  if (Credible(kStrongStElevation) && std::ranges::any_of(kTChanges, shares_region)) {
    MergedInto98 = 2;
    MergeIf(Credible, kTChanges, kStrongStElevation);
  }
  if (AnyCredible(kWideFindings)) Drop({67});
}

bool BordersOnWideFinding(int region) {
  return std::ranges::any_of(kAllRegions, [=](int other) {
    return AnyIn(kWideFindings, other) && std::ranges::count(kNeighbourRegions[other], region) > 0;
  });
}

/// Changes of T next to an infarction are those of its border zone, for which statement 103 then stands.
void GatherBorderZone() {
  if (!AnyStated(kWideFindings)) return;
  for (const int statement : {kTChange, kStrongTChange, kSlightTChange}) {
    for (const int region : kAllRegions) {
      if (!Present(statement) || !In(statement, region) || !BordersOnWideFinding(region)) continue;
      GroupMarks[statement][region] = GroupMark::kOutside;
      MergedInto103 = 1;
      Status(103) = StatementStatus::kStatedInRegion;
    }
    Prune(statement);
  }
}

/// Muscle that is lost in these regions turns the electrical axis, which then says nothing else.
void DropAxisFindings() {
  const auto turns_axis = [](int focal) {
    const bool high_lateral_and_front =
        In(focal, HeartRegion::kHighLateral) && InAny(focal, {HeartRegion::kAnterior, HeartRegion::kAnteroseptal});
    return Credible(focal) && (In(focal, HeartRegion::kInferior) ||
                               (In(focal, HeartRegion::kAnterior) && RuleMarked(471)) || high_lateral_and_front);
  };
  if (std::ranges::any_of(Numbers{13, kAcuteFocus, 53, 122}, turns_axis)) {
    EcgResult.RecordCodes[EcgRecordCode::kAxis] = 0;
    DropIf(Present, {5, 6, 38, 43, 73, 102});
  }
  if (Credible(6) && Present(67) && ParameterMarked(263)) Status(6) = StatementStatus::kDoubtful;
}

void DropReciprocalChanges(InteractionState& state) {
  if (!state.ReciprocalChanges) return;
  state.StrongFinding = true;
  Drop({kSlightStDepression, kStDepression, kStrongStDepression, kTChange, kStrongTChange, kSlightTChange, 103});
}

/// An elevation of ST covers the changes of T in its regions, and as a strong finding it isn't doubtful.
void SettleStElevation(InteractionState& state) {
  if (!Credible(kStElevation)) return;
  if (StatedInRegion(kStElevation) || AnyCredible(kTChanges)) state.StrongFinding = true;
  for (const int region : kAllRegions) {
    if (Credible(kStrongTChange) && InOrDoubtful(kStrongTChange, region) && InOrDoubtful(kStElevation, region)) {
      GroupMarks[kStrongTChange][region] = GroupMark::kSuperseded;
    }
  }
  if (Credible(kSlightStElevation)) Drop({58});
  if (DoubtfulInRegion(kStElevation) && state.StrongFinding) Status(kStElevation) = StatementStatus::kStatedInRegion;
}

// ---- Slight changes

void ConfirmIfPresent(Numbers statements) {
  for (const int statement : statements) {
    if (Present(statement)) Status(statement) = StatementStatus::kStatedInRegion;
  }
}

/// They confirm each other, and one statement stands for all of them.
void UniteSlightChanges(InteractionState& state) {
  if (!state.StrongFinding && MergedInto98 == 0 && Present(88)) {
    MergeIf(Credible, kStDepressions, kSlightStDepression);
  }
  if (Credible(kStrongStDepression)) state.StrongFinding = true;
  if (AnyCredible({kStElevation, kSlightStDepression, kStDepression, kTChange, kSlightTChange, kStrongTChange,
                   kStrongStElevation, kStrongStDepression}) ||
      Present(kWpwStatement)) {
    Drop({58});
  }

  if (AnyStated({kSlightStElevation, 58})) ConfirmIfPresent({kSlightStDepression, 103});
  if (AnyStated({kSlightStDepression, 103})) ConfirmIfPresent({kSlightStElevation, 58});

  const Numbers by_rank{kSlightTChange, 103, kSlightStElevation, kSlightStDepression, 16, 58};
  const auto chosen = std::ranges::find_if(by_rank, Credible);
  if (chosen == by_rank.end()) return;
  for (const int statement : {kSlightStElevation, kSlightStDepression, 58, 103, 16}) {
    if (statement != *chosen) MergeIf(Credible, {statement}, *chosen);
  }
}

/// Statement 92 leaves no room for a mere suspicion of pre-excitation.
void DropDoubtfulWpw() {
  if (Status(92) == StatementStatus::kStated && Status(kWpwStatement) == StatementStatus::kDoubtful) {
    Drop({kWpwStatement});
  }
}

/// The high lateral region only counts where nothing was found in the anterior one.
int CountFocalRegions() {
  int count = 0;
  for (const int focal : kFocalFindings) {
    if (!Present(focal)) continue;
    for (int region = HeartRegion::kAnterior; region <= HeartRegion::kLateral; ++region) count += In(focal, region);
    count += In(focal, HeartRegion::kHighLateral) && !FoundIn(focal, HeartRegion::kAnterior);
  }
  return count;
}

/// Statement 88 only stands beside slight changes, and a focal finding in one region at most.
void Judge88(InteractionState& state) {
  const bool outweighed = AnyCredible({kStElevation, kStrongStElevation, kAcuteFocus, kStrongTChange}) ||
                          state.StrongFinding || state.ReciprocalChanges;
  state.Keep88 = Present(88) && !outweighed && CountFocalRegions() < 2;
  if (state.Keep88) {
    MergeIf(Credible, {kTChange}, Credible(kSlightStDepression) ? kSlightStDepression : 103, kAsStatedInRegion);
  }
}

/// Statement 33 includes changes of ST and T. Where these belong to another finding, 23 or a doubtful 30 is what
/// remains of it.
void Reduce33() {
  const Numbers front_and_side{HeartRegion::kAnterior, HeartRegion::kAnteroseptal, HeartRegion::kApical,
                               HeartRegion::kLateral, HeartRegion::kHighLateral};
  const auto stated_there = [=](int statement) { return Stated(statement) && InAny(statement, front_and_side); };
  const bool explained =
      AnyStated({kProvenStElevation, 65, kProvenTChange}) || (Stated(kAcuteFocus) && RuleMarked(644)) ||
      std::ranges::any_of(Numbers{kAcuteFocus, kStDepression, kStrongStDepression, kStElevation, kStrongStElevation},
                          stated_there);
  if (explained) {
    if (SubRuleMarked(40) || RuleMarked(993) || RuleMarked(234)) {
      MergeIf(Present, {33}, 23);
    } else {
      MergeIf(Present, {33}, 30, StatementStatus::kDoubtful);
    }
  }

  for (const int statement : {kTChange, kStrongTChange}) {
    if (!Credible(statement) || !Present(33) || !CodeMarked(179) || !ParameterMarked(392)) continue;
    GroupMarks[statement][HeartRegion::kLateral] = GroupMark::kMember;
    AddStatement(33, 23, kSurerOfBoth);
  }
}

void StateOrDrop88(const InteractionState& state) {
  if (!state.Keep88) return Drop({88});
  Drop({kSlightStElevation, kSlightStDepression, 103, kSlightTChange});
  MergeIf(Present, {33}, 23);
  Status(88) = StatementStatus::kStated;
}

// ---- What is left

/// Of each kind of change the strongest statement remains, and slight changes only where they are all there is.
void UniteRemainingChanges() {
  if (Credible(kAcuteFocus)) MergeIf(Credible, {kProvenTChange}, kAcuteFocus);
  if (AnyStated({kStDepression, kStElevation, kStrongStElevation, kStrongStDepression, kProvenStElevation,
                 kProvenStDepression, kAcuteFocus, kProvenTChange})) {
    Drop(kYieldingSlightChanges);
  }
  if (AnyStated(kTChanges)) DropIf(Credible, kYieldingSlightChanges);
  if (Credible(kStrongTChange)) {
    MergeIf(Credible, {kTChange}, kStrongTChange);
    MergeIf(Credible, {kSlightTChange}, kStrongTChange, Status(kStrongTChange));
  }
  if (Credible(kTChange)) MergeIf(Credible, {kSlightTChange}, kTChange, Status(kTChange));
  MergeStPairs();
}

/// One sentence speaks of ST "and T".
void JoinTChangesToStChanges() {
  GroupsSuperseded = 0;
  for (const int st_change : {kStElevation, kStrongStElevation, kStDepression, kStrongStDepression}) {
    if (!Credible(st_change)) continue;
    for (const int t_change : {kTChange, kStrongTChange}) {
      if (!Credible(t_change)) continue;
      GroupsSuperseded = 1;
      SupersedeStatementGroups(st_change, t_change);
      AddStatement(t_change, st_change, kSurerOfBoth);
    }
  }
}

void DropSlightChangesIncludedIn33(const InteractionState& state) {
  if (Status(33) == StatementStatus::kStated && !state.Keep88) {
    Drop({kSlightStElevation, kSlightStDepression, 103, kSlightTChange, 63, 16, 58});
  }
}

void RemarkOnDoubtfulFocus() {
  const bool doubtful_focus = DoubtfulInRegion(13) || DoubtfulInRegion(53);
  if (doubtful_focus && (SubRuleMarked(3) || SubRuleMarked(6))) Status(60) = StatementStatus::kStated;
}

}  // namespace

void SettleRepolarization(InteractionState& state) {
  RaiseStChanges(state);
  RaiseTChanges();

  AbsorbStChangesIntoAcuteFinding();
  DropMirroredSlightChanges();
  DiscountChangesOfTheRhythm();
  RaiseFocusUnderStChange();
  RankChangesInTheSameRegion();
  if (HasStrongStChange()) state.StrongFinding = true;
  AbsorbTChangesWithinFindings();
  YieldToStrongFindings(state);
  GatherBorderZone();
  DropAxisFindings();
  DropReciprocalChanges(state);
  SettleStElevation(state);

  UniteSlightChanges(state);
  DropDoubtfulWpw();
  Judge88(state);
  Reduce33();
  StateOrDrop88(state);

  UniteRemainingChanges();
  JoinTChangesToStChanges();
  DropSlightChangesIncludedIn33(state);
  RemarkOnDoubtfulFocus();
}

}  // namespace ecg::conclusion
