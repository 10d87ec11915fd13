#pragma once

#include "base/numbers.h"
#include "base/recorded.h"

namespace ecg {

// Rules refer to rules, and a damaged rule base can do so in circles. Whatever follows references does it through
// FollowReference, which limits the depth, and the work too: 16 levels of 5 references each would take for ever.
//
// A walk is the evaluation of one rule of the program, or the explanation of one element. Each walk has an allowance of
// steps, so that a few circular rules leave the sound ones alone, and so have all walks of a rule set together.

struct RuleStack {
  /// Number of references that are being followed, one inside the other.
  Byte depth;
  Integer steps_of_walk;
  Integer steps_of_rule_set;
  /// 1 = the walk has run out of steps: what it has found is incomplete.
  Byte walk_cut;
};
RECORDED(RuleStack) STEK;

/// Following a reference is one step. A line of the report counts for more, since it also takes memory.
inline constexpr int kStepsOfLine = 4;

void BeginRuleWalk();

/// Takes steps from the allowance. When there are none left, the walk is cut, and the report says so.
[[nodiscard]] bool TakeRuleSteps(int steps);

/// Takes a step and goes one level deeper, or says in the report that it can't.
[[nodiscard]] bool PushRuleLevel();

/// Calls `follow` one level deeper, unless the rules are nested too deeply or the walk is cut.
bool FollowReference(const auto& follow) {
  if (!PushRuleLevel()) return false;
  follow();
  --STEK.depth;
  return true;
}

}  // namespace ecg
