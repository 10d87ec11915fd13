#include "monitoring/beat_numbers.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/analysis/beat_analysis.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/stages.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

// A long interval is a pause only when the signal in it can be trusted: noise or a dead lead may hide beats.

namespace ecg::driver {
namespace {

bool IsArtefact(int beat) { return HasClass(beat, kArtefactBeat); }

/// The longer the interval, the more noise it has gathered, and the less it may be overlooked.
bool IsLongQuietInterval(int rr) {
  return (rr > Dur3000 && ActivityTotal < ScaledLimit800 + ActivityLimit) ||
         (rr > Dur5000 && ActivityTotal < ScaledLimit3200) ||
         (rr > 1.6 * Dur5000 && ActivityTotal < 3 * ScaledLimit3200 && CurrentComplex().DroppedLeadCount == 0);
}

bool IsNoisyInterval() {
  const bool noisy_complex =
      CurrentComplex().ComplexNoiseTotalWide > NoiseLimit || PreviousComplex().ComplexNoiseTotalWide > NoiseLimit;
  return (ActivityTotal > ScaledLimit400 && noisy_complex) || ActivityTotal > ActivityLimit ||
         (IsArtefact(CurrentBeat) && IsArtefact(PreviousBeat));
}

/// Near artefacts a missed beat is likelier than a pause, and a short ReferenceRR may stem from false ones.
bool MayBePause(int rr) {
  if (rr >= Dur2000) return true;

  const bool artefact_nearby = IsArtefact(CurrentBeat) || IsArtefact(PreviousBeat) ||
                               (IsArtefact(SecondPreviousBeat) && IsArtefact(SecondPreviousBeat - 1));
  if (artefact_nearby) {
    return rr > 1.7 * ReferenceRR ||
           (rr > 1.4 * ReferenceRR && (rr >= Dur1500 || HiddenAtrialWaveCode[CurrentBeat] > 0));
  }
  if (ReferenceRR >= Dur500 || BeatCount <= 5) return true;
  int artefacts = 0;
  for (int beat = SecondPreviousBeat - 2; beat <= SecondPreviousBeat; ++beat) {
    if (IsArtefact(beat)) ++artefacts;
  }
  return artefacts <= 1;
}

/// An extrasystole explains a long interval behind it, unless it wasn't early at all.
void WeighPauseAfterExtrasystole() {
  if (!HasClass(PreviousBeat, kEctopicClasses) || !HasClass(CurrentBeat, {kLateBeat, kPauseBeat})) return;

  const bool previous_on_time = PreviousRR() > 0.88 * SecondPreviousRR() && PreviousRR() > 0.88 * ReferenceRR;
  const bool harmless = CurrentRR() < Dur2000 && HiddenAtrialWaveCode[CurrentBeat] == 0;
  const bool compensates = CurrentRR() < 1.75F * ReferenceRR || PreviousRR() + CurrentRR() < 2.3 * ReferenceRR;
  const bool merely_late = HasClass(CurrentBeat, kLateBeat) && HasMark(CurrentBeat, kNoMark);

  if (HasClass(PreviousBeat, kSupraventricularGroup) && previous_on_time) {
    BeatClasses[PreviousBeat] = kNormalBeat;
  } else if ((harmless && compensates) || merely_late) {
    BeatClasses[CurrentBeat] = kNormalBeat;
  } else if (harmless && HasClass(CurrentBeat, kPauseBeat)) {
    BeatClasses[CurrentBeat] = kLateBeat;
    EctopyMarks[CurrentBeat] = kPauseLikeMark;
  } else if (HasClass(PreviousBeat, kSupraventricularBeat)) {
    BeatClasses[PreviousBeat] = kSupraventricularVariantBeat;
  }
}

void ExamineForPause() {
  if (BeatCount > 3) ClassifyPause();
  PauseExamined = 1;
  WeighPauseAfterExtrasystole();
}

void JudgeMissedStimulus(int rr) {
  if (rr <= Dur2000) return;
  BeatClasses[CurrentBeat] = kPauseBeat;
  PauseKind[CurrentBeat] = kMissedStimulusPause;
  BeatSubtype[CurrentBeat] = rr > Dur3000 ? kOverThreeSecondsSubtype : kOverTwoSecondsSubtype;
}

void JudgeInterval() {
  const int rr = CurrentRR();
  const int dead_leads = CurrentComplex().DroppedLeadCount;
  if (dead_leads >= LeadCount) {
    if (rr > 1.1 * ReferenceRR) BeatClasses[CurrentBeat] = kArtefactBeat;
    return;
  }
  if (dead_leads >= LeadQuorumMajor && IsArtefact(CurrentBeat)) return;

  if (IsLongQuietInterval(rr)) {
    ExamineForPause();
  } else if (IsNoisyInterval()) {
    if (HasClass(CurrentBeat, kNormalBeat) || rr > 1.4 * ReferenceRR) BeatClasses[CurrentBeat] = kArtefactBeat;
  } else if (HasClass(CurrentBeat, kMissedStimulusBeat)) {
    JudgeMissedStimulus(rr);
  } else if (MayBePause(rr)) {
    ExamineForPause();
  }
}

}  // namespace

void SumActivityBeforeBeat() {
  ActivityTotal = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) ActivityTotal += CurrentComplex().ComplexPrecedingNoise[lead];
}

Stage JudgeNoiseAndPause() {
  SumActivityBeforeBeat();
  PauseExamined = 0;
  JudgeInterval();
  return Stage::kRestoreHiddenComplex;
}

}  // namespace ecg::driver
