#include "record_passes/record_passes.h"

#include <tuple>

#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "monitoring/current_beat.h"
#include "monitoring/data_blocks.h"
#include "monitoring/pacing/paced_beats.h"
#include "record_passes/beats/beat_passes.h"
#include "record_passes/durations/rhythm_durations.h"
#include "record_passes/episodes/fibrillation_episodes.h"
#include "record_passes/episodes/mark_compression.h"
#include "record_passes/episodes/rhythm_episodes.h"
#include "record_passes/episodes/svt_episodes.h"
#include "record_passes/param_file.h"
#include "record_passes/reports/rhythm_conclusion.h"
#include "record_passes/stored_marks.h"
#include "record_passes/trends/heart_rate_variability.h"
#include "recording/beat_tables.h"
#include "recording/processing_options.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

/// The passes borrow some variables of the monitoring. It gets them back at the end of this scope, after an error too.
class BorrowedState {
 public:
  BorrowedState() = default;
  BorrowedState(const BorrowedState&) = delete;
  BorrowedState& operator=(const BorrowedState&) = delete;

  ~BorrowedState() {
    ParamRecord = param_record_;
    if (!PassesTakeParts()) return;
    CurrentForm = form_;
    RenewAlternateForm();
    ReferenceRR = reference_rr_;  // marking an old bigeminy anew sets it to the rate of that time
    AtrialState = pacing_state_;
    PassStartPacedState = pacing_state_;
  }

 private:
  const ComplexRecord param_record_ = ParamRecord;
  const int form_ = CurrentForm;
  const int reference_rr_ = ReferenceRR;
  const int pacing_state_ = AtrialState;
};

void PreparePasses() {
  DataBlockTable[PassEndBlock].last = BeatCount;
  ContinuationAfEpisodes = 0;
  if (PassesTakeParts()) {
    StoredMarkChanged = 0;
  } else if (PacemakerFlag != 0 && BeatCount >= 1) {
    // The last beat was never analysed, and would count as one of the patient's own.
    BeatClasses[BeatCount] = kArtefactBeat;
  }
}

void ReviseBeats() {
  const bool has_complexes = ParamFile().IsOpen();
  ClassifyConductionForms();
  if (ConductionChangeEstablished > 0) {
    if (has_complexes) SumTransientBlocks();
    ClassifyConductionForms();
  }
  if (PacemakerFlag != 0) StoreRhythmAverages();
  MarkEctopyAllCycles();
  // Other rules hold for the beats in fibrillation, so its episodes are needed first.
  ScanDataBlocks();
  if (has_complexes) ReclassifyBeats();
  MergeSimilarForms();
  RelabelAberrantByForm();
  MarkEctopyAllCycles();
}

/// What the compression of the marks hands on: the rhythm that is still open, and the one before.
auto OpenRhythms() { return std::tie(OpenRhythmRun, PreviousRhythm, PreviousRhythmBeat, PreviousRhythmMeanRR); }

void SettleRhythms() {
  const std::tuple<RhythmRun, int, int, int> at_start = OpenRhythms();
  CompressRhythmMarks();
  RhythmDurationsSummary();
  AnalyzeSvtEpisodes();
  AnalyzeRhythmEpisodes();
  OpenRhythms() = at_start;  // the same beats once more
  CompressRhythmMarks();
  MarkPauses();
}

}  // namespace

void RunRecordPasses() {
  if (PassEndBlock < PassStartBlock) return;
  const BorrowedState borrowed;
  PreparePasses();
  ReviseBeats();
  SettleRhythms();
  BuildRhythmConclusion();
  // It needs the five-minute means, which only a pass over the whole recording leaves.
  if (PacemakerFlag == 0 && !PassesTakeParts()) ComputeHeartRateVariability();
  MarkEscapeBeats();
}

}  // namespace ecg
