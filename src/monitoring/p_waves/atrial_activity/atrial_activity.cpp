/*
 * Runs the search for atrial waves beside the P wave of the current beat: noise tallies and P
 * references are settled first, each lead is then examined alone, and finally the leads are
 * weighed together through the shared findings and per-lead tables.
 */
#include "monitoring/p_waves/atrial_activity/atrial_activity.h"

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/pauses.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/atrial_activity/lead_activity.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/p_waves/p_wave_analysis.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {

void PrepareLeadWaveAnalysis() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    // Must precede the lead loop, which measures candidates against both tallies. The sum
    // accumulates, so a second call for the same beat would count the wave twice.
    AllWaveMaxAmplitude[lead] = std::max<int>(AllWaveMaxAmplitude[lead], MaxWaveAmplitude[lead]);
    AllWaveAmplitudeSum[lead] += MaxWaveAmplitude[lead];
    if (LeadPDuration[lead] > Dur225) LeadPValid[lead] = 0;
  }

  // So far it is one atrial cycle behind the previous P wave; it should also be one cycle before this beat's.
  if (!IsPosition(ExpectedPPosition)) return;
  const bool previous_has_pq = PreviousBeat >= 1 && BeatPQ[PreviousBeat] > 0;
  const int pq = previous_has_pq ? int{BeatPQ[CurrentBeat]} : int{CurrentPReference().RefPQ};
  const int counted_back = CurrentComplex().Onset - pq - ExtraPMeanInterval;
  // Midpoint of both estimates: 300 and 320 give 310.
  ExpectedPPosition = RoundHalfEven((counted_back + ExpectedPPosition) * 0.5);
}

void AnalyzeAtrialActivity(BeatFindings& findings) {
  PrepareLeadWaveAnalysis();
  MatchLeadPToReference();
  // Summarize later takes short waves under 0.65 of this duration for noise; 0 disables that test.
  findings.BestLeadPDuration = ChooseBestLeadPDuration();

  for (int lead = 1; lead <= LeadCount; ++lead) {
    LeadActivity activity(lead, findings);
    activity.StartLeadWaveAnalysis();
    // A failed train search leaves ranking and intervals untouched, so the waves can still be
    // examined singly.
    if (!activity.FindAtrialTrain()) activity.ExamineWaves();
    activity.Summarize();
  }

  // Needs every lead finished, since candidates are compared across leads and with the
  // LeadNonPWaveAmplitude that Summarize stores.
  ConfirmExtraCandidates(findings);
  ConcludeAtrialActivity(VoteOnAtrialActivity(findings), findings);
}

}  // namespace ecg::atrial
