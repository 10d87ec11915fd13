#pragma once

#include "monitoring/p_waves/beat_findings.h"

namespace ecg::atrial {

// The phases of AnalyzeComplexPWaves in their order.

// ---- The P wave of each lead

/// Forgets the waves of the beat before, and sums up what the P types and the recent beats tell about each lead.
void StartBeat(BeatFindings& findings);
/// Sets SegmentOrigin and ExpectedPPosition. False when there is no stretch between the previous T wave and the QRS.
[[nodiscard]] bool PlaceSearchSegment();
/// Runs the wave search in every lead that is clean and level enough.
void SearchWavesOfAllLeads();
/// Recordings with 12 leads. False when the limb leads lack P waves, or show the artefact of a limb electrode.
[[nodiscard]] bool CheckLimbLeads();
/// Drops P waves on a steep baseline and those of an unlikely size; sets LeadPCandidate and LeadPUsable.
void ScreenLeadPWaves();

// ---- PQ

/// Sets BeatPQ and BeatPDuration from the leads that agree, and corrects the others or takes them out. Runs a second
/// time when a lead has lost its P wave in the phases below.
void DecideBeatPQ(BeatFindings& findings);

// ---- The other waves

/// Tells flutter, fibrillation and blocked P waves from noise: sets LeadNonPWaveAmplitude, the activity of the leads,
/// the extra candidates and the beat's atrial waves.
void AnalyzeAtrialActivity(BeatFindings& findings);

// ---- The P wave against them

/// Drops the leads whose P wave doesn't stand out from their activity, lets the others agree on PQ once more, and sums
/// them up.
void SettlePQConsensus(BeatFindings& findings);
/// Decides whether the best extra candidate is an atrial wave; sets the beat's hidden wave and atrial interval.
void RecordExtraAtrialWave(const BeatFindings& findings);
/// Compares the P wave with those of the two beats before: sets LeadPSimilar and PAlikeRecent.
void CompareWithRecentPWaves();
/// Clears LeadPValid where the other waves are too large for the P wave to be trusted.
void WithdrawDisturbedLeads();

// ---- The P type

/// Stores the P waves of the leads with the beat, compares them with the P types, learns and switches types, and gives
/// the beat its own.
void ConcludePWave(const BeatFindings& findings);

}  // namespace ecg::atrial
