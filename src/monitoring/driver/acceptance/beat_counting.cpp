#include "monitoring/driver/acceptance/beat_counting.h"

#include "monitoring/beat_numbers.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/data_blocks.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/beat_tables.h"
#include "recording/processing_options.h"
#include "recording/signal_window.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg::driver {
namespace {

/// The window moves before the analysis has reached the end of a block: its last beats are counted afterwards.
bool LiesBeforeBlock() { return LatestComplex().Onset < 1; }

void EnterIntoBlockWhileMonitoring() {
  if (LiesBeforeBlock() && WindowNumber > 1) {
    DataBlockTable[WindowNumber - 1].last = BeatCount;
    return;
  }
  DataBlock& block = DataBlockTable[WindowNumber];
  if (block.first == 0) block.first = BeatCount;
  block.last = BeatCount;
}

/// Tells whether there is a block for the beat.
bool EnterIntoBlockOfWholeRecording() {
  DataBlock& block = DataBlockTable[WindowNumber];
  if (block.first == 0 && LiesBeforeBlock()) {
    if (WindowNumber <= 1) return false;
    DataBlockTable[WindowNumber - 1].last = BeatCount;
  } else if (block.first == 0) {
    block.first = BeatCount;
    if (WindowNumber > 1 && DataBlockTable[WindowNumber - 1].last >= BeatCount) {
      DataBlockTable[WindowNumber - 1].last = BeatCount - 1;
    }
  }
  block.last = BeatCount;
  return true;
}

/// A beat within the first interval of the recording has no whole cycle of signal before it.
bool LacksSignalBefore(int beat) { return BeatOnset[beat] < ReferenceRR; }

/// The first beat is never analysed: it carries the state in which the ECG at rest has ended.
void SettleFirstBeat() {
  if (PacemakerFlag > 0 && StartPacedState > 0) {
    RhythmMarks[1] = kPacedRhythm;
    PacingStateMarks[1] = StartPacedState;
  } else if (StartConductionCode > 0) {
    BeatConductionCodes[1] = ConductionCode;
  } else if (LacksSignalBefore(1)) {
    BeatClasses[1] = kArtefactBeat;
  }
}

}  // namespace

bool RegisterLatestBeat() {
  QrsComplex& latest = LatestComplex();
  SetBeatCount(BeatCount + 1);
  ++FragmentBeatCount;
  // The interval before the first beat of a later piece spans the gap in the recording.
  if (FragmentCount > 0 && FragmentIndex > 1 && FragmentBeatCount == 1) latest.DroppedLeadCount = LeadCount;

  if (IsMonitoring()) {
    EnterIntoBlockWhileMonitoring();
  } else if (!EnterIntoBlockOfWholeRecording()) {
    return false;
  }
  BeatOnset[BeatCount] = latest.Onset + WindowOffset;
  BeatQrsEnd[BeatCount] = latest.QrsEnd + WindowOffset;
  BeatRR[BeatCount] = latest.RR;
  BeatClasses[BeatCount] = kNormalBeat;
  return true;
}

Stage CountLatestComplex(Pass& pass) {
  ComplexInserted = 0;
  PauseExamined = 0;
  AtrialChangeFlag = 0;
  RateComplexMeasures(kNewComplex);
  // The tables are full: the answers keep their last values.
  if (BeatCount >= MaxBeats - 1 || WindowNumber > kMaxDataBlocks) return Stage::kEndOfCall;

  pass.progress = Progress::kLatestCounted;
  if (!RegisterLatestBeat()) return Stage::kStoreBeatRecords;
  UpdateRecentMeanRR();

  if (CurrentBeat == 1) SettleFirstBeat();
  if (CurrentBeat <= 1) return Stage::kStoreBeatRecords;
  if (CurrentBeat == 2 && LacksSignalBefore(CurrentBeat)) {
    BeatClasses[CurrentBeat] = kArtefactBeat;
    return Stage::kStoreBeatRecords;
  }
  return Stage::kScreenSignal;
}

}  // namespace ecg::driver
