#include "conclusions/evaluation/statement_set.h"
#include "conclusions/interactions/interaction_terms.h"

namespace ecg::conclusion {
namespace {

// ---- One statement for an infarction

/// Under code condition 72, changes of ST or T in the region of a focal finding make it an acute one.
void RaiseFocalFindingsWithChanges() {
  if (!CodeMarked(72)) return;
  for (const int focal : {13, 53, 122}) {
    if (!Credible(focal)) continue;
    for (const int region : kAllRegions) {
      if (FoundIn(focal, region) && AnyFoundIn({3, 19, 57, 103, 1, 18}, region)) {
        AddStatement(focal, 27, kAsStatedInRegion);
      }
    }
  }
}

/// A change of ST over the septum and over the apex also covers the anterior wall between them.
void BridgeAnteriorWall() {
  const auto changed = [](int region) { return (Stated(14) && In(14, region)) || (Stated(98) && In(98, region)); };
  const bool bridged = In(14, HeartRegion::kAnterior) && In(98, HeartRegion::kAnterior);
  if (changed(HeartRegion::kAnteroseptal) && changed(HeartRegion::kApical) && !bridged && RuleMarked(853)) {
    GroupMarks[Stated(98) ? 98 : 14][HeartRegion::kAnterior] = GroupMark::kMember;
  }
}

void Confirm(Numbers statements) {
  for (const int statement : statements) {
    if (DoubtfulInRegion(statement)) Status(statement) = StatementStatus::kStatedInRegion;
  }
}

/// Beside a sure infarction, or with one in the patient's history, doubtful signs are believed.
void ConfirmDoubtfulSigns() {
  if (!AnyStated({27, 13}) && !CodeMarked(40)) return;
  Confirm({13, 27});
  if (Present(27)) {
    MergeIf(Present, {53, 122}, 27);
  } else if (Present(13)) {
    MergeIf(Present, {53, 122}, 13);
  }
  Confirm({67, 57, 19});
}

/// Where ST is changed both ways, one change is the mirror image of the other.
void DropMirroredStChange(InteractionState& state) {
  if (!AnyCredible({11, 100}) || !AnyCredible({14, 98})) return;
  Drop({11, 100});
  state.StrongFinding = true;
  state.ReciprocalChanges = true;
}

void AbsorbIntoAcuteFinding(InteractionState& state) {
  if (Stated(27)) {
    DropMirroredStChange(state);
    MergeIf(Stated, {14}, 27, kAsStatedInRegion);
    if (Present(98)) Merge98Into27();
    MergeIf(Stated, {57}, 27, kAsStatedInRegion);
  }
  if (Present(27)) {
    if (Status(13) <= Status(27)) MergeIf(Present, {13}, 27);
    MergeIf(Present, {53, 122}, 27);
  }
}

void UniteOtherFocalFindings() {
  if (Stated(13)) MergeIf(Present, {122}, 13, kAsDoubtfulInRegion);
  if (Present(122)) MergeIf(Present, {13, 53, 67}, 122);
  if (Present(53)) MergeIf(Present, {67}, 53, kAsDoubtfulInRegion);
  if (DoubtfulInRegion(13)) MergeIf(Present, {67, 53}, 13, kAsDoubtfulInRegion);
}

// ---- Reciprocal changes

/// The front and the inferior wall face each other: an injury of one shows in the leads of the other with the opposite
/// sign. Such changes are no finding of their own, but they prove that the injury is a fresh one.
class ReciprocalSearch {
 public:
  explicit ReciprocalSearch(InteractionState& state) : state_(state) {}

  void ExplainMirrorImages() {
    FindInjuries();
    if (AnyCredible({19, 57})) DropIf(Present, {26});
    if (inferior_.injured && AnyCredible({11, 100, 18})) {
      NoteMirrorImage(inferior_);
      Drop({11, 100, 18});
    }
    if (front_.injured) ExplainInferiorChanges();
    if (inferior_.injured) ExplainFrontChanges();
    DropMirroredStChange(state_);
  }

  /// A focal finding with a mirror image is an acute one, and its text says so.
  void RaiseMirroredFocalFindings() const {
    if (!Present(27)) {
      if (Present(13) && IsMirrored(13)) AddStatement(13, 27, kSurerOfBoth);
      if (Present(53) && IsMirrored(53)) AddStatement(53, 27, kSurerOfBoth);
      if (Present(122) && IsMirrored(122)) AddStatement(122, 27, kAsStatedInRegion);
    }
    if (Credible(27)) {
      ConclusionState.RuleMarks[644] = 1;
      ConclusionState.PhraseMarks[8][1] = 0;
      ConclusionState.PhraseMarks[8][2] = 1;
    }
  }

  bool ProvesDoubtfulAcuteFinding() const {
    return DoubtfulInRegion(27) && front_.mirrored && InAny(27, {HeartRegion::kAnterior, HeartRegion::kHighLateral});
  }

  void RaiseMirroredStChanges() const {
    if (!ParameterMarked(448)) return;
    for (const int statement : {14, 98}) {
      const bool mirrored = (IsMirroredFromInferior(statement) && !Credible(6)) || IsMirroredFromFront(statement);
      if (StatedInRegion(statement) && mirrored) AddStatement(statement, 52, kAsStatedInRegion);
    }
  }

 private:
  struct Side {
    bool injured = false;
    /// Changes on the other side were put down to it.
    bool mirrored = false;
  };

  /// A change of ST shows an injury by itself, a focal finding needs a sign in its region.
  static bool IsInjured(int region, bool sign) {
    return AnyIn({14, 98}, region) || (AnyIn({27, 13, 53, 122}, region) && sign);
  }

  void FindInjuries() {
    if (!AnyPresent({27, 14, 98}) && (CodeMarked(9) || !AnyPresent({13, 53, 122}))) return;
    front_.injured = IsInjured(HeartRegion::kAnterior, RuleMarked(853)) ||
                     IsInjured(HeartRegion::kAnteroseptal, RuleMarked(752)) ||
                     IsInjured(HeartRegion::kHighLateral, ParameterMarked(280));
    const bool inferior_sign = RuleMarked(751) || RuleMarked(936) || In(1, HeartRegion::kInferior);
    const bool misleading = Credible(kLeftBundleBranchBlockStatement) || CodeMarked(25);
    inferior_.injured = IsInjured(HeartRegion::kInferior, inferior_sign && !misleading);
  }

  void NoteMirrorImage(Side& side) {
    side.mirrored = true;
    state_.ReciprocalChanges = true;
  }

  bool IsMirroredFromFront(int statement) const { return front_.mirrored && InAny(statement, kFrontRegions); }
  bool IsMirroredFromInferior(int statement) const {
    return inferior_.mirrored && In(statement, HeartRegion::kInferior);
  }
  bool IsMirrored(int statement) const { return IsMirroredFromInferior(statement) || IsMirroredFromFront(statement); }

  void ExplainInferiorChanges() {
    const auto explain_st = [this](int statement) {
      if (!SupersedeIn(statement, HeartRegion::kInferior)) return;
      NoteMirrorImage(front_);
      Prune(statement);
    };
    if (Credible(11)) explain_st(11);
    if (Present(100)) explain_st(100);
    if (Present(18)) explain_st(18);

    if (!AnyPresent({19, 3, 57, 103}) || !ParameterMarked(238)) return;
    for (const int statement : {19, 3, 57, 103}) {
      if (SupersedeIn(statement, HeartRegion::kInferior)) NoteMirrorImage(front_);
    }
  }

  void ExplainFrontChanges() {
    // These two keep their regions: a later rule drops them beside any reciprocal change.
    for (const int statement : {100, 18}) {
      if (!Present(statement) || !InAny(statement, kFrontRegions)) continue;
      NoteMirrorImage(inferior_);
      for (const int region : kFrontRegions) {
        if (GroupMarks[statement][region] > GroupMark::kMember) GroupMarks[statement][region] = GroupMark::kSuperseded;
      }
    }

    // A right bundle branch block changes T over the septum by itself.
    if (!Credible(kRightBundleBranchBlockStatement)) ExplainTChanges(HeartRegion::kAnteroseptal, 240, 245);
    ExplainTChanges(HeartRegion::kHighLateral, 241, 244);
    ExplainTChanges(HeartRegion::kAnterior, 239, 246);
    ExplainTChanges(HeartRegion::kApical, 344, 345);
  }

  /// One parameter condition shows the mirror image in a region, whether a statement is there or not. Statement 19 only
  /// gives way when a second one holds too.
  void ExplainTChanges(int region, int condition, int condition_for_19) {
    if (!ParameterMarked(condition)) return;
    NoteMirrorImage(inferior_);
    if (ParameterMarked(condition_for_19)) SupersedeIn(19, region);
    for (const int statement : {3, 57, 103}) SupersedeIn(statement, region);
  }

  InteractionState& state_;
  Side front_;
  Side inferior_;
};

ReciprocalSearch UniteAndExplain(InteractionState& state) {
  ConfirmDoubtfulSigns();
  AbsorbIntoAcuteFinding(state);
  UniteOtherFocalFindings();
  ReciprocalSearch search(state);
  search.ExplainMirrorImages();
  if (state.ReciprocalChanges) search.RaiseMirroredFocalFindings();
  return search;
}

}  // namespace

void SettleFocalFindings(InteractionState& state) {
  RaiseFocalFindingsWithChanges();
  BridgeAnteriorWall();

  const ReciprocalSearch first = UniteAndExplain(state);
  if (!state.ReciprocalChanges) return;
  if (first.ProvesDoubtfulAcuteFinding()) {
    // Now that it is sure it absorbs more, and the mirror images are judged anew.
    Status(27) = StatementStatus::kStatedInRegion;
    UniteAndExplain(state).RaiseMirroredStChanges();
  } else {
    first.RaiseMirroredStChanges();
  }
  for (const int statement : {19, 3, 57, 103}) {
    if (Present(statement)) Prune(statement);
  }
}

}  // namespace ecg::conclusion
