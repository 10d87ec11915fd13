/*
 * Decides, for a recording with a pacemaker, whether complex 2 is merely a stimulus, and withdraws
 * it if so. CheckForStimulus runs the stage: it first looks for a stimulus, then applies two
 * tests, of which only the first leaves LastStimulusPosition behind for JudgePacedTiming. A
 * complex that passes both, or any complex without a pacemaker, goes on to have complex 1
 * remeasured and matched before it is compared with its recent neighbours.
 */
#include "monitoring/driver/acceptance/stimulus_check.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "monitoring/complex_window.h"
#include "monitoring/driver/acceptance/baseline_slopes.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/measurement/complex_measurement.h"
#include "monitoring/measurement/interbeat_noise.h"
#include "monitoring/pacing/paced_beats.h"
#include "monitoring/pacing/pacing_state.h"
#include "monitoring/window_samples.h"
#include "recording/beat_tables.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::driver {
namespace {

int PeakToPeak(int lead) {
  return CurrentComplex().SetA[lead][kTopElement] + CurrentComplex().SetA[lead][kBottomElement];
}

bool ShowsOnlyStimulus(int lead) {
  const auto& phases = CurrentComplex().PCandidateComponents[lead][kVentricularSpike];
  // Zero takes part, so phases on one side of the baseline count from it: 10, 30 and 20 give 30,
  // not 20.
  const auto [lowest, highest] = std::minmax<int>({0, phases[1], phases[2], phases[3]});
  const int stimulus = highest - lowest;
  // In a lead that isn't missing, both limits must hold: beside a stimulus of 100 the complex must
  // stay under 30, beside one of 200 under 40.
  return (stimulus > 0 && CurrentComplex().LeadCodes[lead] == kMissingLead) ||
         (PeakToPeak(lead) < 0.3 * stimulus && PeakToPeak(lead) < 40);
}

// Likeness to either main form lowers the size needed from over 80 to over 50.
bool ShowsClearComplex(int lead) {
  const QrsComplex& beat = CurrentComplex();
  const bool clean = beat.LeadCodes[lead] >= kGoodLead && beat.ComplexNoiseMaxNear[lead] < ScaledLimit160;
  const bool like_main_form =
      beat.FormMatches[kMainForm].LeadSimilarity[lead] > 60 || beat.FormMatches[kChangedForm].LeadSimilarity[lead] > 60;
  return !ShowsOnlyStimulus(lead) && clean && PeakToPeak(lead) > (like_main_form ? 50 : 80);
}

/// A stimulus that no complex follows in time has failed to capture; the next beat will ask for it. One shortly before
/// complex 1 is simply its atrial stimulus.
void RememberLoneStimulus() {
  // With ventricular pacing this is false at any distance, so the position is always kept.
  const bool leads_to_next =
      PacingChamber != kVentricularPacing && LatestComplex().Onset - CurrentComplex().Onset <= Dur200;
  // JudgePacedTiming subtracts this from a later beat's absolute onset, so a window position
  // wouldn't do.
  if (!leads_to_next) LastStimulusPosition = CurrentComplex().AbsoluteOnset;
}

/// Only now is the baseline behind complex 1 known. Where it slopes, the T wave has to be measured against it.
void RemeasureLatestComplex() {
  QrsComplex& latest = LatestComplex();
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int onset = latest.WavePoints[lead][kOnsetPoint];
    const int next_onset = NewComplex().WavePoints[lead][kOnsetPoint];
    // A slope needs a later onset to run to, and complex 1 must lie clear of the window's start.
    if (onset <= kFirstWindowPosition + Dur500 || next_onset <= onset) continue;
    const float slope = BaselineSlopeBetween(lead, onset - kBeforeOnset, next_onset - kBeforeOnset);
    if (std::abs(slope) > 0.2F) latest.RemeasureLead[lead] = 1;
  }
  MeasureComplexLeads(kLatestComplex, 0);
  MatchComplexToForms(kLatestComplex, 0);
}

}  // namespace

bool IsTraceOfListedStimulus() {
  const QrsComplex& beat = CurrentComplex();
  const bool starts_with_stimulus =
      HasVentricularSpike(beat) && std::abs(beat.PCandidateDistance[kVentricularSpike]) < 5;
  // With a ReferenceRR of 800, intervals of 300 and 700 qualify, since 1000 is below 1040.
  const bool splits_interval = beat.RR + NextRR() < 1.3 * ReferenceRR;
  // A single clear lead saves the complex, however many show only the stimulus.
  return PacingFileOpen != 0 && starts_with_stimulus && splits_interval && CountLeadsWhere(ShowsClearComplex) == 0 &&
         CountLeadsWhere(ShowsOnlyStimulus) > 0;
}

Stage CheckForStimulus() {
  MeasureInterbeatActivity(kCurrentComplex);
  if (PacemakerFlag > 0) {
    FindPacingStimulus(kCurrentComplex);
    if (PrefersNoMainForm(CurrentComplex()) && IsStimulusArtefact(kCurrentComplex)) {
      RememberLoneStimulus();
      return Stage::kWithdrawCurrentBeat;
    }
    if (IsTraceOfListedStimulus()) {
      BeatClasses[CurrentBeat] = kArtefactBeat;
      return Stage::kWithdrawCurrentBeat;
    }
  }

  RemeasureLatestComplex();
  MatchComplexToRecentComplexes(kCurrentComplex);
  // The requests stay set through measuring and both matchings, and end here so that they don't
  // outlast this pass.
  ClearRemeasureRequests(LatestComplex());
  return Stage::kJudgePacedTiming;
}

}  // namespace ecg::driver
