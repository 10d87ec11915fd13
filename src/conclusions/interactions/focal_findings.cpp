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
      if (FoundIn(focal, region) &&
          AnyFoundIn({kSlightTChange, kTChange, kStrongTChange, 103, kSlightStElevation, kSlightStDepression},
                     region)) {
        AddStatement(focal, kAcuteFocus, kAsStatedInRegion);
      }
    }
  }
}

/// A change of ST over the septum and over the apex also covers the anterior wall between them.
void BridgeAnteriorWall() {
  const auto changed = [](int region) {
    return (Stated(kStElevation) && In(kStElevation, region)) ||
           (Stated(kStrongStElevation) && In(kStrongStElevation, region));
  };
  const bool bridged = In(kStElevation, HeartRegion::kAnterior) && In(kStrongStElevation, HeartRegion::kAnterior);
  if (changed(HeartRegion::kAnteroseptal) && changed(HeartRegion::kApical) && !bridged && RuleMarked(853)) {
    GroupMarks[Stated(kStrongStElevation) ? kStrongStElevation : kStElevation][HeartRegion::kAnterior] =
        GroupMark::kMember;
  }
}

void Confirm(Numbers statements) {
  for (const int statement : statements) {
    if (DoubtfulInRegion(statement)) Status(statement) = StatementStatus::kStatedInRegion;
  }
}

/// Beside a sure infarction, or with one in the patient's history, doubtful signs are believed.
void ConfirmDoubtfulSigns() {
  if (!AnyStated({kAcuteFocus, 13}) && !CodeMarked(40)) return;
  Confirm({13, kAcuteFocus});
  if (Present(kAcuteFocus)) {
    MergeIf(Present, {53, 122}, kAcuteFocus);
  } else if (Present(13)) {
    MergeIf(Present, {53, 122}, 13);
  }
  Confirm({67, kStrongTChange, kTChange});
}

/// Where ST is changed both ways, one change is the mirror image of the other.
void DropMirroredStChange(InteractionState& state) {
  if (!AnyCredible(kStDepressions) || !AnyCredible(kStElevations)) return;
  Drop(kStDepressions);
  state.StrongFinding = true;
  state.ReciprocalChanges = true;
}

void AbsorbIntoAcuteFinding(InteractionState& state) {
  if (Stated(kAcuteFocus)) {
    DropMirroredStChange(state);
    MergeIf(Stated, {kStElevation}, kAcuteFocus, kAsStatedInRegion);
    if (Present(kStrongStElevation)) MergeStElevationIntoAcuteFocus();
    MergeIf(Stated, {kStrongTChange}, kAcuteFocus, kAsStatedInRegion);
  }
  if (Present(kAcuteFocus)) {
    if (Status(13) <= Status(kAcuteFocus)) MergeIf(Present, {13}, kAcuteFocus);
    MergeIf(Present, {53, 122}, kAcuteFocus);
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
    if (AnyCredible({kTChange, kStrongTChange})) DropIf(Present, {26});
    if (inferior_.injured && AnyCredible({kStDepression, kStrongStDepression, kSlightStDepression})) {
      NoteMirrorImage(inferior_);
      Drop({kStDepression, kStrongStDepression, kSlightStDepression});
    }
    if (front_.injured) ExplainInferiorChanges();
    if (inferior_.injured) ExplainFrontChanges();
    DropMirroredStChange(state_);
  }

  /// A focal finding with a mirror image is an acute one, and its text says so.
  void RaiseMirroredFocalFindings() const {
    if (!Present(kAcuteFocus)) {
      if (Present(13) && IsMirrored(13)) AddStatement(13, kAcuteFocus, kSurerOfBoth);
      if (Present(53) && IsMirrored(53)) AddStatement(53, kAcuteFocus, kSurerOfBoth);
      if (Present(122) && IsMirrored(122)) AddStatement(122, kAcuteFocus, kAsStatedInRegion);
    }
    if (Credible(kAcuteFocus)) {
      ConclusionState.RuleMarks[644] = 1;
      ConclusionState.PhraseMarks[8][1] = 0;
      ConclusionState.PhraseMarks[8][2] = 1;
    }
  }

  bool ProvesDoubtfulAcuteFinding() const {
    return DoubtfulInRegion(kAcuteFocus) && front_.mirrored &&
           InAny(kAcuteFocus, {HeartRegion::kAnterior, HeartRegion::kHighLateral});
  }

  void RaiseMirroredStChanges() const {
    if (!ParameterMarked(448)) return;
    for (const int statement : kStElevations) {
      const bool mirrored = (IsMirroredFromInferior(statement) && !Credible(6)) || IsMirroredFromFront(statement);
      if (StatedInRegion(statement) && mirrored) AddStatement(statement, kProvenStElevation, kAsStatedInRegion);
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
    return AnyIn(kStElevations, region) || (AnyIn({kAcuteFocus, 13, 53, 122}, region) && sign);
  }

  void FindInjuries() {
    if (!AnyPresent({kAcuteFocus, kStElevation, kStrongStElevation}) && (CodeMarked(9) || !AnyPresent({13, 53, 122}))) {
      return;
    }
    front_.injured = IsInjured(HeartRegion::kAnterior, RuleMarked(853)) ||
                     IsInjured(HeartRegion::kAnteroseptal, RuleMarked(752)) ||
                     IsInjured(HeartRegion::kHighLateral, ParameterMarked(280));
    const bool inferior_sign = RuleMarked(751) || RuleMarked(936) || In(kSlightStElevation, HeartRegion::kInferior);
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
    if (Credible(kStDepression)) explain_st(kStDepression);
    if (Present(kStrongStDepression)) explain_st(kStrongStDepression);
    if (Present(kSlightStDepression)) explain_st(kSlightStDepression);

    if (!AnyPresent({kTChange, kSlightTChange, kStrongTChange, 103}) || !ParameterMarked(238)) return;
    for (const int statement : {kTChange, kSlightTChange, kStrongTChange, 103}) {
      if (SupersedeIn(statement, HeartRegion::kInferior)) NoteMirrorImage(front_);
    }
  }

  void ExplainFrontChanges() {
    // These two keep their regions: a later rule drops them beside any reciprocal change.
    for (const int statement : {kStrongStDepression, kSlightStDepression}) {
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

  /// One parameter condition shows the mirror image in a region, whether a statement is there or not. An ordinary
  /// change of T only gives way when a second one holds too.
  void ExplainTChanges(int region, int condition, int condition_for_t_change) {
    if (!ParameterMarked(condition)) return;
    NoteMirrorImage(inferior_);
    if (ParameterMarked(condition_for_t_change)) SupersedeIn(kTChange, region);
    for (const int statement : {kSlightTChange, kStrongTChange, 103}) SupersedeIn(statement, region);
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
    Status(kAcuteFocus) = StatementStatus::kStatedInRegion;
    UniteAndExplain(state).RaiseMirroredStChanges();
  } else {
    first.RaiseMirroredStChanges();
  }
  for (const int statement : {kTChange, kSlightTChange, kStrongTChange, 103}) {
    if (Present(statement)) Prune(statement);
  }
}

}  // namespace ecg::conclusion
