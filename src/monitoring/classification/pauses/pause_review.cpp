#include "base/rounding.h"
#include "monitoring/classification/pauses/pause_stages.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg::pauses {
namespace {

/// A blocked extrasystole makes a pause of an interval that is all but one.
void CompleteLateBeat(const Interval& interval) {
  if (CurrentRR() > Dur2000) BeatSubtype[CurrentBeat] = kOverTwoSecondsSubtype;
  if (interval.HasWave()) PauseKind[CurrentBeat] = kPauseWithAtrialWave;
  if (ShowsBlockedExtrasystole(interval)) {
    BeatClasses[CurrentBeat] = kPauseBeat;
    PauseKind[CurrentBeat] = kPauseAfterBlockedBeat;
  }
}

/// The first minute, and the last five of a day's recording. While the monitoring runs, its end isn't known.
bool ElectrodesMayBeOff() {
  const bool near_end = HolHeader.BlockCount > 0 && WindowNumber > HolHeader.BlockCount - 10 && WindowNumber > 2000;
  return WindowNumber < 3 || near_end;
}

/// Tells whether the five beats before are no pauses, and most of them about as slow as this one.
bool IsAmongSlowBeats(int rr) {
  int as_slow = 0;
  for (int beat = CurrentBeat - 1; beat >= CurrentBeat - 5 && beat >= 2; --beat) {
    if (IsPauseLike(beat)) return false;
    const bool is_ordinary = HasClass(beat, {kNormalBeat, kLateBeat}) && !HasMark(beat, kPauseLikeMark);
    if (is_ordinary && rr < 1.2 * BeatRR[beat]) ++as_slow;
  }
  return as_slow > 2;
}

/// Tells whether the lead is so quiet that a P wave in the pause would have been seen.
bool WouldShowPWave(int lead, int kind) {
  const QrsComplex& complex = CurrentComplex();
  if (complex.LeadCodes[lead] < kGoodLead || PreviousComplex().LeadCodes[lead] < kGoodLead) return false;
  const int noise = complex.ComplexPrecedingNoise[lead];
  const int activity = BeatLeadAtrialWave[CurrentBeat][lead] +
                       (noise >= 0 ? int{complex.ComplexLargestDeflection[lead]} : RoundHalfEven(0.5 * noise));
  const int p_size = BeatLeadPPositive[CurrentBeat][lead] + BeatLeadPNegative[CurrentBeat][lead];
  const int allowance = kind == kVeryLongPause ? 20 : kind == kPauseWithoutAtrialWave ? 12 : 0;
  return activity < 25 && p_size + allowance > activity;
}

/// These kinds claim to know what the atria did: more than a third of the leads must be able to tell.
void ConfirmKind() {
  const int kind = PauseKind[CurrentBeat];
  if (!CodeSet{kPauseWithoutAtrialWave, kPauseAfterBlockedBeat, kVeryLongPause}.Has(kind)) return;
  int clear_leads = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (WouldShowPWave(lead, kind)) ++clear_leads;
  }
  if (3 * clear_leads <= LeadCount) PauseKind[CurrentBeat] = 0;
}

}  // namespace

void ReviewPause(const Interval& interval) {
  const int beat = CurrentBeat;
  if (HasClass(beat, kLateBeat) && HasMark(beat, kPauseLikeMark)) CompleteLateBeat(interval);
  if (HasClass(beat, kPauseBeat) && CurrentRR() > Dur5000 && ElectrodesMayBeOff()) MarkAsLate(beat, kPauseLikeMark);
  if (interval.paced) return;

  if (CurrentRR() < Dur1800) {
    if (!interval.HasWave()) {
      if (HasClass(beat, kPauseBeat) && interval.over_reference < 1.4) MarkAsLate(beat, kPauseLikeMark);
    } else if (IsPauseLike(beat) && interval.over_reference < 1.25 && IsAmongSlowBeats(CurrentRR())) {
      BeatClasses[beat] = kNormalBeat;
      EctopyMarks[beat] = kPauseLikeMark;
    }
  }
  if (HasClass(beat, kPauseBeat)) ConfirmKind();
}

}  // namespace ecg::pauses
