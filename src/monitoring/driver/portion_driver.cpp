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
  const bool has_ended = PreviousBlockGrade < kIrregularBlock && BlockIrregularityGrade < kIrregularBlock;
  if (FibrillationPhraseFlag == 1 && has_ended) {
    FibrillationPhraseFlag = 0;
  } else if (FibrillationPhraseFlag == 0 && BlockIrregularityGrade == kFibrillationBlock) {
    if (AddConclusionPhrase(" - исключить фибрилляцию предсердий")) FibrillationPhraseFlag = 1;
  }
}

void FollowWindowMove() {
  RebaseWindowPositions();
  WindowMovedFlag = 0;
  if (const int completed_block = WindowNumber - 1; completed_block <= kMaxDataBlocks) {
    AnalyzeBlockIrregularity(completed_block);
    TellFibrillation();
  }
  PreviousBlockGrade = BlockIrregularityGrade;
}

Stage StartPass() {
  // Whoever processes a whole recording also moves the window.
  if (OnlineMode == 0) return LatestComplex().Onset > PortionLength ? Stage::kEndOfCall : Stage::kDetection;

  if (WindowMovedFlag != 0) {
    FollowWindowMove();
    return Stage::kEndOfCall;
  }
  // A complex is looked for only where its T wave has already been recorded.
  PortionSearchLimit = WindowWriteIndex - TrackedQt;
  if (PortionSearchLimit > PortionLength + Dur2000) WindowShiftFlag = 1;
  return Stage::kDetection;
}

Stage RunStage(Stage stage, Pass& pass) {
  switch (stage) {
    // clang-format off
    case Stage::kStartOfPass:         return StartPass();
    case Stage::kDetection:           return DetectCandidate();
    case Stage::kAssembly:            return AssembleCandidate();
    case Stage::kOnsetsAndRescan:     return SettleCandidate();
    case Stage::kLeadRelations:       return CheckLeadRelations();
    case Stage::kRematching:          return RematchCandidate();
    case Stage::kPrematureCandidate:  return ScreenPrematureCandidate(pass);
    case Stage::kLatestComplexReview: return ReviewLatestComplex(pass);
    case Stage::kChoiceOfTwo:         return ChooseBetweenComplexes();

    case Stage::kAcceptance:          return TrimSingleLeadOnset();
    case Stage::kCounting:            return CountLatestComplex(pass);
    case Stage::kSignalScreen:        return ScreenSignal();
    case Stage::kStimulusCheck:       return CheckForStimulus();
    case Stage::kPacedTiming:         return JudgePacedTiming();
    case Stage::kBaseline:            return ReviseLeadsByBaseline(pass);
    case Stage::kLeadVote:            return VoteOnCurrentBeat(pass);

    case Stage::kFinalMeasurement:    return MeasureCurrentBeat();
    case Stage::kPWavesAndPacing:     return AnalyzePWavesAndPacing();
    case Stage::kClassification:      return ClassifyCurrentBeat();
    case Stage::kArtefactRetest:      return RetestArtefact();
    case Stage::kRefinement:          return RefineClass();
    case Stage::kLearning:            return LearnFromBeat();
    case Stage::kLeadActivity:        return StoreLeadActivity();
    case Stage::kPWaveCorrections:    return CorrectByPWaves();
    case Stage::kNoiseAndPause:       return JudgeNoiseAndPause();
    case Stage::kRestoration:         return RestoreHiddenComplex();

    case Stage::kLateCorrections:     return CorrectRecentClasses();
    case Stage::kEvents:              return CountEvents();
    case Stage::kReferenceUpkeep:     return UpdateReferences();
    case Stage::kBeatRecords:         return StoreBeatRecords();
    case Stage::kWorkingRecords:      return WriteWorkingRecords();
    case Stage::kAnswerValues:        return UpdateAnswerValues();

    case Stage::kWindowAdvance:       return AdvanceWindow();
    case Stage::kWithdrawal:          return WithdrawCurrentBeat();
    case Stage::kPromotion:           return PromoteCandidate();
    case Stage::kCandidateClearing:   return ClearCandidate();
      // clang-format on

    case Stage::kDropCandidate:
      RegisterComplex(kNewComplex);
      return Stage::kCandidateClearing;
    case Stage::kDropLatest:
      RegisterComplex(kLatestComplex);
      MergeOverlappingComplexes();
      return Stage::kPromotion;
    case Stage::kDropLatestUnmerged:
      RegisterComplex(kLatestComplex);
      return Stage::kPromotion;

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

Progress ProgressOnEntering(Stage stage, Progress progress) {
  if (stage == Stage::kAssembly || stage == Stage::kPromotion) return Progress::kCandidateTaken;
  if (stage == Stage::kAcceptance && progress == Progress::kLatestCounted) return Progress::kLatestDisplaced;
  return progress;
}

/// The error that is reported is the first one.
void Attempt(const auto& step) {
  try {
    step();
  } catch (const std::exception&) {
  }
}

}  // namespace

void EndFailedPass(Progress progress) {
  if (progress == Progress::kNothingTaken) return;

  if (progress != Progress::kCandidateTaken) {
    if (progress == Progress::kLatestDisplaced || ComplexInserted != 0) Attempt(RegisterLatestBeat);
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
    const bool goes_on = end == driver::Stage::kNoComplex ? ++restarts <= kMaxRestarts
                                                          : end == driver::Stage::kEndOfPass && OnlineMode == 0;
    if (!goes_on) return;
  }
}

}  // namespace ecg
