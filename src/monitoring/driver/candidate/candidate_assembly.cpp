/*
 * Builds one candidate complex from the waves that the leads found separately, and decides whether
 * it is worth keeping. Detection picks a wave slot for each lead and a reference lead, assembly
 * turns them into the new complex, measures it and matches it with the forms, and settling repairs
 * its onsets and adds noise, reference point and stimuli. The stages share the new complex in the
 * window, ComplexReferenceLead and NextComplexRescanFlag, and each returns the stage to run next.
 * Settling may send control back to assembly when a rescan finds an earlier complex.
 */
#include <algorithm>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/detection/lead_wave_slots.h"
#include "monitoring/driver/onset_repair.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/measurement/complex_measurement.h"
#include "monitoring/measurement/interbeat_noise.h"
#include "monitoring/pacing/paced_beats.h"
#include "monitoring/window/complex_assembly.h"
#include "monitoring/window/complex_bounds.h"
#include "monitoring/window_samples.h"
#include "recording/lead_limits.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "recording/working_files.h"

namespace ecg::driver {
namespace {

/// At the end of a recording that is processed as a whole no candidate comes to push the last beats through the
/// window: an empty one stands in.
Stage FlushWindow() {
  const QrsComplex& latest = LatestComplex();
  // Flushing ends when the latest complex has no onset, or one behind the end of the portion.
  if (!IsPosition(latest.Onset) || latest.AbsoluteOnset >= WindowOffset + PortionLength) return Stage::kEndOfCall;

  QrsComplex& candidate = NewComplex();
  candidate.Onset = kNoPosition;
  candidate.ReferencePoint = kNoPosition;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    candidate.LeadCodes[lead] = kMissingLead;
    LeadWaveSlots[lead].ChosenSlot = 0;
  }
  return Stage::kTrimSingleLeadOnset;
}

/// Dead leads don't count against the candidate: only those that work and still don't show it.
bool LacksSupport(const QrsComplex& candidate) {
  // The count includes dead leads, whose codes lie below kMissingLead, so they are taken off
  // again. Of three leads, one dead and two without the complex, 3 - 1 = 2 refuse: too few to drop
  // the candidate, unless it is early, weak in all leads and 2 exceeds LeadQuorum.
  const int refusing =
      CountLeadsWhere([&](int lead) { return candidate.LeadCodes[lead] <= kMissingLead; }) - candidate.DroppedLeadCount;
  const bool early_and_weak = candidate.RR < 0.91 * ReferenceRR && candidate.WeakLeadCount == LeadCount;
  return refusing >= LeadCount || (early_and_weak && refusing > LeadQuorum);
}

void MeasureAllLeads(QrsComplex& candidate) {
  for (int lead = 1; lead <= LeadCount; ++lead) candidate.RemeasureLead[lead] = 1;
  candidate.ComplexChangedFlag = 1;
  MeasureComplexLeads(kNewComplex, 0);
  MatchComplexToForms(kNewComplex, 0);
  // The requests stay up until the forms have been matched, and are cleared so that later steps
  // can ask for single leads.
  ClearRemeasureRequests(candidate);
}

void MatchStimulusOfCandidate(int stimulus) {
  if (NewComplex().PCandidateDistance[stimulus] != 0) {
    MatchPWaveTemplate(kNewComplex, stimulus);
  } else {
    // Without a stimulus at this place no template applies, and an earlier choice must not remain.
    NewComplex().PTemplateChoice[stimulus] = 0;
  }
}

void FindStimuliOfCandidate() {
  FindPacingStimulus(kNewComplex);
  if (PacingFileOpen == 0) return;
  // The ventricular stimulus was already matched during assembly; after the candidates are
  // reassigned only the atrial one is left to match.
  if (HasVentricularSpike(NewComplex())) ReassignStimulusCandidates(kNewComplex);
  MatchStimulusOfCandidate(kAtrialSpike);
}

// Reads the signal at both onsets, so the candidate and the latest complex must both have a
// position in the window.
void MarkBaselineJumps(QrsComplex& candidate) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const WindowLead signal(lead);
    if (std::abs(signal[candidate.Onset] - signal[LatestComplex().Onset]) > 400)
      candidate.LeadCodes[lead] = kJumpingLead;
  }
}

/// Tells whether a complex fits into the interval before the candidate.
bool MayFollowMissedComplex(const QrsComplex& candidate) {
  // Both limits must be exceeded: with a ReferenceRR of 800 the interval must be above 1400, and
  // also longer than MeanRR by more than Dur400.
  return candidate.RR > 1.75F * ReferenceRR && candidate.RR > MeanRR + Dur400;
}

}  // namespace

Stage DetectCandidate() {
  DetectLeadComplexes();
  const bool monitoring = IsMonitoring();
  // Every lead must have had the chance to find the next complex before the leads are compared.
  if (monitoring && WindowWriteIndex - LatestComplex().Onset < Dur2000) return Stage::kEndOfCall;
  // While more signal can come, an empty search just means waiting; only a recording processed as
  // a whole is flushed.
  if (!HasWaitingWaveSlot()) return monitoring || PassesTakeParts() ? Stage::kEndOfCall : FlushWindow();

  // Reset here and not in assembly: settling returns there after a rescan, and a flag reset on
  // that way would allow one rescan after another.
  NextComplexRescanFlag = kNotRescanned;
  SelectComplexSlots();
  return ComplexReferenceLead == 0 ? Stage::kNoComplex : Stage::kAssembleCandidate;
}

Stage AssembleCandidate() {
  LastReferenceLead = ComplexReferenceLead;
  AssembleNewComplex();

  QrsComplex& candidate = NewComplex();
  candidate.RR = std::min<int>(candidate.AbsoluteOnset - LatestComplex().AbsoluteOnset, PortionLength);
  // Missing and dead leads count as weak, too. LacksSupport reads this count and RR, so both are
  // set before it is asked.
  candidate.WeakLeadCount = CountLeadsWhere([&](int lead) { return candidate.LeadCodes[lead] < kGoodLead; });

  // The first complex has no predecessor to be compared with, and goes on before any measurement.
  if (!IsPosition(LatestComplex().Onset)) return Stage::kPromoteCandidate;
  if (LacksSupport(candidate)) return Stage::kDropCandidate;
  if (candidate.Onset < kFirstWindowPosition + Dur250) return Stage::kClearCandidate;
  // An onset at or before that of the latest complex can't be a new beat.
  if (candidate.RR <= 0) return Stage::kDropCandidate;

  MeasureAllLeads(candidate);
  DetermineComplexQrsEnd();
  if (!IsPosition(candidate.QrsEnd)) return Stage::kDropCandidate;

  if (PacemakerFlag != 0 && PacingFileOpen != 0) MatchStimulusOfCandidate(kVentricularSpike);
  MatchComplexToRecentComplexes(kNewComplex);
  if (HasOrdinaryOnset(candidate)) RedelineateComplex(kNewComplex);
  return Stage::kSettleCandidate;
}

Stage SettleCandidate() {
  for (int lead = 1; lead <= LeadCount; ++lead) RepairLeadOnset(lead);
  FlagSpikyLeads();
  MeasureInterbeatActivity(kNewComplex);
  SetComplexReferencePoint(kNewComplex);
  if (PacemakerFlag != 0) FindStimuliOfCandidate();
  // Without a latest onset there is neither a baseline to compare nor an interval to search.
  if (!IsPosition(LatestComplex().Onset)) return Stage::kPromoteCandidate;

  QrsComplex& candidate = NewComplex();
  MarkBaselineJumps(candidate);
  if (NextComplexRescanFlag == kNotRescanned && MayFollowMissedComplex(candidate)) {
    RescanForNextComplex();
    if (NextComplexRescanFlag == kReplacedByRescan) {
      // This end belonged to the complex that the rescan replaced; assembly determines a new one.
      candidate.QrsEnd = kNoPosition;
      return Stage::kAssembleCandidate;
    }
  }
  return Stage::kCheckLeadRelations;
}

}  // namespace ecg::driver
