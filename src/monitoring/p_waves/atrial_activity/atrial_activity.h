#pragma once

#include "monitoring/p_waves/beat_findings.h"

namespace ecg::atrial {

// The steps of AnalyzeAtrialActivity. With the P wave of each lead as the yardstick, its other waves between T and QRS
// are sorted into three kinds: noise (AllWaveAmplitudeSum), flutter or fibrillation (LeadNonPWaveAmplitude), and single
// waves that could be a blocked P wave (ExtraCandidates). That is done lead by lead (lead_activity.h); then the leads
// confirm each other's candidates, and vote between atrial waves and a clear P wave.

/// Counts what the search has found besides P as activity, and takes out the leads whose P wave is far too long.
/// Corrects ExpectedPPosition by the beat's own P wave.
void PrepareLeadWaveAnalysis();

/// Drops P waves that are rather U waves or artefacts, and sets LeadPRefMatch of the leads that have one.
void MatchLeadPToReference();

/// The P duration of the lead that is most like the current P type; 0 = none.
int ChooseBestLeadPDuration();

/// Counts the extra candidates that coincide, drops those that don't stand out, and picks the best one.
void ConfirmExtraCandidates(BeatFindings& findings);

/// The votes of the leads, and by how much their waves exceed the noise.
struct ActivityVotes {
  int ActivityLeads = 0;
  int ActivityExcess = 0;
  /// Earlier beats with the same P wave vote, too.
  int ClearPLeads = 0;
  int ClearPExcess = 0;
};

/// Also sums up BeatAtrialWaveSum and BeatAtrialTrain.
ActivityVotes VoteOnAtrialActivity(const BeatFindings& findings);

/// Withdraws these two when the P wave has won; else counts the train and sets BeatAtrialWaveRate.
void ConcludeAtrialActivity(const ActivityVotes& votes, const BeatFindings& findings);

}  // namespace ecg::atrial
