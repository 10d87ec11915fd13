#pragma once

#include "monitoring/wave_search/search_state.h"

namespace ecg::wave_search {

/// The phases of a search in their usual order. Each is the method of WaveSearch with the same name.
enum class Phase {
  // main_downstroke.cpp: the fall that the complex is built around. Every restart begins here, with new bounds.
  kFindMainDownstroke,
  // onset_walk.cpp, preceding_limb.cpp: leftwards, down the rise of R and up the limb of a Q, wave after wave.
  kWalkToOnset,
  kJudgeOnsetRise,
  kWalkUpPrecedingLimb,
  kJudgePrecedingLimb,
  // upstroke.cpp, further_waves.cpp: rightwards, up from S and down from a second R, wave after wave.
  kCompleteLeftSide,
  kFollowUpstroke,
  kJudgeUpstroke,
  kFollowDescent,
  kJudgeDownstroke,
  kInsertWavePair,
  // first_wave.cpp, onset_corrections.cpp, level_step.cpp, side_extensions.cpp: have the walks taken in a piece of P or
  // T, or missed a piece of the QRS? After a larger change these checks begin again with the first.
  kCompleteWalk,
  kSplitOffSlowFirstWave,
  kCheckFirstWave,
  kCorrectSlowDescents,
  kDropPrecedingWave,
  kRebuildSmallComplex,
  kCheckLevelStep,
  kCutOffLateWave,
  kFollowLateDescent,
  kGradeEndLevel,
  kExtendSides,
  // final_tests.cpp, result_assembly.cpp: the verdict.
  kAcceptComplex,
  kConclude,
  kAssembleResult,
  kDone,
};

/// What a walk does next: it goes on by so many samples, or ends.
inline constexpr int kStop = 0;

/// One call of FindWaveComponents.
class WaveSearch : public WaveSearchState {
 public:
  using WaveSearchState::WaveSearchState;

  void Run();
  /// Runs one phase and names the next.
  Phase RunPhase(Phase phase);

 private:
  // wave_search.cpp
  Phase Reject();
  Phase RejectArtefact();
  bool CountRestart();
  Phase GiveUpWalking();

  // main_downstroke.cpp
  Phase FindMainDownstroke();
  void ForgetComplex();
  int StepToTop(int top);
  int StepToBottom(int bottom);
  int SlowStepToBottom(int bottom);
  int StrideOverHump(int bottom, int length, int step);
  Phase AcceptMainDownstroke();

  // onset_walk.cpp
  Phase WalkToOnset();
  int StepBeyondLeftLimit() const;
  int StepToOnset();
  int StrideToOnset();
  int StrideOverEarlierPeak(int length, int step);
  void StepOverFoot();
  Phase JudgeOnsetRise();
  bool IsSmallWaveBeforeQ(int rise) const;
  void InsertPrecedingPair();

  // preceding_limb.cpp
  Phase WalkUpPrecedingLimb();
  int StepUpLimb(int position);
  int StrideUpLimb(int position) const;
  Phase JudgePrecedingLimb();

  // upstroke.cpp
  Phase CompleteLeftSide();
  void TrimMainTrough();
  Phase FollowUpstroke();
  struct Stride;
  Stride NextUpstrokeStride(int below_onset);
  Stride NextKneeStride(int below_onset, int knee);
  void StepOverPlateau();
  Phase JudgeUpstroke();
  bool EndsPacedComplex() const;

  // further_waves.cpp
  Phase FollowDescent();
  int StepDownDescent(int position);
  int StrideOverRePeak(int position, int length, int step);
  static int StepDownGentleFall(SignalAround at);
  Phase JudgeDownstroke();
  bool IsBetterMainWave(int fall, float slope) const;
  Phase ReplaceMainWave();
  void EndAtBendOfRecovery();
  Phase InsertWavePair();
  bool MergeThirdPair();

  // first_wave.cpp
  Phase CompleteWalk();
  void DropSmallPair();
  Phase SplitOffSlowFirstWave();
  Phase CheckFirstWave();
  Phase RestartAtNotchOfDownstroke();
  Phase RestartBehindNotch(int limit, int top);
  Phase BeginWithSecondPair();

  // onset_corrections.cpp
  Phase CorrectSlowDescents();
  bool EndAtKneeOfLastDescent();
  void ShortenGentleQ();
  Phase DropPrecedingWave();
  bool IsFirstPairSeparate() const;
  Phase RebuildSmallComplex();
  void BeginAtEarlierRise(int rise_end);
  Phase StretchToFormWidth();

  // level_step.cpp
  Phase CheckLevelStep();
  bool MoveOnsetUpToEndLevel();
  Phase CutOffLateWave();
  Phase SearchEndAround(int late_trough);
  int FindKneeBeforeTrough(int trough) const;
  Phase MoveEndTo(int end);
  Phase FollowLateDescent();

  // side_extensions.cpp
  Phase GradeEndLevel();
  Phase ExtendSides();
  bool ExtendLeftSide();
  enum class RightSide { kNothing, kRise, kGivenUp };
  RightSide ExtendRightSide();

  // final_tests.cpp
  Phase AcceptComplex();
  bool IsTooSmall() const;
  int FindKneeBehindSlowR() const;
  int FindKneeOfSlowDescent() const;
  Phase Conclude();

  // result_assembly.cpp
  Phase AssembleResult();
  void MergeNotchedWaves();
};

}  // namespace ecg::wave_search
