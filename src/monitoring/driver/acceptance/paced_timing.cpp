// A pacemaker lets no interval grow longer than its own. A beat that comes later follows a stimulus that didn't
// capture, or a stretch in which the pacemaker failed.

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/pacing/pacing_state.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/record_setup.h"
#include "recording/pacing_windows.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"

namespace ecg::driver {
namespace {

bool IsLateForPacemaker() {
  const int interval = CurrentRR();
  return PacemakerFlag > 0 && PacedRR > 0 && HasOtherClass(PreviousBeat, kArtefactBeat) && interval > 1.1 * PacedRR &&
         interval > PacedRR + Dur100;
}

/// Tells whether the interval holds a stimulus that lies too far before the beat to have caused it.
bool FollowsLoneStimulus() {
  const QrsComplex& beat = CurrentComplex();
  const int delay = beat.AbsoluteOnset - LastStimulusPosition;
  const int atrial_delay = PTemplates.PTemplatePosition[kAtrialSpike];
  const bool too_long = (atrial_delay > 0 && delay > atrial_delay + Dur150) || (atrial_delay == 0 && delay > Dur200);
  const bool withdrawn_in_interval = LastStimulusPosition > PreviousComplex().AbsoluteOnset;
  return (withdrawn_in_interval && too_long) || beat.PCandidateDistance[kFarSpike] > PacingIntervalMax;
}

/// In the first and last five minutes the electrodes are put on and taken off. The end isn't known while monitoring.
bool IsNearEndOfRecording() {
  constexpr int kBlocks = 10;
  return WindowNumber < kBlocks || (HolHeader.BlockCount > 0 && WindowNumber > HolHeader.BlockCount - kBlocks);
}

void MarkPacedPause(int missing_leads) {
  const int interval = CurrentRR();
  PauseKind[CurrentBeat] = HasClass(CurrentBeat, kMissedStimulusBeat) ? kMissedStimulusPause : kPacedPause;
  EctopyMarks[CurrentBeat] = kPauseLikeMark;
  BeatSubtype[CurrentBeat] = interval > Dur3000   ? kOverThreeSecondsSubtype
                             : interval > Dur2000 ? kOverTwoSecondsSubtype
                                                  : kNoSubtype;
  // Some leads may show no paced complex at all: it takes most of them to speak for lost signal.
  const bool signal_may_be_lost = (interval > Dur5000 && IsNearEndOfRecording()) || 3 * missing_leads >= 2 * LeadCount;
  BeatClasses[CurrentBeat] = signal_may_be_lost ? kLateBeat : kPauseBeat;
  LastEctopicOnset = CurrentComplex().AbsoluteOnset;
}

}  // namespace

Stage JudgePacedTiming() {
  if (IsLateForPacemaker()) {
    const QrsComplex& beat = CurrentComplex();
    if (beat.DroppedLeadCount >= LeadCount) {  // the electrodes were off: nothing tells what the heart did
      BeatClasses[CurrentBeat] = kArtefactBeat;
      return Stage::kRestoreHiddenComplex;
    }
    const int missing_leads = CountLeadsWhere([&](int lead) { return beat.LeadCodes[lead] <= kMissingLead; });
    if (FollowsLoneStimulus() && missing_leads < LeadLimit4) BeatClasses[CurrentBeat] = kMissedStimulusBeat;
    if (beat.RR > 1.9 * PacedRR && beat.RR > Dur1500) MarkPacedPause(missing_leads);
    if (HasOtherClass(CurrentBeat, kNormalBeat)) return Stage::kRestoreHiddenComplex;
  }

  UpdateReferenceRR();
  if (ReferenceRR > 0) RecordHeartRate = RoundHalfEven(static_cast<double>(PortionLength2) / ReferenceRR);
  return Stage::kReviseLeadsByBaseline;
}

}  // namespace ecg::driver
