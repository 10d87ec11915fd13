#include <algorithm>
#include <cstddef>
#include <span>
#include <tuple>

#include "monitoring/complex_window.h"
#include "monitoring/p_waves/atrial_activity/atrial_activity.h"
#include "monitoring/p_waves/lead_waves.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::atrial {
namespace {

std::span<ExtraCandidate> CandidatesOf(BeatFindings& findings, int lead) {
  return {findings.ExtraCandidates[lead].begin(), static_cast<std::size_t>(findings.ExtraCandidateCount[lead])};
}

/// It reaches to about the middle of the other one, and not much beyond its ends.
bool LiesWithin(const ExtraCandidate& inner, const ExtraCandidate& outer) {
  const double middle = (outer.Start + outer.End) / 2.0;
  return inner.Start < middle + Dur25 && inner.Start > outer.Start - Dur50 && inner.End > middle - Dur25 &&
         inner.End < outer.End + Dur50;
}

void CountCoincidences(BeatFindings& findings, int lead, ExtraCandidate& candidate) {
  for (int other_lead = 1; other_lead <= LeadCount; ++other_lead) {
    if (other_lead == lead) continue;
    for (const ExtraCandidate& other : CandidatesOf(findings, other_lead)) {
      if (!LiesWithin(other, candidate) && !LiesWithin(candidate, other)) continue;
      candidate.CandidateCoincidence[other_lead] = true;
      ++candidate.MatchCount;
      candidate.MatchAmplitudeSum += other.Amplitude;
    }
  }
}

/// From the noise before this beat and the recent ones, and from the lead's atrial waves. A wave that no other lead
/// shows has to stand out further; one that they do show, in a long pause, needn't at all.
bool StandsOut(const ExtraCandidate& candidate, int lead, int recent_noise) {
  const int rr = CurrentRR();
  const bool confirmed = candidate.MatchCount > 0;
  if (confirmed && rr >= Dur1500 && rr >= 1.8 * ReferenceRR) return true;

  const int amplitude = candidate.Amplitude;
  const int noise = AllWaveAmplitudeSum[lead];
  const bool drowned = amplitude < 0.5 * noise || amplitude < AllWaveMaxAmplitude[lead] ||
                       (amplitude <= 0.6 * noise && amplitude < 0.5 * recent_noise);
  const bool weak_alone = amplitude <= 0.65 * noise || amplitude < 0.6 * recent_noise ||
                          (amplitude <= 0.7 * noise && amplitude < 0.7 * recent_noise);
  return !drowned && (confirmed || !weak_alone) && amplitude > 1.2 * LeadNonPWaveAmplitude[lead];
}

void DropAsNoise(ExtraCandidate& candidate, int lead) {
  AllWaveMaxAmplitude[lead] = std::max<int>(AllWaveMaxAmplitude[lead], candidate.Amplitude);
  AllWaveAmplitudeSum[lead] += candidate.Amplitude;
  candidate.Amplitude = 0;
}

bool IsBetter(const ExtraCandidate& one, const ExtraCandidate& other) {
  return std::tie(one.MatchCount, one.Amplitude) > std::tie(other.MatchCount, other.Amplitude);
}

}  // namespace

void ConfirmExtraCandidates(BeatFindings& findings) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    for (ExtraCandidate& candidate : CandidatesOf(findings, lead)) CountCoincidences(findings, lead, candidate);
  }

  for (int lead = 1; lead <= LeadCount; ++lead) {
    for (ExtraCandidate& candidate : CandidatesOf(findings, lead)) {
      if (!StandsOut(candidate, lead, findings.LeadRecentWaveActivity[lead])) DropAsNoise(candidate, lead);
      // Where a single P wave towers over them, the other waves aren't fibrillation.
      if (candidate.Amplitude > 2 * LeadNonPWaveAmplitude[lead]) LeadNonPWaveAmplitude[lead] = 0;

      if (candidate.Amplitude > 0 && IsBetter(candidate, findings.BestCandidate)) {
        findings.BestCandidate = candidate;
        findings.BestCandidateLead = lead;
      }
    }
  }
}

}  // namespace ecg::atrial
