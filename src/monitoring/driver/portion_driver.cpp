/*
 * Runs the analysis as a chain of stages. RRst repeats RunPass for as long as its final stage
 * allows, and RunPass hands each stage to RunStage, which does the work and names the next one.
 * Apart from the Pass object, the stages share their data through globals such as ComplexWindow
 * and the window flags. Before each stage the progress is brought up to date, so that after an
 * exception EndFailedPass knows which steps are still owed.
 */
#include "monitoring/driver/portion_driver.h"

#include <exception>

#include "monitoring/complex_window.h"
#include "monitoring/data_blocks.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/driver/acceptance/beat_counting.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/stages.h"
#include "monitoring/fibrillation/block_irregularity.h"
#include "monitoring/window/complex_assembly.h"
#include "monitoring/window/complex_history.h"
#include "monitoring/window/window_upkeep.h"
#include "recording/answer_state.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "recording/start_references.h"

namespace ecg::driver {
namespace {

/// Fibrillation is told once, and again only after two blocks in a row were free of it.
void TellFibrillation() {
  // PreviousBlockGrade still belongs to the block before, because FollowWindowMove overwrites it
  // only after this call. One block below kIrregularBlock is therefore not enough to clear the
  // flag.
  const bool has_ended = PreviousBlockGrade < kIrregularBlock && BlockIrregularityGrade < kIrregularBlock;
  if (FibrillationPhraseFlag == 1 && has_ended) {
    FibrillationPhraseFlag = 0;
  } else if (FibrillationPhraseFlag == 0 && BlockIrregularityGrade == kFibrillationBlock) {
    // The flag is set only if the call returns true; otherwise the next block graded
    // kFibrillationBlock tries again.
    if (AddConclusionPhrase(" - исключить фибрилляцию предсердий")) FibrillationPhraseFlag = 1;
  }
}

void FollowWindowMove() {
  RebaseWindowPositions();
  // Cleared before the block is graded: if the grading throws, the next call doesn't rebase the
  // same positions a second time.
  WindowMovedFlag = 0;
  // WindowNumber already counts the new block, so the completed one is one lower: at 5, block 4 is
  // graded. Beyond kMaxDataBlocks nothing is graded or told.
  if (const int completed_block = WindowNumber - 1; completed_block <= kMaxDataBlocks) {
    AnalyzeBlockIrregularity(completed_block);
    TellFibrillation();
  }
  PreviousBlockGrade = BlockIrregularityGrade;
}

Stage StartPass() {
  // Whoever processes a whole recording also moves the window.
  if (!IsMonitoring()) return LatestComplex().Onset > PortionLength ? Stage::kEndOfCall : Stage::kDetectCandidate;

  if (WindowMovedFlag != 0) {
    FollowWindowMove();
    return Stage::kEndOfCall;
  }
  // A complex is looked for only where its T wave has already been recorded.
  PortionSearchLimit = WindowWriteIndex - TrackedQt;
  // This only asks for the move. The pass goes on in the present window, and a later call finds
  // WindowMovedFlag set.
  if (PortionSearchLimit > PortionLength + Dur2000) WindowShiftFlag = 1;
  return Stage::kDetectCandidate;
}

Stage RunStage(Stage stage, Pass& pass) {
  switch (stage) {
    // clang-format off
    case Stage::kStartPass:                return StartPass();
    case Stage::kDetectCandidate:          return DetectCandidate();
    case Stage::kAssembleCandidate:        return AssembleCandidate();
    case Stage::kSettleCandidate:          return SettleCandidate();
    case Stage::kCheckLeadRelations:       return CheckLeadRelations();
    case Stage::kRematchCandidate:         return RematchCandidate();
    case Stage::kScreenPrematureCandidate: return ScreenPrematureCandidate(pass);
    case Stage::kReviewLatestComplex:      return ReviewLatestComplex(pass);
    case Stage::kChooseBetweenComplexes:   return ChooseBetweenComplexes();

    case Stage::kTrimSingleLeadOnset:      return TrimSingleLeadOnset();
    case Stage::kCountLatestComplex:       return CountLatestComplex(pass);
    case Stage::kScreenSignal:             return ScreenSignal();
    case Stage::kCheckForStimulus:         return CheckForStimulus();
    case Stage::kJudgePacedTiming:         return JudgePacedTiming();
    case Stage::kReviseLeadsByBaseline:    return ReviseLeadsByBaseline(pass);
    case Stage::kVoteOnCurrentBeat:        return VoteOnCurrentBeat(pass);

    case Stage::kMeasureCurrentBeat:       return MeasureCurrentBeat();
    case Stage::kAnalyzePWavesAndPacing:   return AnalyzePWavesAndPacing();
    case Stage::kClassifyCurrentBeat:      return ClassifyCurrentBeat();
    case Stage::kRetestArtefact:           return RetestArtefact();
    case Stage::kRefineClass:              return RefineClass();
    case Stage::kLearnFromBeat:            return LearnFromBeat();
    case Stage::kStoreLeadActivity:        return StoreLeadActivity();
    case Stage::kCorrectByPWaves:          return CorrectByPWaves();
    case Stage::kJudgeNoiseAndPause:       return JudgeNoiseAndPause();
    case Stage::kRestoreHiddenComplex:     return RestoreHiddenComplex();

    case Stage::kCorrectRecentClasses:     return CorrectRecentClasses();
    case Stage::kCountEvents:              return CountEvents();
    case Stage::kUpdateReferences:         return UpdateReferences();
    case Stage::kStoreBeatRecords:         return StoreBeatRecords();
    case Stage::kWriteWorkingRecords:      return WriteWorkingRecords();
    case Stage::kUpdateAnswerValues:       return UpdateAnswerValues();

    case Stage::kAdvanceWindow:            return AdvanceWindow();
    case Stage::kWithdrawCurrentBeat:      return WithdrawCurrentBeat();
    case Stage::kPromoteCandidate:         return PromoteCandidate();
    case Stage::kClearCandidate:           return ClearCandidate();
      // clang-format on

    case Stage::kDropCandidate:
      // Complex 1 stays where it is and meets the next candidate.
      RegisterComplex(kNewComplex);
      return Stage::kClearCandidate;
    case Stage::kDropLatest:
      // Registering and merging have to come before the promotion, which puts the candidate in the
      // place of complex 1.
      RegisterComplex(kLatestComplex);
      MergeOverlappingComplexes();
      return Stage::kPromoteCandidate;
    case Stage::kDropLatestUnmerged:
      RegisterComplex(kLatestComplex);
      return Stage::kPromoteCandidate;

    // RunPass stops before it would run one of these; they are listed so that the switch names
    // every stage without a default.
    case Stage::kEndOfPass:
    case Stage::kNoComplex:
    case Stage::kEndOfCall:
      break;
  }
  return Stage::kEndOfCall;
}

bool EndsPass(Stage stage) {
  return stage == Stage::kEndOfPass || stage == Stage::kNoComplex || stage == Stage::kEndOfCall;
}

// Called before the stage runs, so that an error inside it already counts. Promotion sets the
// progress back to kCandidateTaken, since only the candidate is then left to clear.
// kTrimSingleLeadOnset is first entered with kCandidateTaken, which stays; entered again after a
// restoration it finds kLatestCounted and turns it into kLatestDisplaced.
Progress ProgressOnEntering(Stage stage, Progress progress) {
  if (stage == Stage::kAssembleCandidate || stage == Stage::kPromoteCandidate) return Progress::kCandidateTaken;
  if (stage == Stage::kTrimSingleLeadOnset && progress == Progress::kLatestCounted) return Progress::kLatestDisplaced;
  return progress;
}

/// The error that is reported is the first one.
void Attempt(const auto& step) {
  // Each step has its own try block, so one that fails doesn't keep the next ones from running.
  try {
    step();
  } catch (const std::exception&) {
  }
}

}  // namespace

void EndFailedPass(Progress progress) {
  if (progress == Progress::kNothingTaken) return;

  if (progress != Progress::kCandidateTaken) {
    // ComplexInserted covers an error between the restoration and the return to
    // kTrimSingleLeadOnset, when the progress is still kLatestCounted.
    if (progress == Progress::kLatestDisplaced || ComplexInserted != 0) Attempt(RegisterLatestBeat);
    // Left at 1, it would make AdvanceWindow ask for another round instead of moving the
    // complexes. The stage it returns is ignored here.
    ComplexInserted = 0;
    Attempt(AdvanceWindow);
    Attempt(PromoteCandidate);
  }
  Attempt(ClearCandidate);
}

Stage RunPass(Stage first) {
  Pass pass;
  Stage stage = first;
  try {
    while (!EndsPass(stage)) {
      pass.progress = ProgressOnEntering(stage, pass.progress);
      stage = RunStage(stage, pass);
    }
  } catch (const std::exception&) {
    EndFailedPass(pass.progress);
    // Passes on the original exception with its own type.
    throw;
  }
  return stage;
}

}  // namespace ecg::driver

namespace ecg {

void RRst() {
  // A pass that finds no complex has used up at least one wave slot. This many empty all that were waiting; in noise
  // the leads could refill them for longer than the host can wait.
  constexpr int kMaxRestarts = kMaxLeads * kMaxWaveSlots;

  int restarts = 0;
  while (true) {
    const driver::Stage end = driver::RunPass();
    // Restarts are counted over the whole call and not reset by a pass that ends otherwise. If
    // kMaxRestarts were 3, the fourth kNoComplex would end the call. kEndOfCall ends it in both
    // modes.
    const bool goes_on = end == driver::Stage::kNoComplex ? ++restarts <= kMaxRestarts
                                                          : end == driver::Stage::kEndOfPass && !IsMonitoring();
    if (!goes_on) return;
  }
}

}  // namespace ecg
