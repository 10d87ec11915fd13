#pragma once

namespace ecg::driver {

// The stages of a pass, in their usual order. Each one is a function that does its work on ComplexWindow and the
// per-beat tables and names the stage that follows; RunPass runs them. What a stage leaves for a later pass is in
// pass_state.h.

enum class Stage {
  // ---- Is the candidate (complex 0) a beat, and is complex 1 one?
  kStartPass,
  kDetectCandidate,
  kAssembleCandidate,
  kSettleCandidate,
  kCheckLeadRelations,
  kRematchCandidate,
  kScreenPrematureCandidate,
  kReviewLatestComplex,
  kChooseBetweenComplexes,

  // ---- One of them is not. The pass ends without a new beat.
  kDropCandidate,
  kDropLatest,
  kDropLatestUnmerged,

  // ---- Both stand: complex 1 is counted. Is the beat before it (complex 2) fit to be analysed?
  kTrimSingleLeadOnset,
  kCountLatestComplex,
  kScreenSignal,
  kCheckForStimulus,
  kJudgePacedTiming,
  kReviseLeadsByBaseline,
  kVoteOnCurrentBeat,

  // ---- What kind of beat it is
  kMeasureCurrentBeat,
  kAnalyzePWavesAndPacing,
  kClassifyCurrentBeat,
  kRetestArtefact,
  kRefineClass,
  kLearnFromBeat,
  kStoreLeadActivity,
  kCorrectByPWaves,
  kJudgeNoiseAndPause,
  kRestoreHiddenComplex,

  // ---- What follows from it
  kCorrectRecentClasses,
  kCountEvents,
  kUpdateReferences,
  kStoreBeatRecords,
  kWriteWorkingRecords,
  kUpdateAnswerValues,

  // ---- The window moves on
  kAdvanceWindow,
  kWithdrawCurrentBeat,
  kPromoteCandidate,
  kClearCandidate,

  // ---- What RRst does next
  kEndOfPass,  ///< the call ends in monitoring; a recording that is processed as a whole gets its next pass
  kNoComplex,  ///< the waiting wave slots made no complex: the next pass starts at once
  kEndOfCall,  ///< nothing more can be done before further signal comes
};

/// How far a pass has come: what is left to do when an error cuts it short.
enum class Progress {
  kNothingTaken,
  kCandidateTaken,  ///< complex 0 and its wave slots have to go
  kLatestCounted,   ///< before that, the window has to move on
  kLatestDisplaced  ///< before that, complex 1 needs a new number: a restored complex has taken its own
};

/// What the stages of one pass share. Every pass starts with a new one.
struct Pass {
  /// By how much the gentle T phases of a premature candidate exceed the steep ones, summed over the leads: a true
  /// beat has a T wave of its own. 0 for a candidate that wasn't screened.
  int t_wave_excess = 0;
  /// Number of leads that show the beat under analysis well, once their baseline has been looked at.
  int good_leads = 0;
  Progress progress = Progress::kNothingTaken;
};

/// Runs the stages of a pass from `first` on, up to one of the last three. An error ends the pass in good order
/// before it travels on.
Stage RunPass(Stage first = Stage::kStartPass);
/// That ending. Without it the next call would meet the same candidate and the same error, and count complex 1 once
/// more. A further error in here is ignored.
void EndFailedPass(Progress progress);

// ---- Is the candidate a beat, and is complex 1 one? (candidate/)

/// Lets the leads search, and chooses the wave slots of the next complex.
Stage DetectCandidate();
/// Builds complex 0 from these slots, measures and matches it, and drops one that no lead supports.
Stage AssembleCandidate();
/// Repairs the onsets of single leads, sets the reference point, and searches a long interval once more.
Stage SettleCandidate();
/// With 4 and 12 leads: drops a complex 1 that, by the relations between the leads, stems from one electrode.
Stage CheckLeadRelations();
/// Matches the candidate with its final leads, sets CurrentQt and ComplexScoreMargins, and drops pacing stimuli.
Stage RematchCandidate();
/// Drops an early candidate that is a T wave, a P wave or noise.
Stage ScreenPrematureCandidate(Pass& pass);
/// Drops a complex 1 that only splits an interval of the rhythm.
Stage ReviewLatestComplex(const Pass& pass);
/// Decides whether the two can both be beats, and otherwise which of them is none.
Stage ChooseBetweenComplexes();

// ---- Complex 1 is counted, and the beat before it screened (acceptance/)

/// With one lead: searches complex 1 again when its onset lies on a wave before the QRS.
Stage TrimSingleLeadOnset();
/// Gives complex 1 its beat number, and settles the first beats of the recording.
Stage CountLatestComplex(Pass& pass);
/// Makes the beat an artefact where the recorder has marked it, or its leads are flat or run wild.
Stage ScreenSignal();
/// Measures the noise around the beat, withdraws a mere pacing stimulus, and measures complex 1 again.
Stage CheckForStimulus();
/// Settles a beat that comes late for the pacemaker; grades the timing of every other one.
Stage JudgePacedTiming();
/// Measures the slopes of the baseline around the beat, and revises its lead codes by them.
Stage ReviseLeadsByBaseline(Pass& pass);
/// Lets the leads vote on the beat, and withdraws one that is too small for its place in the rhythm.
Stage VoteOnCurrentBeat(const Pass& pass);

// ---- What kind of beat it is (analysis/)

/// Measures the beat for the last time, stores its positions and fills ParamRecord.
Stage MeasureCurrentBeat();
/// Analyses its P wave, places the ST point, and settles paced beats.
Stage AnalyzePWavesAndPacing();
/// Runs the classifier, and looks for a change of the conduction before and after it.
Stage ClassifyCurrentBeat();
/// Relabels paced beats, and withdraws an artefact that is a false detection.
Stage RetestArtefact();
/// Corrects the class under a changed conduction, and supraventricular classes by the intervals.
Stage RefineClass();
/// Lets the pacing state, the P reference and the main form follow the beat, and measures its ST and QT.
Stage LearnFromBeat();
/// Stores the noise before the beat, lead by lead.
Stage StoreLeadActivity();
/// Corrects supraventricular classes by the P waves.
Stage CorrectByPWaves();
/// Makes a noisy beat an artefact, and examines a long interval for a pause.
Stage JudgeNoiseAndPause();
/// Restores a dropped complex in the middle of a long interval. The first stage that every screened beat reaches.
Stage RestoreHiddenComplex();

// ---- What follows from it (outcome/)

/// Corrects the classes of the latest three beats by their neighbours.
Stage CorrectRecentClasses();
/// Marks patterns of extrasystoles, counts the beat as an event and adds its phrase.
Stage CountEvents();
/// Lets the forms of paced and ventricular beats, and ReferenceRR, follow the beat.
Stage UpdateReferences();
/// Renews MeanRR and the trend, and stores the beat's matches. Beats that can't be analysed join the pass here.
Stage StoreBeatRecords();
/// Writes the beat to the working files of a recording that is processed as a whole.
Stage WriteWorkingRecords();
/// Renews heart rate, rhythm phrases and ST levels of the answers.
Stage UpdateAnswerValues();

// ---- The window moves on. EndFailedPass also calls the first and the last two.

/// Moves complexes 1..3 one place on; after a restoration (ComplexInserted) it goes back to kTrimSingleLeadOnset
/// instead.
Stage AdvanceWindow();
/// Complex 2 is no beat: complex 1 takes its place and its number.
Stage WithdrawCurrentBeat();
/// The candidate becomes complex 1.
Stage PromoteCandidate();
/// Removes the wave slots that the candidate has used, and empties complex 0. Names kEndOfPass.
Stage ClearCandidate();

}  // namespace ecg::driver
