#include <algorithm>

#include "conclusions/evaluation/statement_set.h"
#include "conclusions/interactions/interaction_terms.h"
#include "recording/ecg_result.h"

namespace ecg::conclusion {
namespace {

constexpr Numbers kFocalFindings{13, 53, 122};
/// Findings that account for changes of T around their own region, and those that do so only within it.
constexpr Numbers kWideFindings{27, 119, 118, 13, 53, 122, 52, 98, 121};
constexpr Numbers kLocalFindings{67, 14, 100, 11};
/// The stronger ones first.
constexpr Numbers kTChanges{57, 19, 3};
/// Those of the slight changes that give way to any stated change of ST or T.
constexpr Numbers kYieldingSlightChanges{1, 18, 103};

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
    MergeIf(Stated, {14}, 52, kAsStatedInRegion);
    MergeIf(Present, {98}, 52, kAsStatedInRegion);
  }
  if (RuleMarked(357)) MergeIf(StatedInRegion, {14, 98}, 52, kAsStatedInRegion);

  const bool explained_otherwise = AnyPresent({33, 30}) || CodeMarked(169) || state.ReciprocalChanges;
  if (RuleMarked(970) && !explained_otherwise) MergeIf(Credible, {11, 100}, 121, kAsStatedInRegion);
}

void RaiseTChanges() {
  const bool by_code = CodeMarked(103) && !AnyCredible({27, 13, 53, 122, 52});
  const bool by_rule = RuleMarked(971) && !HasWideBundleBranchBlock();
  if (by_code || by_rule) MergeIf(Credible, {57}, 118);

  if (Credible(118)) {
    SupersedeCredible(118, {11, 100});
    YieldToCredible(118, kFocalFindings);
  }
}

// ---- The stronger finding absorbs the weaker

void AbsorbStChangesIntoAcuteFinding() {
  if (!Stated(27)) return;
  MergeIf(Stated, {11}, 27, kAsStatedInRegion);
  MergeIf(Present, {100}, 27);
}

/// Statements 16 and 58 can be the mirror image of a change of T over an infarction.
void DropMirroredSlightChanges() {
  const auto inverted_over_focus = [](int region) {
    return AnyIn({27, 13, 98}, region) && AnyFoundIn({19, 57}, region);
  };
  const bool focus = AnyStated({27, 13}) || Present(98);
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
  if (!AnyPresent({45, 107}) || Credible(27)) return;
  Drop({1, 18, 3, 103, 58});
  MergeIf(Credible, {11, 19, 100}, 18);
}

/// Statement 98 over a focal finding makes that an acute one.
void RaiseFocusUnderStChange() {
  if (!Present(98)) return;
  MergeIf(Stated, {14, 1}, 98, Status(98));
  const bool over_13 = Stated(13) && ShareRegion(13, 98);
  const bool over_53_or_122 =
      AnyStated({53, 122}) && !HasWideBundleBranchBlock() && (ShareRegion(53, 98) || ShareRegion(122, 98));
  if (over_13 || over_53_or_122) Status(27) = StatementStatus::kStatedInRegion;
  if (Stated(27)) Merge98Into27();
}

/// A change of ST goes before one of T, and either before a slight change.
void RankChangesInTheSameRegion() {
  if (Credible(100)) MergeIf(Credible, {11}, 100);
  if (Credible(11)) {
    MergeIf(Credible, {18}, 11, Status(11));
    SupersedeCredible(11, {57, 19});
  }
  if (Credible(121)) DropIf(Credible, {18, 57, 19});
  if (Credible(18)) YieldToCredible(18, kTChanges);
}

bool HasStrongStChange() { return StatedInRegion(11) || StatedInRegion(100) || AnyCredible({14, 98, 52, 121, 118}); }

/// A change of T in the region of a stronger finding is part of it, and slight changes aren't worth a word beside it.
void AbsorbTChangesWithinFindings() {
  if (!AnyCredible(kWideFindings) && !AnyCredible(kLocalFindings)) return;
  for (const int region : kAllRegions) {
    if (!AnyIn(kWideFindings, region) && !AnyIn(kLocalFindings, region)) continue;
    for (const int statement : {19, 57}) {
      if (FoundIn(statement, region)) GroupMarks[statement][region] = GroupMark::kSuperseded;
    }
  }
  Prune(57);
  Prune(19);
  Drop({3, 103, 16, 58, 1, 18});
}

void YieldToStrongFindings(const InteractionState& state) {
  if (Credible(124) && (AnyStated({13, 27, 53, 122, 118}) || AnyCredible({98, 52, 121, 14}))) {
    Drop({124});
    Status(7) = StatementStatus::kStated;
  }
  if (Stated(118)) MergeIf(Credible, {57}, 118, kAsStatedInRegion);
  if (state.GroupCount > 1) DropIf(Credible, {103});

  const auto shares_with_98 = [](int statement) { return Credible(statement) && ShareRegion(statement, 98); };
  if (Credible(98) && std::ranges::any_of(kTChanges, shares_with_98)) {
    MergedInto98 = 2;
    MergeIf(Credible, kTChanges, 98);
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
  for (const int statement : {19, 57, 3}) {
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
  if (std::ranges::any_of(Numbers{13, 27, 53, 122}, turns_axis)) {
    EcgResult.RecordCodes[EcgRecordCode::kAxis] = 0;
    DropIf(Present, {5, 6, 38, 43, 73, 102});
  }
  if (Credible(6) && Present(67) && ParameterMarked(263)) Status(6) = StatementStatus::kDoubtful;
}

void DropReciprocalChanges(InteractionState& state) {
  if (!state.ReciprocalChanges) return;
  state.StrongFinding = true;
  Drop({18, 11, 100, 19, 57, 3, 103});
}

/// Statement 14 covers the changes of T in its regions, and as a strong finding it is no longer doubtful.
void Settle14(InteractionState& state) {
  if (!Credible(14)) return;
  if (StatedInRegion(14) || AnyCredible(kTChanges)) state.StrongFinding = true;
  for (const int region : kAllRegions) {
    if (Credible(57) && InOrDoubtful(57, region) && InOrDoubtful(14, region)) {
      GroupMarks[57][region] = GroupMark::kSuperseded;
    }
  }
  if (Credible(1)) Drop({58});
  if (DoubtfulInRegion(14) && state.StrongFinding) Status(14) = StatementStatus::kStatedInRegion;
}

// ---- Slight changes

void ConfirmIfPresent(Numbers statements) {
  for (const int statement : statements) {
    if (Present(statement)) Status(statement) = StatementStatus::kStatedInRegion;
  }
}

/// They confirm each other, and one statement stands for all of them.
void UniteSlightChanges(InteractionState& state) {
  if (!state.StrongFinding && MergedInto98 == 0 && Present(88)) MergeIf(Credible, {11, 100}, 18);
  if (Credible(100)) state.StrongFinding = true;
  if (AnyCredible({14, 18, 11, 19, 3, 57, 98, 100}) || Present(kWpwStatement)) Drop({58});

  if (AnyStated({1, 58})) ConfirmIfPresent({18, 103});
  if (AnyStated({18, 103})) ConfirmIfPresent({1, 58});

  const Numbers by_rank{3, 103, 1, 18, 16, 58};
  const auto chosen = std::ranges::find_if(by_rank, Credible);
  if (chosen == by_rank.end()) return;
  for (const int statement : {1, 18, 58, 103, 16}) {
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
  const bool outweighed = AnyCredible({14, 98, 27, 57}) || state.StrongFinding || state.ReciprocalChanges;
  state.Keep88 = Present(88) && !outweighed && CountFocalRegions() < 2;
  if (state.Keep88) MergeIf(Credible, {19}, Credible(18) ? 18 : 103, kAsStatedInRegion);
}

/// Statement 33 includes changes of ST and T. Where these belong to another finding, 23 or a doubtful 30 is what
/// remains of it.
void Reduce33() {
  const Numbers front_and_side{HeartRegion::kAnterior, HeartRegion::kAnteroseptal, HeartRegion::kApical,
                               HeartRegion::kLateral, HeartRegion::kHighLateral};
  const auto stated_there = [=](int statement) { return Stated(statement) && InAny(statement, front_and_side); };
  const bool explained = AnyStated({52, 65, 118}) || (Stated(27) && RuleMarked(644)) ||
                         std::ranges::any_of(Numbers{27, 11, 100, 14, 98}, stated_there);
  if (explained) {
    if (SubRuleMarked(40) || RuleMarked(993) || RuleMarked(234)) {
      MergeIf(Present, {33}, 23);
    } else {
      MergeIf(Present, {33}, 30, StatementStatus::kDoubtful);
    }
  }

  for (const int statement : {19, 57}) {
    if (!Credible(statement) || !Present(33) || !CodeMarked(179) || !ParameterMarked(392)) continue;
    GroupMarks[statement][HeartRegion::kLateral] = GroupMark::kMember;
    AddStatement(33, 23, kSurerOfBoth);
  }
}

void StateOrDrop88(const InteractionState& state) {
  if (!state.Keep88) return Drop({88});
  Drop({1, 18, 103, 3});
  MergeIf(Present, {33}, 23);
  Status(88) = StatementStatus::kStated;
}

// ---- What is left

/// Of each kind of change the strongest statement remains, and slight changes only where they are all there is.
void UniteRemainingChanges() {
  if (Credible(27)) MergeIf(Credible, {118}, 27);
  if (AnyStated({11, 14, 98, 100, 52, 121, 27, 118})) Drop(kYieldingSlightChanges);
  if (AnyStated(kTChanges)) DropIf(Credible, kYieldingSlightChanges);
  if (Credible(57)) {
    MergeIf(Credible, {19}, 57);
    MergeIf(Credible, {3}, 57, Status(57));
  }
  if (Credible(19)) MergeIf(Credible, {3}, 19, Status(19));
  MergeStPairs();
}

/// One sentence speaks of ST "and T".
void JoinTChangesToStChanges() {
  GroupsSuperseded = 0;
  for (const int st_change : {14, 98, 11, 100}) {
    if (!Credible(st_change)) continue;
    for (const int t_change : {19, 57}) {
      if (!Credible(t_change)) continue;
      GroupsSuperseded = 1;
      SupersedeStatementGroups(st_change, t_change);
      AddStatement(t_change, st_change, kSurerOfBoth);
    }
  }
}

void DropSlightChangesIncludedIn33(const InteractionState& state) {
  if (Status(33) == StatementStatus::kStated && !state.Keep88) Drop({1, 18, 103, 3, 63, 16, 58});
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
  Settle14(state);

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
