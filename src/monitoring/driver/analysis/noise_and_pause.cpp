#include <algorithm>
#include <array>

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

/// ActivityTotal as if every lead were as quiet as the best ones that show the beat: an electrode that hums or moves
/// says nothing about the interval. One lead is enough for a beat on time. In an interval that exceeds the others it
/// takes half of the leads (of two, one), for a single one of many easily misses a beat.
int ActivityInQuietLeads() {
  std::array<int, kMaxLeads> noise;
  noise.fill(ActivityTotal);  // stays where the beat doesn't show well
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (CurrentComplex().LeadCodes[lead] >= kGoodLead) noise[lead - 1] = CurrentComplex().ComplexPrecedingNoise[lead];
  }
  std::ranges::sort(noise);
  // The interval before says what is usual, unless it was so long that beats may be missing in both.
  const int usual = PreviousRR() < Dur2000 ? std::max<int>(ReferenceRR, PreviousRR()) : int{ReferenceRR};
  const bool beat_may_be_missed = CurrentRR() > 1.4 * usual;
  const int needed_leads = beat_may_be_missed ? (LeadCount + 1) / 2 : 1;
  return std::min<int>(ActivityTotal, LeadCount * noise[needed_leads - 1]);
}

/// The longer the interval, the more noise it has gathered, and the less it may be overlooked.
bool IsLongQuietInterval(int rr, int activity) {
  return (rr > Dur3000 && activity < ScaledLimit800 + ActivityLimit) || (rr > Dur5000 && activity < ScaledLimit3200) ||
         (rr > 1.6 * Dur5000 && activity < 3 * ScaledLimit3200 && CurrentComplex().DroppedLeadCount == 0);
}

bool IsNoisyInterval(int activity) {
  const bool noisy_complex =
      CurrentComplex().ComplexNoiseTotalWide > NoiseLimit || PreviousComplex().ComplexNoiseTotalWide > NoiseLimit;
  return (activity > ScaledLimit400 && noisy_complex) || activity > ActivityLimit ||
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

  const int activity = ActivityInQuietLeads();
  if (IsLongQuietInterval(rr, activity)) {
    ExamineForPause();
  } else if (IsNoisyInterval(activity)) {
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
