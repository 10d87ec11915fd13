/*
 * Answers where a walk over the beats stands in the grid of blocks and steps, and whether the
 * ventricles are excited from within at a beat.
 */
#include "record_passes/pass_position.h"

#include <algorithm>

#include "monitoring/beat_pass.h"
#include "monitoring/data_blocks.h"
#include "recording/answer_state.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {

bool IsExcitedFromWithin(int rhythm, int pacing_state) {
  const bool paced_ventricles = PacemakerFlag != 0 && rhythm == kPacedRhythm && pacing_state > kAtrialPacing;
  return paced_ventricles || kWideRhythms.Has(rhythm);
}

void FollowExcitation(int beat) {
  const int mark = RhythmMarks[beat];
  // Such marks leave the flag as the last telling mark has set it.
  const bool tells_nothing = mark < 0 || mark == kSinusArrhythmia || (mark == kPacedRhythm && PacemakerFlag == 0);
  if (!tells_nothing) VentricularRhythmFlag = IsExcitedFromWithin(mark, PacingStateMarks[beat]);
}

int FirstWalkedBeat(int block) {
  const int first = DataBlockTable[block].first;
  return first >= 1 && block == PassStartBlock ? std::max<int>(PassStartBeat, 1) : first;
}

bool BeatEndsStep(int beat, int step, int block) {
  return step * StepLength() < OnsetOfBeat(beat + 1) || beat == DataBlockTable[block].last;
}

int StepAfter(int step, int beat) {
  // With a step length of 1000 and the next onset at 3500, step 2 is followed by step 4. The
  // result is at least one step on, up to the limit.
  const int step_of_next_beat = OnsetOfBeat(beat + 1) / StepLength() + 1;
  return std::min(std::max(step + 1, step_of_next_beat), kMaxTrendSteps);
}

std::string HoursMinutesSeconds(int seconds) {
  return std::to_string(seconds / 3600) + ":" + std::to_string(seconds / 60 % 60) + ":" + std::to_string(seconds % 60);
}

int HourOfBlock(int block) {
  const int hour = HolHeader.StartHour + block / kBlocksPerHour;
  // From a start at 23, block 120 gives 24 and block 240 gives 1.
  return hour > 24 ? hour - 24 : hour;
}

bool IsNightBlock(int block) {
  const int hour = HourOfBlock(block);
  return hour <= 6 || hour >= 23;
}

}  // namespace ecg
