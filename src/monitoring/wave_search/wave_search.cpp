#include "monitoring/wave_search/wave_search.h"

#include "monitoring/wave_search/search_phases.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace wave_search {
namespace {

/// A complex that needs more has more waves than a QRS.
constexpr int kMaxRestarts = 4;
/// The checks of a walked complex begin again after each correction, and nothing keeps two corrections from undoing
/// each other for ever. The worst noise takes about 30 rounds.
constexpr int kMaxCheckRounds = 200;

}  // namespace

void WaveSearch::Run() {
  int rounds = 0;
  for (Phase phase = Phase::kFindMainDownstroke; phase != Phase::kDone;) {
    if (phase == Phase::kCompleteWalk) ++rounds;
    phase = rounds > kMaxCheckRounds ? RejectArtefact() : RunPhase(phase);
  }
}

Phase WaveSearch::RunPhase(Phase phase) {
  switch (phase) {
    case Phase::kFindMainDownstroke:
      return FindMainDownstroke();
    case Phase::kWalkToOnset:
      return WalkToOnset();
    case Phase::kJudgeOnsetRise:
      return JudgeOnsetRise();
    case Phase::kWalkUpPrecedingLimb:
      return WalkUpPrecedingLimb();
    case Phase::kJudgePrecedingLimb:
      return JudgePrecedingLimb();
    case Phase::kCompleteLeftSide:
      return CompleteLeftSide();
    case Phase::kFollowUpstroke:
      return FollowUpstroke();
    case Phase::kJudgeUpstroke:
      return JudgeUpstroke();
    case Phase::kFollowDescent:
      return FollowDescent();
    case Phase::kJudgeDownstroke:
      return JudgeDownstroke();
    case Phase::kInsertWavePair:
      return InsertWavePair();
    case Phase::kCompleteWalk:
      return CompleteWalk();
    case Phase::kSplitOffSlowFirstWave:
      return SplitOffSlowFirstWave();
    case Phase::kCheckFirstWave:
      return CheckFirstWave();
    case Phase::kCorrectSlowDescents:
      return CorrectSlowDescents();
    case Phase::kDropPrecedingWave:
      return DropPrecedingWave();
    case Phase::kRebuildSmallComplex:
      return RebuildSmallComplex();
    case Phase::kCheckLevelStep:
      return CheckLevelStep();
    case Phase::kCutOffLateWave:
      return CutOffLateWave();
    case Phase::kFollowLateDescent:
      return FollowLateDescent();
    case Phase::kGradeEndLevel:
      return GradeEndLevel();
    case Phase::kExtendSides:
      return ExtendSides();
    case Phase::kAcceptComplex:
      return AcceptComplex();
    case Phase::kConclude:
      return Conclude();
    case Phase::kAssembleResult:
      return AssembleResult();
    case Phase::kDone:
      break;
  }
  return Phase::kDone;
}

Phase WaveSearch::Reject() {
  WaveSearchResult.Grade = kMissingLead;
  return Phase::kDone;
}

/// The scan of the lead goes on when the disturbance has died down.
Phase WaveSearch::RejectArtefact() {
  SearchBegin = SearchEnd + Dur200;
  return Reject();
}

/// Returns whether the pass may still have this restart.
bool WaveSearch::CountRestart() { return ++RestartCount <= kMaxRestarts; }

Phase WaveSearch::GiveUpWalking() {
  WaveSearchResult.Grade = kNoisyLead;
  if (!IsPosition(QrsEnd)) MeasureQrsAmplitudes();
  return Phase::kAcceptComplex;
}

}  // namespace wave_search

void FindWaveComponents(int lead, int left_limit, int base_level, WaveSearchMode mode) {
  if (!IsPosition(SearchEnd) || SearchEnd >= PortionLength2) {
    WaveSearchResult.Grade = kMissingLead;
    return;
  }
  wave_search::WaveSearch(lead, left_limit, base_level, mode).Run();
}

}  // namespace ecg
