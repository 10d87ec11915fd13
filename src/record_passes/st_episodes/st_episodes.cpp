/*
 * Walks the beats of the pass again and boils the ST levels of each block's steps down to extremes
 * per lead, conduction and slope class, which DescribeStEpisodes turns into episodes. The rhythm
 * has to be followed beat by beat, because steps in a fast atrial rhythm are counted instead of
 * collected. PassStep and CurrentRhythm run on from block to block, so the blocks must be taken in
 * ascending order.
 */
#include "record_passes/st_episodes/st_episodes.h"

#include "monitoring/beat_pass.h"
#include "monitoring/data_blocks.h"
#include "monitoring/step_trends.h"
#include "record_passes/pass_position.h"
#include "record_passes/st_episodes/lead_episode.h"

namespace ecg {
namespace {

struct BlockSteps {
  StBlockExtremes extremes;
  int fast_steps = 0;
};

/// A tachycardia from the atria shifts ST without any ischaemia.
bool IsFastStep(int step) {
  constexpr CodeSet kAtrialTachycardias{kFibrillationRhythm, kSupraventricularTachycardia};
  return kAtrialTachycardias.Has(CurrentRhythm) && TrendTable[step].HeartRate > 100;
}

// Both extremes start at level 0, so a level of 0 is never noted, and of equal levels the earliest
// step stays: 3, -2, 3 at steps 7, 8, 9 give {3, 7} and {-2, 8}.
void NoteExtremes(int step, StBlockExtremes& extremes) {
  const int conduction = ConductionTrend[step];
  if (VentricularRhythmFlag != 0 || conduction > kLastStConduction) return;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int level = TrendTable[step].StLevel[lead];
    if (level <= kNoTrend) continue;
    const int slope_class = StSlopeClassTrend[step][lead];
    StExtreme& highest = extremes[kElevation][lead][conduction][slope_class];
    StExtreme& lowest = extremes[kDepression][lead][conduction][slope_class];
    if (level > highest.level) highest = {level, step};
    if (level < lowest.level) lowest = {level, step};
  }
}

BlockSteps WalkBlock(int block) {
  BlockSteps steps;
  BeatCursor = FirstWalkedBeat(block);
  for (; BeatCursor >= 1 && BeatCursor <= DataBlockTable[block].last; ++BeatCursor) {
    if (RhythmMarks[BeatCursor] >= 0) CurrentRhythm = RhythmMarks[BeatCursor];
    FollowExcitation(BeatCursor);
    if (!BeatEndsStep(BeatCursor, PassStep, block)) continue;
    if (IsFastStep(PassStep)) {
      ++steps.fast_steps;
    } else {
      NoteExtremes(PassStep, steps.extremes);
    }
    PassStep = StepAfter(PassStep, BeatCursor);
  }
  return steps;
}

}  // namespace

void CollectStEpisodes() {
  constexpr int kHalfOfBlock = kStepsPerBlock / 2;

  PassStep = FirstStepOfBlock(PassStartBlock);
  CurrentRhythm = PassStartRhythm;
  for (int block = PassStartBlock; block <= PassEndBlock; ++block) {
    // Cleared even for a block that is then skipped, or the rise of an earlier block would linger.
    StEpisodeRise.Fill(0);
    const BlockSteps steps = WalkBlock(block);
    // A block that is fast by half decides nothing.
    if (steps.fast_steps < kHalfOfBlock) DescribeStEpisodes(block, steps.extremes);
    // At exactly half neither branch runs and the episodes wait unchanged. With 6 steps a block, 2
    // fast ones still let it decide, 3 hold it, 4 cancel.
    if (steps.fast_steps > kHalfOfBlock) CancelStEpisodes();
  }
}

void CancelStEpisodes() {
  StEpisodeStart.Fill(0);
  StEpisodeSuspect.Fill(0);
}

}  // namespace ecg
