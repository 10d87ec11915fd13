#include "monitoring/pacing/beat_evidence.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "monitoring/current_beat.h"
#include "monitoring/p_waves/p_wave_analysis.h"
#include "monitoring/pacing/pacing_terms.h"
#include "monitoring/pacing/stimulus_phases.h"
#include "recording/lead_limits.h"
#include "recording/pacing_windows.h"
#include "recording/recorder_constants.h"
#include "recording/working_files.h"

namespace ecg::pacing {
namespace {

int QrsWidth() { return CurrentComplex().Measures[kQrsMeasure]; }

// ---- The form

void FindBestWave(PacedBeatEvidence& evidence) {
  const QrsComplex& beat = CurrentComplex();
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (beat.LeadCodes[lead] < kGoodLead) continue;
    for (const int element : {kTopElement, kBottomElement}) {
      if (beat.SetA[lead][element] <= evidence.best_wave_amplitude) continue;
      evidence.best_wave_lead = lead;
      evidence.best_wave_element = element;
      evidence.best_wave_amplitude = beat.SetA[lead][element];
    }
  }
}

/// A stimulus at the onset widens the QRS, but not its largest wave.
bool BestWaveHasOwnWidth(const PacedBeatEvidence& evidence) {
  const int lead = evidence.best_wave_lead;
  const int element = evidence.best_wave_element;
  return lead > 0 && CurrentComplex().SetC[lead][element] <= FormTable[kMainForm].SetC[lead][element] + Dur15;
}

/// Where the two forms are about as wide as each other, the scores have to tell them apart.
bool IsNarrowAmongOwnBeats(const PacedBeatEvidence& evidence) {
  const bool has_own_width = QrsWidth() < OwnQrsWidth() + Dur30 || BestWaveHasOwnWidth(evidence);
  const bool scores_as_own =
      PacedQrsWidth() < OwnQrsWidth() + Dur50 && evidence.own_margin > evidence.paced_margin + MatchLimit290;
  return has_own_width && (PacedQrsWidth() == 0 || QrsWidth() < PacedQrsWidth() - Dur25 || scores_as_own);
}

bool IsNarrowAmongPacedBeats() {
  const bool own_form_unknown = OwnQrsWidth() < Dur50;
  return QrsWidth() < PacedQrsWidth() - Dur30 && (own_form_unknown || QrsWidth() < OwnQrsWidth() + Dur30);
}

FormRelation RelationToForms(const PacedBeatEvidence& evidence) {
  const int status = CurrentComplex().MatchStatus;
  if (status == kEitherMainFormMatch) return FormRelation::kEitherForm;
  if (CurrentForm == kMainForm) {
    if (status == kOtherMainFormMatch) return FormRelation::kPacedForm;
    if (status == kCurrentFormMatch && IsNarrowAmongOwnBeats(evidence)) return FormRelation::kNarrow;
  } else {
    if (status == kCurrentFormMatch || status == kFurtherOverMainMatch) return FormRelation::kPacedForm;
    if (status < kNoFormMatch && IsNarrowAmongPacedBeats()) return FormRelation::kNarrow;
  }
  return FormRelation::kUndecided;
}

// ---- The leads

bool IsTooNoisy(int lead, FormRelation relation) {
  const int code = CurrentComplex().LeadCodes[lead];
  if (code < kUnsteadyLead || (code == kUnsteadyLead && relation == FormRelation::kUndecided)) return true;

  const int noise = LeadNoiseLevel(lead);
  const int peak = PCandidate2Peak[lead];
  const bool drowns_stimulus = peak < noise && (PacingFileOpen == 0 || peak < 10);
  return noise > 80 || (noise > 40 && drowns_stimulus);
}

/// The baseline runs away, the QRS is cut short, and the next one doesn't show at all.
bool IsComingOff(int lead) {
  return std::abs(CommonOnsetSlope[lead][kFromPreviousBeat]) > 0.4 &&
         CurrentComplex().SetB[lead][kQrsEndElement] < 0.8 * FormTable[CurrentForm].SetB[lead][kQrsEndElement] &&
         LatestComplex().LeadCodes[lead] <= kMissingLead;
}

/// A small spike will do before the paced form, or when the recorder vouches for it. A large one before a wide QRS of
/// that form, at the pacemaker's interval, counts twice.
int StimulusVotes(int lead, const PacedBeatEvidence& evidence) {
  const QrsComplex& beat = CurrentComplex();
  const int peak = PCandidate2Peak[lead];
  const bool shows_stimulus =
      peak > 25 || (peak > 10 && evidence.MatchesPacedForm()) || (peak > 6 && PacingFileOpen != 0);
  const bool convincing = peak > 40 && beat.SetB[lead][kQrsEndElement] > 30 && evidence.MatchesPacedForm() &&
                          std::abs(beat.RR - PacedRR) < Dur75;
  return convincing ? 2 : shows_stimulus ? 1 : 0;
}

// ---- Paced complexes whose ventricular stimulus doesn't show

bool IsWideForItsForm(FormRelation relation) {
  return (relation == FormRelation::kPacedForm && QrsWidth() > Dur125) ||
         (relation == FormRelation::kEitherForm && QrsWidth() > Dur150);
}

/// Both chambers are being paced, and what follows the atrial stimulus is clearly not the patient's own QRS.
bool FollowsAtrialStimulus(const PacedBeatEvidence& evidence) {
  const QrsComplex& beat = CurrentComplex();
  const bool has_atrial_stimulus =
      PCandidateLeadCount > LeadQuorumMin && beat.PCandidateDistance[kAtrialSpike] > PacingIntervalMin;
  const bool unlike_own_form =
      OwnQrsWidth() > 0 && QrsWidth() > OwnQrsWidth() + Dur25 && evidence.own_margin < -ScaledLimit800;
  return AtrialState == kDualPacing && beat.MatchStatus == kCurrentFormMatch && has_atrial_stimulus && unlike_own_form;
}

bool IsTooFastForPacemaker() { return CurrentRR() < Dur400; }

/// It comes when the pacemaker was due, also if that has missed the beat before; or within a very regular rhythm.
bool HasPacedTiming() {
  const int rr = CurrentRR();
  const int two_intervals = rr + PreviousRR();
  const auto alike = [rr](const QrsComplex& other) { return other.RR > 0.9 * rr && other.RR < 1.1 * rr; };
  return rr > PacedRR - Dur75 || (two_intervals > PacedRR - Dur50 && two_intervals < PacedRR + Dur100) ||
         (!IsTooFastForPacemaker() && alike(PreviousComplex()) && alike(LatestComplex()) && alike(NewComplex()));
}

}  // namespace

PacedBeatEvidence JudgeForm() {
  PacedBeatEvidence evidence;
  evidence.own_margin = CurrentComplex().FormMatches[kMainForm].Margin();
  evidence.paced_margin = CurrentComplex().FormMatches[kChangedForm].Margin();
  FindBestWave(evidence);
  evidence.relation = RelationToForms(evidence);
  return evidence;
}

int LeadNoiseLevel(int lead) {
  const int noise = CurrentComplex().ComplexNoiseMaxMid[lead];
  // An atrial stimulus is the largest of these waves itself.
  const bool has_atrial_stimulus = PCandidateLeadCount > LeadQuorumMin;
  return has_atrial_stimulus ? noise : std::max<int>(noise, MaxWaveAmplitude[lead]);
}

void JudgeLeads(PacedBeatEvidence& evidence) {
  QrsComplex& beat = CurrentComplex();
  const bool has_stimulus = beat.PCandidateDistance[kVentricularSpike] != 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (beat.SlotSelectionFlags[lead] != 0) continue;
    const int peak = has_stimulus ? LargestPhaseSize(beat.PCandidateComponents[lead][kVentricularSpike]) : 0;
    PCandidate2Peak[lead] = peak;
    if (peak > 35) ++evidence.strong_stimulus_leads;

    if (IsTooNoisy(lead, evidence.relation)) {
      ++evidence.unusable_leads;
    } else if (IsComingOff(lead)) {
      beat.LeadCodes[lead] = kDroppedLead;
      ++evidence.unusable_leads;
    } else if (peak > 300 && PacingFileOpen == 0) {  // so large a spike distorts the QRS
      beat.LeadCodes[lead] = kUsableLead;
      ++evidence.unusable_leads;
    } else {
      evidence.stimulus_leads += StimulusVotes(lead, evidence);
    }
  }
}

bool IsPacedComplex(const PacedBeatEvidence& evidence) {
  // The recorder's list is trusted both ways: few leads will do, and timing doesn't make up for a missing stimulus.
  const bool has_list = PacingFileOpen != 0;
  const QrsComplex& beat = CurrentComplex();
  // When pacing sets in, its form is new, but comes again with each beat.
  const bool has_known_form =
      beat.MatchStatus != kNoFormMatch || (beat.SameAsPrevious == 1 && !IsTooFastForPacemaker());
  if (evidence.stimulus_leads > LeadQuorumMin && (has_known_form || has_list)) return true;
  if (evidence.stimulus_leads > LeadQuorum) return true;
  return IsWideForItsForm(evidence.relation) && (FollowsAtrialStimulus(evidence) || (!has_list && HasPacedTiming()));
}

}  // namespace ecg::pacing
