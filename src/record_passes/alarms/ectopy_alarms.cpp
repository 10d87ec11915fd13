/*
 * Decides whether frequent ventricular beats or a long pause deserve an event. For the beats it
 * adds up the last two blocks, compares the forms of the latest ones and then looks for what
 * accompanies them; the ischaemic ST shift goes before alternating T waves, so that one call fires
 * at most one of the two rules. The values and blocks kept for each rule are what later calls test
 * for repetition.
 */
#include "record_passes/alarms/ectopy_alarms.h"

#include <string>

#include "base/number_text.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_pass.h"
#include "monitoring/current_beat.h"
#include "monitoring/data_blocks.h"
#include "monitoring/forms/form_matching.h"
#include "record_passes/alarms/rule_events.h"
#include "record_passes/param_file.h"
#include "record_passes/pass_position.h"
#include "record_passes/st_episodes/st_episodes.h"
#include "record_passes/trends/step_sums.h"
#include "recording/lead_limits.h"
#include "recording/monitoring_events.h"

namespace ecg {
namespace {

constexpr int kEctopyAfterAlternansRule = 21;
constexpr int kIschaemicEctopyRule = 22;
constexpr int kLongPauseRule = 25;
constexpr int kDayPauseRule = 26;

// ---- How many forms

/// False when one of the beats has no record.
bool DifferInShape(ParamFile& file, int beat, int other_beat) {
  // The comparison works on the shared ParamRecord, which still holds the monitoring's own
  // complex; it is put back even when a beat can't be read. ReferenceParamRecord is not restored.
  const ComplexRecord of_monitoring = ParamRecord;
  const bool known = file.TryRead(other_beat, ReferenceParamRecord) && file.TryRead(beat, ParamRecord);
  if (known) CompareWithReferenceComplex();
  ParamRecord = of_monitoring;
  return known && PreviousComplexMatch.Difference > ActivityLimit;
}

/// Sets PolymorphicEctopyFlag from the latest `count` ventricular beats of the pass: each is compared with the next
/// one, unless they were given the same form. Result: the beat before the earliest of them.
int JudgePolymorphism(int count) {
  ParamFile file;
  int examined = 0;
  int different_pairs = 0;
  int later = 0;
  int beat = DataBlockTable[PassEndBlock].last;
  for (; beat > 1 && examined < count; --beat) {
    if (!HasClass(beat, kVentricularGroup | kParasystolicBeat)) continue;
    ++examined;
    if (later > 0 && PauseKind[beat] != PauseKind[later] && DifferInShape(file, beat, later)) ++different_pairs;
    later = beat;
  }
  // Both bounds count: of 20 beats 3 differing pairs are enough, of 40 it takes 5, because 4 is
  // not more than a tenth.
  PolymorphicEctopyFlag = different_pairs > 2 && different_pairs > 0.1 * count;
  return beat;
}

// ---- What the extrasystoles come with

bool HasLastingStShift() {
  // A start of 0 means no episode. An episode counts only once it has lasted longer than one
  // block.
  for (const int kind : {kElevation, kDepression}) {
    for (int lead = 1; lead <= LeadCount; ++lead) {
      const int start = StEpisodeStart[kind][lead];
      if (start > 0 && PassStep - start > kStepsPerBlock) return true;
    }
  }
  return false;
}

// ---- Events

bool SilentForFiveMinutes(int rule) { return RuleLastBlock[rule] + kBlocksPerFiveMinutes < PassEndBlock; }

void FireEctopyRule(int rule, int per_minute, const std::string& remark) {
  FireRule(rule, PassEndBlock * PortionLength, std::to_string(per_minute) + " в мин. " + remark);
  RuleValue[rule] = per_minute;
}

// SilentForFiveMinutes relies on the block that is stored here. The event is placed at the beat of
// the pause, not at the end of the pass.
void FirePauseRule(int rule, const LongestInterval& pause) {
  FireRule(rule, OnsetOfBeat(pause.beat), FixedText(pause.seconds, 1) + " сек");
  RulePauseSeconds[rule] = pause.seconds;
  RuleLastBlock[rule] = PassEndBlock;
}

}  // namespace

void TestEctopyRules() {
  const int block = PassEndBlock;
  // The block two before the last is read below, so there have to be three.
  if (block < 3) return;
  const int per_minute = BlockVCounts[block - 1] + BlockVCounts[block];
  if (per_minute < 10) return;
  // Below ten beats this isn't reached, and PolymorphicEctopyFlag keeps its earlier value.
  const int beat_before_ectopy = JudgePolymorphism(per_minute);

  const bool polymorphic = PolymorphicEctopyFlag == 1;
  const bool very_frequent = per_minute >= 20;
  // Half as many again as two blocks earlier: 9 against 6 is an increase, 8 is not. After a block
  // without any such beats it always holds.
  const bool increasing = 2 * BlockVCounts[block] >= 3 * BlockVCounts[block - 2];
  // Twenty a minute are enough here whatever the rule's limit, whereas the alternans rule below
  // asks for its limit in either case.
  const bool grave_with_ischaemia = very_frequent || (polymorphic && per_minute >= RuleLimit[kIschaemicEctopyRule]);
  const bool grave_with_alternans =
      (very_frequent || polymorphic) && per_minute >= RuleLimit[kEctopyAfterAlternansRule];

  if (grave_with_ischaemia && increasing && HasLastingStShift() && IsRuleDue(kIschaemicEctopyRule, block) &&
      SilentForFiveMinutes(kRunAfterIschaemiaRule)) {
    const std::string forms = polymorphic ? "(полиморфная) " : "";
    FireEctopyRule(kIschaemicEctopyRule, per_minute, forms + "На фоне ишемического смещения ST.");
  } else if (grave_with_alternans && TWavesAlternate(beat_before_ectopy, HasOwnRepolarization) &&
             IsRuleDue(kEctopyAfterAlternansRule, block)) {
    FireEctopyRule(kEctopyAfterAlternansRule, per_minute, "На фоне макроальтернации з.Т");
  }
}

void TestPauseRules(const LongestInterval& pause) {
  constexpr int kLongPauseAsleep = 10;  // seconds
  const bool night = IsNightBlock(PassEndBlock);
  const auto reaches = [&pause](int seconds) { return pause.seconds >= static_cast<float>(seconds); };
  // The long-pause rule fires whenever its limit is reached, by night from 10 seconds. Only the
  // day rule behind it waits for five minutes of silence.
  if (reaches(night ? kLongPauseAsleep : int{RuleLimit[kLongPauseRule]})) {
    FirePauseRule(kLongPauseRule, pause);
  } else if (!night && reaches(RuleLimit[kDayPauseRule]) && SilentForFiveMinutes(kDayPauseRule)) {
    FirePauseRule(kDayPauseRule, pause);
  }
}

}  // namespace ecg
