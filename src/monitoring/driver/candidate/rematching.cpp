/*
 * Measures complex 0, matches it with the forms and recent complexes, and chooses the next stage
 * from the result. Measuring comes first because the matches build on it, and the margins and
 * CurrentQt are renewed before the pacing checks and the screening that read them. With a
 * pacemaker, either complex 0 or complex 1 may turn out to be a mere stimulus and be dropped.
 */
#include "monitoring/classification/expected_qt.h"
#include "monitoring/complex_window.h"
#include "monitoring/detection/complex_search.h"
#include "monitoring/driver/candidate/candidate_terms.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/pass_terms.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/measurement/complex_measurement.h"
#include "monitoring/pacing/paced_beats.h"
#include "monitoring/pacing/pacing_state.h"
#include "recording/lead_limits.h"
#include "recording/pacing_windows.h"
#include "recording/recorder_constants.h"

namespace ecg::driver {
namespace {

bool CandidateIsStimulus() {
  const QrsComplex& candidate = NewComplex();
  const int width = candidate.Measures[kQrsMeasure];
  // A width that was not measured must not pass for a narrow one.
  const bool too_narrow = width > kNoPosition && width < Dur60;
  const bool suspect = MatchesNoMainForm(candidate) || ComplexScoreMargins[kNewComplex] < -ActivityLimit || too_narrow;
  return suspect && IsStimulusArtefact(kNewComplex);
}

/// With both chambers paced, two stimulated complexes within one AV delay are the two stimuli of one beat.
bool LatestIsAtrialStimulus() {
  const bool within_av_delay = PacingStatistics.StateChangeCount[kDualPacing] > 0 &&
                               HasVentricularSpike(NewComplex()) && HasVentricularSpike(LatestComplex()) &&
                               NewComplex().RR < PacingIntervalMax;
  if (!within_av_delay) return false;
  if (IsStimulusArtefact(kLatestComplex)) return true;

  const int margin = ComplexScoreMargins[kNewComplex];
  const int lead_over_latest = margin - ComplexScoreMargins[kLatestComplex];
  // Margins of -100 against -160 pass by the first rule with a lead of 60; -250 against -480 fails
  // it but passes by the second with 230.
  const bool candidate_fits_better = (lead_over_latest > 50 && margin > -200) || lead_over_latest > 200;
  return CurrentForm == kChangedForm && SpanAroundLatest() < ReferenceRR + 25 && candidate_fits_better;
}

}  // namespace

Stage RematchCandidate() {
  MeasureComplexLeads(kNewComplex, 0);
  MatchComplexToForms(kNewComplex, 0);
  MatchComplexToRecentComplexes(kNewComplex);
  ClearRemeasureRequests(NewComplex());
  // Two early complexes of one form are a run of beats.
  if (NewComplex().EarlyPairFlag == 1) return Stage::kTrimSingleLeadOnset;

  if (HasTwoConductionStates()) RenewAlternateForm();
  CurrentQt = QtAllowedFor(LatestComplex());
  for (int complex = kNewComplex; complex <= kPreviousComplex; ++complex) {
    ComplexScoreMargins[complex] = ComplexWindow[complex].BestMatch().Margin();
  }

  // A candidate that replaced another by a rescan is neither tested as a stimulus nor screened,
  // but complex 1 can still be dropped in its favour.
  const bool rescanned = NextComplexRescanFlag == kReplacedByRescan;
  if (PacemakerFlag != 0) {
    if (!rescanned && CandidateIsStimulus()) return Stage::kDropCandidate;
    if (LatestIsAtrialStimulus()) return Stage::kDropLatest;
  }
  return rescanned ? Stage::kTrimSingleLeadOnset : Stage::kScreenPrematureCandidate;
}

}  // namespace ecg::driver
