/*
 * Settles the class of a beat that the judgement of its complex has left open. Four steps run in
 * turn and share BeatClasses and BeatSubtype, so the early-beat and template steps act on the
 * class that the steps before them left. Stimulus distances count back from the QRS onset, with 0
 * for no stimulus. PTemplates and PacingStatistics carry what is learned over to later beats, and
 * the last step can also reclassify the previous beat.
 */
#include "monitoring/pacing/beat_review.h"

#include <cstdlib>

#include "monitoring/beat_classes.h"
#include "monitoring/pacing/pacing_terms.h"
#include "monitoring/pacing/template_upkeep.h"
#include "recording/lead_limits.h"
#include "recording/pacing_windows.h"
#include "recording/recorder_constants.h"

namespace ecg::pacing {
namespace {

bool CountsAsPaced() { return HasClass(CurrentBeat, {kPacedBeat, kUnconfirmedPacedBeat}); }

// ---- Beats that an atrial stimulus leads

/// The QRS isn't the patient's usual one, or the stimulus lies nearer to the previous beat than to this one.
bool AtrialCaptureIsInDoubt(const PacedBeatEvidence& evidence) {
  const QrsComplex& beat = CurrentComplex();
  const int distance = beat.PCandidateDistance[kAtrialSpike];
  const int after_previous = beat.RR - distance;
  // A negative margin counts only once the main form has been seen at least three times.
  const bool unlike_own_form = FormTable[kMainForm].ComplexCount > 2 && evidence.own_margin < 0;
  const bool like_extrasystole = beat.MatchStatus == kFurtherFormMatch && beat.PTemplateChoice[kAtrialSpike] == 0;
  // If the stimulus comes less than Dur150 after the previous beat, a distance above Dur200 is
  // enough; from there up to Dur250 the distance must exceed Dur250.
  const bool nearer_to_previous_beat =
      (distance > Dur250 && after_previous < Dur250) || (distance > Dur200 && after_previous < Dur150);
  return unlike_own_form || like_extrasystole || nearer_to_previous_beat;
}

void ClassifyByAtrialStimulus(const PacedBeatEvidence& evidence) {
  const bool has_stimulus = PCandidateLeadCount > LeadQuorumMin && PacingChamber != kVentricularPacing;
  if (!has_stimulus || !HasClass(CurrentBeat, kNormalBeat)) return;

  if (AtrialCaptureIsInDoubt(evidence)) {
    // The beat still counts as paced, but without a chamber, and StimulusBeatCount stays as it is.
    BeatClasses[CurrentBeat] = kPacedBeat;
    BeatSubtype[CurrentBeat] = kNoPacing;
    return;
  }
  // A stimulus closer to the QRS than PacingIntervalMin leaves the beat unconfirmed and out of the
  // statistics.
  const bool had_time_to_conduct = CurrentComplex().PCandidateDistance[kAtrialSpike] >= PacingIntervalMin;
  BeatClasses[CurrentBeat] = had_time_to_conduct ? kPacedBeat : kUnconfirmedPacedBeat;
  BeatSubtype[CurrentBeat] = kAtrialPacing;
  if (had_time_to_conduct) ++PacingStatistics.StimulusBeatCount[kAtrialPacing];
}

// ---- Early beats

/// It has no known form, and the rhythm goes on around it as if it weren't there.
bool IsSqueezedIntoRhythm() {
  const QrsComplex& beat = CurrentComplex();
  // With a ReferenceRR of 800 the two intervals must sum to less than 880: 350 + 500 passes, 350 +
  // 600 doesn't.
  return beat.SameAsPrevious == 0 && beat.MatchStatus == kNoFormMatch && beat.RR < Dur500 &&
         beat.RR + NextRR() < 1.1 * ReferenceRR;
}

bool ComesBeforePacemakerIsDue() {
  const int rr = CurrentRR();
  const bool interval_is_reliable =
      HasOtherClass(PreviousBeat, {kArtefactBeat, kUncertainVentricularBeat, kEarlyPacedBeat});
  // All three limits must hold. The first two meet at a PacedRR of five times Dur200; below that
  // the fixed margin is the stricter one, above it the factor 0.8.
  return interval_is_reliable && rr < 0.8 * PacedRR && rr < PacedRR - Dur200 && rr < 0.8 * PreviousRR();
}

/// The stimulus repeats that of the previous beat, or form and distance are those of an established kind of pacing.
/// For both kinds the distance is held against the atrial template.
bool IsSurelyPaced(const PacedBeatEvidence& evidence) {
  const QrsComplex& beat = CurrentComplex();
  const int distance = beat.PCandidateDistance[kVentricularSpike];
  const int usual_distance = PTemplates.PTemplatePosition[kAtrialSpike];
  const bool atrial = HasSubtype(CurrentBeat, kAtrialPacing) && PacingStatistics.StateConfirmBeats[kAtrialPacing] > 5 &&
                      evidence.relation == FormRelation::kNarrow && std::abs(distance - usual_distance) < Dur50;
  const bool ventricular = HasSubtype(CurrentBeat, {kVentricularPacing, kDualPacing}) && VentricularPacedBeats() > 5 &&
                           evidence.MatchesPacedForm() && distance > -Dur15 && distance < usual_distance + Dur50;
  // A match with the same kind of stimulus in the previous complex is enough, whatever the subtype
  // or the number of beats known.
  return atrial || ventricular || beat.PPreviousMatch[kAtrialSpike] == kAtrialSpike ||
         beat.PPreviousMatch[kVentricularSpike] == kVentricularSpike;
}

void JudgeEarlyBeat(const PacedBeatEvidence& evidence) {
  if (CountsAsPaced() && IsSqueezedIntoRhythm()) MarkStimulusArtefact();
  // The class is read afresh, since the line above may have changed it. Unconfirmed paced beats go
  // no further.
  if (!HasClass(CurrentBeat, kPacedBeat) || !ComesBeforePacemakerIsDue()) return;

  // Without the first condition, a LeadQuorum of 0 would turn every early paced beat into an
  // artefact.
  if (evidence.unusable_leads > 0 && evidence.unusable_leads >= LeadQuorum) {
    BeatClasses[CurrentBeat] = kArtefactBeat;
  } else if (IsSurelyPaced(evidence)) {
    BeatClasses[CurrentBeat] = kEarlyPacedBeat;
  }
}

// ---- Templates

void LearnStimulusIfRepeated(int stimulus) {
  if (CurrentComplex().PPreviousMatch[stimulus] != stimulus) return;
  // Position 0 means that there is no template for this stimulus yet.
  if (PTemplates.PTemplatePosition[stimulus] == 0) {
    CreatePTemplate(stimulus);
  } else {
    UpdatePTemplate(stimulus);
  }
}

void LearnStimuli() {
  if (!CountsAsPaced() || CurrentComplex().SameAsPrevious != 1) return;
  const int distance = CurrentComplex().PCandidateDistance[kVentricularSpike];
  if (PCandidateLeadCount > 0) LearnStimulusIfRepeated(kAtrialSpike);
  // A stimulus that lies Dur25 or deeper within the QRS doesn't shape the template.
  if (distance != 0 && distance > -Dur25) LearnStimulusIfRepeated(kVentricularSpike);

  auto& positions = PTemplates.PTemplatePosition;
  // Both positions count back from the onset, so 160 and 10 give a delay of 150, and 160 and -5
  // give 165.
  positions[kDelayBetweenStimuli] = positions[kAtrialSpike] - positions[kVentricularSpike];
}

// ---- Stimuli without a complex

int ChamberOfLoneStimulus() {
  // A known pacing state decides before the counts do, and dual pacing yields the ventricle. In
  // the counts, a tie goes to the atrium.
  if (AtrialState > kNoPacing) return AtrialState == kAtrialPacing ? kAtrialPacing : kVentricularPacing;
  const bool mostly_ventricle = VentricularPacedBeats() > PacingStatistics.StateConfirmBeats[kAtrialPacing];
  return mostly_ventricle ? kVentricularPacing : kAtrialPacing;
}

/// Shortly after a beat the heart can't answer a stimulus; later it should have.
void JudgeFarStimulus() {
  const int distance = CurrentComplex().PCandidateDistance[kFarSpike];
  // This also ends the step when there is no far stimulus, as its distance is then 0.
  if (distance <= PacingIntervalMax || BeatCount <= 2) return;

  // The difference is the time from the previous onset to the stimulus: an RR of 1000 and a
  // distance of 900 leave 100.
  if (CurrentRR() - distance >= PacingLimit4) {
    BeatClasses[CurrentBeat] = kMissedStimulusBeat;
  } else if (HasClass(PreviousBeat, kNormalBeat)) {
    BeatClasses[PreviousBeat] = kPseudofusionBeat;
    BeatSubtype[PreviousBeat] = ChamberOfLoneStimulus();
  }
}

}  // namespace

void ReviewStimulatedBeat(const PacedBeatEvidence& evidence) {
  ClassifyByAtrialStimulus(evidence);
  // Must come before LearnStimuli: a beat reclassified here as early or as an artefact no longer
  // counts as paced, and so can't alter the templates.
  JudgeEarlyBeat(evidence);
  LearnStimuli();
  JudgeFarStimulus();
}

}  // namespace ecg::pacing
