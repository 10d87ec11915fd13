#include <algorithm>
#include <cmath>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/analysis/beat_analysis.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_matching.h"
#include "monitoring/forms/form_terms.h"
#include "monitoring/forms/form_upkeep.h"
#include "monitoring/pacing/pacing_state.h"
#include "monitoring/recent_beats.h"
#include "recording/monitoring_result.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

// What is kept of a beat once its class stands: in the forms, in ReferenceRR and its trend, and in the per-beat tables.

namespace ecg::driver {
namespace {

// ---- The references

bool IsPacedInSteadyState() {
  return PacemakerFlag != 0 && HasClass(CurrentBeat, kPacedBeat) && CandidateAtrialState >= kVentricularPacing &&
         CandidateAtrialState == AtrialState;
}

bool IntervalShowsTheRhythm() {
  const int rr = CurrentRR();
  // Long intervals are the rhythm only from the tenth in a row on.
  const bool passing_pause = LongRrRun >= 1 && LongRrRun <= 9 && rr > Dur1350;
  const bool pacing_changes = PacemakerFlag != 0 && AtrialChangeFlag == 1;
  return rr != 0 && PauseExamined != 0 && !passing_pause && !pacing_changes;
}

void ExtendRrTrend() {
  const int onset = LatestComplex().AbsoluteOnset;
  if (onset <= Dur5000 * RrTrendIndex) return;
  RrTrend[RrTrendIndex] = ReferenceRR;
  RrTrendIndex = std::min(onset / Dur5000 + 1, kMaxTrendSteps);
}

// ---- The ring of the last beats

/// Where the comparison has much to go by, the difference is scaled to a similarity of 200.
int DifferenceFromPreviousComplex(int lead) {
  if (CurrentComplex().LeadCodes[lead] <= kMissingLead || PreviousComplex().LeadCodes[lead] <= kMissingLead) {
    return kNotComparable;
  }
  const int similarity = PreviousComplexMatch.LeadSimilarity[lead];
  const int difference = PreviousComplexMatch.LeadDifference[lead];
  return similarity > 200 ? RoundHalfEven(difference * 200.0 / similarity) : difference;
}

int RecentBeatValue(int lead) {
  const auto both_are = [](CodeSet classes) {
    return HasClass(CurrentBeat, classes) && HasClass(PreviousBeat, classes);
  };
  const bool conduction_changes = BeatConductionCodes[CurrentBeat] >= 0;
  if (conduction_changes || !both_are(kConductedClasses | kArtefactBeat)) return kNotComparable;
  return both_are(kConductedClasses) ? DifferenceFromPreviousComplex(lead) : kComparedWithArtefact;
}

void EnterIntoRecentBeats() {
  RecentBeatSlot = RecentBeatSlot % RecentBeatRing.kSize + 1;
  RecentBeatRing[RecentBeatSlot] = CurrentBeat;
  for (int lead = 1; lead <= LeadCount; ++lead) RecentBeatValues[RecentBeatSlot][lead] = RecentBeatValue(lead);
}

// ---- The matches with the forms

int MatchScore(int form) { return std::clamp(CurrentComplex().FormMatches[form].Margin(), -32'000, 32'000); }

void OfferForm(int form) {
  if (MatchScore(form) <= BeatBestScore[CurrentBeat]) return;
  BeatBestScore[CurrentBeat] = MatchScore(form);
  BeatForm[CurrentBeat] = form;
}

void StoreMainFormMatch(int form, PerBeat<Integer>& scores, PerBeat<Integer>& amplitude_deviations,
                        PerBeat<Integer>& position_deviations) {
  const FormMatchRecord& match = CurrentComplex().FormMatches[form];
  if (match.Similarity == 0 && match.Difference == 0) return;
  scores[CurrentBeat] = MatchScore(form);
  amplitude_deviations[CurrentBeat] = RoundHalfEven(qrs_forms::SummedGrades(match.AmplitudeGrades));
  position_deviations[CurrentBeat] = RoundHalfEven(qrs_forms::SummedGrades(match.PositionGrades));
  OfferForm(form);
}

void ClearMatches() {
  BeatForm[CurrentBeat] = CurrentComplex().BestForm;
  BeatBestScore[CurrentBeat] = -10'000;
  BeatScoreMainForm[CurrentBeat] = 0;
  BeatDeviationAlt1[CurrentBeat] = 0;
  BeatDeviationAlt2[CurrentBeat] = 0;
  BeatDeviationMain1[CurrentBeat] = 0;
  BeatDeviationMain2[CurrentBeat] = 0;
}

void StoreMatches() {
  StoreMainFormMatch(kChangedForm, BeatScoreAltForm, BeatDeviationAlt1, BeatDeviationAlt2);
  StoreMainFormMatch(kMainForm, BeatScoreMainForm, BeatDeviationMain1, BeatDeviationMain2);
  const int further_form = CurrentComplex().BestFurtherForm;
  if (further_form >= 1 && further_form <= MonitoringResult.FormsInUse) OfferForm(further_form);
  BeatRecentScore[CurrentBeat] = PreviousComplexMatch.Margin();
}

/// From here on the mark of an artefact stands for a jump of the baseline alone.
void MarkBaselineJump() {
  if (HasMark(CurrentBeat, kSignalFaultMark)) EctopyMarks[CurrentBeat] = kNoMark;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (CurrentComplex().LeadCodes[lead] == kJumpingLead) EctopyMarks[CurrentBeat] = kSignalFaultMark;
  }
}

}  // namespace

Stage UpdateReferences() {
  if (IsPacedInSteadyState()) UpdateFormStatistics(kChangedForm, FormUpdate::kOrdinary);

  // An extrasystole goes into its form one beat late, when the beat behind it has had its say on the class.
  if (HasClass(PreviousBeat, {kVentricularBeat, kAberrantBeat})) {
    UpdateFormTemplates(PreviousBeat, ComplexInserted != 0 ? kSecondPreviousComplex : kPreviousComplex);
  }
  if (IntervalShowsTheRhythm()) AdaptReferenceRR();
  return Stage::kStoreBeatRecords;
}

Stage StoreBeatRecords() {
  UpdateRecentMeanRR();
  ExtendRrTrend();
  if (CurrentBeat < 1) return Stage::kAdvanceWindow;
  if (CurrentBeat > 1) EnterIntoRecentBeats();

  SumActivityBeforeBeat();
  BeatActivitySum[CurrentBeat] = ActivityTotal;
  BeatNoiseTotal[CurrentBeat] = CurrentComplex().ComplexNoiseTotalMid;
  BeatReferenceRR[CurrentBeat] = ReferenceRR;
  ClearMatches();
  // A restored beat was never matched: complex 2 is that of the beat behind it.
  if (ComplexInserted == 0) {
    StoreMatches();
    if (HasClass(CurrentBeat, kArtefactBeat)) MarkBaselineJump();
  }
  return Stage::kWriteWorkingRecords;
}

}  // namespace ecg::driver
