#include "conclusions/rule_stack.h"

#include <string_view>

#include "conclusions/report_lines.h"

namespace ecg {
namespace {

constexpr int kMaxRuleDepth = 16;
/// A rule over 12 leads with three full levels of rules below it takes 1860.
constexpr int kMaxStepsOfWalk = 5'000;
/// Three times what a full table of rules takes when each refers to five others in 12 leads.
constexpr int kMaxStepsOfRuleSet = 200'000;

constexpr std::string_view kCircularRules = "     ***** зацикливание STEKa ";

}  // namespace

void BeginRuleWalk() {
  STEK.depth = 0;
  STEK.steps_of_walk = 0;
  STEK.walk_cut = 0;
}

bool TakeRuleSteps(int steps) {
  if (STEK.walk_cut != 0) return false;
  if (STEK.steps_of_walk + steps > kMaxStepsOfWalk || STEK.steps_of_rule_set + steps > kMaxStepsOfRuleSet) {
    STEK.walk_cut = 1;
    ReportLine(kCircularRules);
    return false;
  }
  STEK.steps_of_walk += steps;
  STEK.steps_of_rule_set += steps;
  return true;
}

bool PushRuleLevel() {
  if (STEK.depth == kMaxRuleDepth) {
    if (TakeRuleSteps(kStepsOfLine)) ReportLine(kCircularRules);
    return false;
  }
  if (!TakeRuleSteps(1)) return false;
  ++STEK.depth;
  return true;
}

}  // namespace ecg
