#pragma once

namespace ecg {

// The rule base finds every statement by itself; but one disease shows in several ways, and one finding can explain
// another. The rules of this room settle what stands together. They are fixed, and each one acts on what those before
// it have left:
//
//   focal_findings    the statements on an infarction become one, and changes of ST and T in the opposite leads turn
//                     out to be its mirror image
//   repolarization    ST and T: the stronger finding absorbs the weaker one, until one statement is left for a region
//   last              statements that the record's rhythm or quality doesn't allow are dropped or made doubtful
//
// They leave statuses, GroupMarks and the takeovers of conclusion_state.h, and the flags for the statements' texts.

struct InteractionOutcome {
  /// Changes of ST or T were found to mirror a finding on the other side of the heart.
  bool ReciprocalChanges = false;
};

/// The statements have been evaluated. A very slow heart sets UrgencyLevel.
InteractionOutcome ApplyStatementInteractions();

}  // namespace ecg
