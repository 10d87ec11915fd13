#include "monitoring/pacing/paced_beats.h"

#include <cstdlib>

#include "monitoring/pacing/beat_evidence.h"
#include "monitoring/pacing/beat_review.h"
#include "monitoring/pacing/paced_complex.h"
#include "monitoring/pacing/pacing_terms.h"
#include "recording/lead_limits.h"
#include "recording/pacing_windows.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg::pacing {
namespace {

int Distance(int stimulus) { return CurrentComplex().PCandidateDistance[stimulus]; }
bool HasAnyStimulus() { return Distance(kVentricularSpike) != 0 || PCandidateLeadCount > 0; }

// ---- Which chamber a lone stimulus was meant for

void ReassignStimulus(int from, int to) {
  MoveStimulus(CurrentComplex(), from, to);
  PCandidateLeadCount = to == kAtrialSpike ? 1 : 0;
  if (PacingFileOpen != 0) MatchPWaveTemplate(kCurrentComplex, to);
}

/// One shortly before a paced QRS is ventricular; one that a narrow QRS follows after a PQ interval is atrial.
void SortLoneStimulus(FormRelation relation) {
  const int atrial = Distance(kAtrialSpike);
  const int ventricular = Distance(kVentricularSpike);
  const bool looks_ventricular =
      relation == FormRelation::kPacedForm || CurrentComplex().PTemplateChoice[kAtrialSpike] == kVentricularSpike;
  if (ventricular == 0 && atrial > 0 && atrial < PacingIntervalMin && looks_ventricular) {
    ReassignStimulus(kAtrialSpike, kVentricularSpike);
  } else if (atrial == 0 && ventricular > PacingIntervalMin && relation == FormRelation::kNarrow) {
    ReassignStimulus(kVentricularSpike, kAtrialSpike);
  }
}

// ---- With the recorder's list: an early complex whose stimulus has the atrial shape

/// The ventricular stimulus has followed at the usual delay, and was taken for a far one of the next complex.
bool IsOwnBeatBetweenStimuli(const PacedBeatEvidence& evidence) {
  const QrsComplex& beat = CurrentComplex();
  const QrsComplex& next = LatestComplex();
  const bool dual_pacing = CurrentForm == kChangedForm && AtrialState == kDualPacing;
  const bool narrow = !evidence.MatchesPacedForm() && beat.Measures[kQrsMeasure] < PacedQrsWidth() - Dur30;
  const int delay = (next.Onset - next.PCandidateDistance[kFarSpike]) - (beat.Onset - Distance(kVentricularSpike));
  return dual_pacing && narrow && Distance(kAtrialSpike) == 0 && next.PCandidateDistance[kFarSpike] > 0 &&
         std::abs(delay - PTemplates.PTemplatePosition[kDelayBetweenStimuli]) < Dur50;
}

Verdict JudgeComplexAtAtrialStimulus(const PacedBeatEvidence& evidence) {
  const QrsComplex& beat = CurrentComplex();
  const bool at_atrial_stimulus =
      Distance(kVentricularSpike) != 0 && beat.PTemplateChoice[kVentricularSpike] == kAtrialSpike;
  if (!at_atrial_stimulus || beat.RR >= PacedRR - Dur100) return Verdict::kOpen;

  if (beat.MatchStatus == kNoFormMatch && PCandidateLeadCount == 0 && evidence.best_wave_amplitude < 50) {
    MarkStimulusArtefact();
    return Verdict::kFinal;
  }
  if (!IsOwnBeatBetweenStimuli(evidence)) return Verdict::kOpen;
  BeatClasses[CurrentBeat] = kPseudofusionBeat;
  BeatSubtype[CurrentBeat] = kDualPacing;
  LatestComplex().PCandidateDistance[kFarSpike] = 0;
  return Verdict::kFinal;
}

// ---- Artefacts

/// Neither the form nor enough leads can tell whether its spikes are stimuli.
bool IsLostInNoise(const PacedBeatEvidence& evidence) {
  return evidence.unusable_leads > LeadQuorum && evidence.relation == FormRelation::kUndecided &&
         (HasAnyStimulus() || CurrentComplex().ComplexNoiseTotalNear > ScaledLimit320);
}

/// A complex that isn't taken as paced can't pass for the patient's own either: it shows spikes, or too few leads
/// could have shown them.
bool MayBePacedAfterAll(const PacedBeatEvidence& evidence) {
  return evidence.stimulus_leads > LeadQuorumMin || evidence.strong_stimulus_leads > LeadQuorumMin ||
         evidence.unusable_leads > LeadQuorumMajor ||
         (evidence.unusable_leads > LeadQuorum && evidence.MatchesPacedForm());
}

Verdict RejectAsArtefact(const PacedBeatEvidence& evidence) {
  BeatClasses[CurrentBeat] = kArtefactBeat;
  const bool stimulus_is_expected = evidence.MatchesPacedForm() && PTemplates.PTemplate2PeakSum > 0;
  if (HasAnyStimulus() || stimulus_is_expected) BeatSubtype[CurrentBeat] = kStimulusArtefactSubtype;
  return Verdict::kFinal;
}

Verdict JudgeComplex(const PacedBeatEvidence& evidence) {
  if (IsLostInNoise(evidence)) return RejectAsArtefact(evidence);
  if (!IsPacedComplex(evidence)) return MayBePacedAfterAll(evidence) ? RejectAsArtefact(evidence) : Verdict::kOpen;
  CorrectPacedOnset();
  return ClassifyPacedComplex(evidence);
}

}  // namespace
}  // namespace ecg::pacing

namespace ecg {

void ClassifyPacedBeat() {
  using namespace pacing;
  PacedBeatEvidence evidence = JudgeForm();
  SortLoneStimulus(evidence.relation);
  if (PacingFileOpen != 0 && JudgeComplexAtAtrialStimulus(evidence) == Verdict::kFinal) return;
  JudgeLeads(evidence);
  if (JudgeComplex(evidence) == Verdict::kOpen) ReviewStimulatedBeat(evidence);
}

void MarkAsPaced(int beat_class) {
  BeatClasses[CurrentBeat] = beat_class;
  BeatSubtype[CurrentBeat] = PCandidateLeadCount > 0 ? kDualPacing : kVentricularPacing;
}

}  // namespace ecg
