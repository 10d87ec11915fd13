/*
 * Runs the steps that lead from the stored beats of a pass to its conclusion. Rhythm and
 * conduction are taken over from the part before, the walk over the beats yields findings and
 * trends, and from these come event rules, ST episodes, figures and lines. The steps hand data on
 * through shared tables, so their order matters. AlarmMode decides whether events or findings are
 * put into words.
 */
#include "record_passes/reports/rhythm_conclusion.h"

#include "monitoring/beat_pass.h"
#include "monitoring/data_blocks.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_passes/alarms/ectopy_alarms.h"
#include "record_passes/alarms/rate_alarms.h"
#include "record_passes/alarms/recent_rates.h"
#include "record_passes/alarms/ventricular_alarms.h"
#include "record_passes/pass_position.h"
#include "record_passes/reports/alarm_lines.h"
#include "record_passes/reports/block_summary.h"
#include "record_passes/reports/conclusion_record.h"
#include "record_passes/reports/record_lines.h"
#include "record_passes/st_episodes/st_alarms.h"
#include "record_passes/st_episodes/st_episodes.h"
#include "record_passes/trends/beat_walk.h"
#include "record_passes/trends/ectopy_counters.h"
#include "record_passes/trends/rhythm_events.h"
#include "record_passes/trends/st_trend.h"
#include "record_passes/trends/trend_files.h"
#include "recording/monitoring_events.h"
#include "recording/monitoring_result.h"
#include "recording/processing_options.h"

namespace ecg {
namespace {

void ForgetPreviousPass() {
  if (AlarmMode != 0) ClearRuleEvents();
  // Lines are also cleared for a whole recording when one of these modes is on, whereas the ectopy
  // counters below start anew just for parts.
  if (PassesTakeParts() || AlarmMode != 0 || ConclusionFileFlag != 0) ClearConclusionRecord();
  if (PassesTakeParts()) {
    EctopyCounters.Fill(0);
    UncertainVCount = 0;
  }
  VentricularEpisodeRate = 0;
}

// The ST episodes derive their margin during fibrillation from these swings, so they have to be
// stored before CollectStEpisodes.
void StoreTypicalPWaves() {
  for (const int type : {kSinusP, kLowAtrialP}) {
    for (int lead = 1; lead <= LeadCount; ++lead) {
      MonitoringResult.TypicalPSwing[type][lead] = PReferenceTable[type].RefSwing[lead];
    }
  }
}

void StartRecording() {
  StartWalkOfRecording();
  ClearRecentRates();
  CancelStEpisodes();
  SetStAlarmThresholds();
  LastStAlarmBlock = kNoStAlarmBlock;
  LastStAlarmRule = kNoStAlarmRule;
}

void TakeOverState() {
  CurrentRhythm = PassStartRhythm;
  ConductionState = PassStartConduction;
  // State from an earlier recording must not reach this one, so limits, rates and open ST episodes
  // start afresh at its first block or beat.
  if (PassStartBlock == 1 || PassStartBeat <= 1) StartRecording();
  PassStep = FirstStepOfBlock(PassStartBlock);
  if (PassesTakeParts()) FollowStoredRhythmMark();
}

void HandOnState() {
  PassStartRhythm = CurrentRhythm;
  StoredMarkBeat = CurrentRhythmBeat;
  PassStartConduction = ConductionState;
}

void TestEventRules(const PassFindings& findings) {
  // The rates are measured from the last beat of the pass, so the cursor has to be set before
  // them.
  BeatCursor = DataBlockTable[PassEndBlock].last;
  MeasureRecentRates();
  if (BeatCursor > 1) AddMeanHrToAlarmLines(PassEndBlock);
  TestEctopyRules();
  TestPauseRules(findings.longest[kPauseFinding]);
}

}  // namespace

void BuildRhythmConclusion() {
  // Left before anything is cleared: an empty pass keeps the previous lines and state.
  if (PassEndBlock < PassStartBlock) return;
  ForgetPreviousPass();
  StoreTypicalPWaves();
  TakeOverState();

  const PassFindings findings = WalkBeats();
  // Episodes find their base and their end in the minute means, so the averaging comes before
  // CollectStEpisodes.
  AverageStOverMinutes();
  WriteTrendFiles();
  if (PassesTakeParts()) TestEventRules(findings);
  CollectStEpisodes();
  HandOnState();

  // Follows the rule tests and the ST episodes, which test rules of their own; an event left later
  // would be missed.
  if (AlarmMode != 0) AddAlarmLines();
  if (!PassesTakeParts()) return;
  // Has to precede AddRecordLines, which adds a share of the uncertain beats to the ventricular
  // counter.
  FillBlockSummary(findings);
  if (AlarmMode == 0) AddRecordLines(findings);
  // Importance is still 0 when no line was added, and then no record is written.
  if (ConclusionFileFlag != 0 && ConclusionRecord.Importance > 0) AppendConclusionRecord();
}

}  // namespace ecg
