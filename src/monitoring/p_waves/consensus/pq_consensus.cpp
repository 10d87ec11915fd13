// Now that the other waves of each lead are known, the leads whose P wave stands out from them agree on PQ once more.

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "base/rounding.h"
#include "base/saturation.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/p_waves/p_wave_analysis.h"
#include "monitoring/p_waves/pq/beat_pq.h"
#include "monitoring/p_waves/previous_t_wave.h"
#include "monitoring/p_waves/types/p_phases.h"
#include "recording/beat_tables.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

// ---- The P wave of a lead among its other waves

bool StandsOutFromNeighbours(int lead) {
  const int amplitude = LeadPAmplitude[lead];
  const int sum = PZoneAmplitudeSum[lead];
  const int largest = PZoneMaxAmplitude[lead];
  if (largest <= 2) return true;

  const bool neighbours_add_up_to_it = 1.3 * sum >= amplitude || (sum > 15 && 1.5 * sum > amplitude);
  if (neighbours_add_up_to_it && 2 * largest > amplitude) return false;

  // Among smaller neighbours only a long and flat wave is suspect.
  if (2 * sum < amplitude || sum <= 4) return true;
  return LeadPDuration[lead] <= Dur100 || static_cast<double>(amplitude) / LeadPDuration[lead] >= 0.18;
}

bool IsCredibleP(int lead) {
  const int amplitude = LeadPAmplitude[lead];
  const int largest = AllWaveMaxAmplitude[lead];
  const int activity = AllWaveAmplitudeSum[lead];

  const PPhases phases = PhasesOfLead(lead);
  const PPhases usual = PhasesOfType(CurrentPReference(), lead);
  const bool has_usual_shape = CommonHeight(phases, usual) > 1.5 * HeightDifference(phases, usual);
  if (has_usual_shape && PZoneMaxAmplitude[lead] < amplitude && largest < 1.5 * amplitude) return true;
  // The lead is quiet enough for the P wave that it usually has.
  if (largest < 1.5 * CurrentPReference().RefSwing[lead]) return true;

  const bool drowns_in_activity = largest > 1.25 * amplitude || (2 * amplitude < activity && activity > 4);
  if (largest > 2 && drowns_in_activity) return false;
  return StandsOutFromNeighbours(lead);
}

// ---- Groups of leads with the same PQ

bool HasSayOnPQ(int lead) { return LeadPValid[lead] > 0 && LeadPUsable[lead] > 0 && LeadPQ[lead] > 0; }

/// Only a wave that is steep or short begins at a definite place.
bool HasDefiniteOnset(int lead) {
  const int duration = LeadPDuration[lead];
  if (LeadPAmplitude[lead] <= 1 || LeadPAmplitude[lead] <= MeanWaveAmplitude[lead] || duration <= 0) return false;
  return duration < Dur175 || ExcessPer5Ms(lead) > 0.35;
}

struct ConsensusGroup {
  /// 0 = there is no group.
  int leading_lead = 0;
  /// The other leads, and those of them with a notch that the P type doesn't have.
  int followers = 0;
  int notched_followers = 0;
  /// LeadPExcess summed over the leads, and their PQ weighted with it.
  int weight = 0;
  std::int64_t weighted_pq = 0;

  int PQ() const { return RoundedMean(weighted_pq, weight); }
  bool Beats(const ConsensusGroup& other) const {
    return (weight > other.weight && followers >= other.followers) ||
           (weight > 0.8 * other.weight && followers > other.followers);
  }
  bool IsSmooth() const {
    return leading_lead > 0 && (LeadPComposite[leading_lead] == 0 || IsUsuallyNotched(leading_lead)) &&
           2 * notched_followers <= followers;
  }
};

/// A lead that was dropped can't lead a group, but it can follow.
ConsensusGroup GroupAround(int leading_lead) {
  ConsensusGroup group{.leading_lead = leading_lead,
                       .weight = LeadPExcess[leading_lead],
                       .weighted_pq = LeadPExcess[leading_lead] * LeadPQ[leading_lead]};
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int distance = std::abs(LeadPQ[leading_lead] - LeadPQ[lead]);
    if (lead == leading_lead || LeadPQ[lead] <= 0 || !HasDefiniteOnset(lead) || distance >= Dur30) continue;

    ++group.followers;
    if (LeadPComposite[lead] == 1 && !IsUsuallyNotched(lead)) ++group.notched_followers;
    const int excess = LeadPExcess[lead];
    const int weight = distance > 3 ? RoundHalfEven(excess * (Dur30 - distance) * 0.2) : excess;
    group.weight += weight;
    group.weighted_pq += weight * LeadPQ[lead];
  }
  return group;
}

/// A single lead has no others to agree with, and is a group by itself.
ConsensusGroup BestGroup() {
  ConsensusGroup best;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!HasSayOnPQ(lead) || LeadPExcess[lead] <= 0 || !HasDefiniteOnset(lead)) continue;
    const ConsensusGroup group = GroupAround(lead);
    const bool enough_leads = group.followers > LeadQuorumMin || LeadCount == 1;
    if (enough_leads && group.Beats(best)) best = group;
  }
  return best;
}

/// LeadPExcess summed over the distinct P waves that speak for the PQ that the beat has so far.
int SupportOfBeatPQ() {
  int support = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const bool is_distinct = LeadPAmplitude[lead] > 4 && LeadPExcess[lead] > 1;
    if (HasSayOnPQ(lead) && is_distinct && std::abs(LeadPQ[lead] - BeatPQ[CurrentBeat]) < Dur40) {
      support += LeadPExcess[lead];
    }
  }
  return support;
}

void ReviseBeatPQ(const ConsensusGroup& group) {
  const int support = SupportOfBeatPQ();
  if (group.PQ() > 0 && (BeatPQ[CurrentBeat] == 0 || group.weight > 1.5 * support)) {
    BeatPQ[CurrentBeat] = std::min(group.PQ(), kLongestStoredPQ);
  } else if (group.leading_lead == 0 && support == 0) {
    BeatPQ[CurrentBeat] = 0;
  }
}

// ---- Each lead against the beat's PQ

bool AgreesWithBeatPQ(int lead) {
  const int pq = BeatPQ[CurrentBeat];
  return pq - Dur60 < LeadPQ[lead] && LeadPQ[lead] < pq + Dur50 && LeadPAmplitude[lead] > 2;
}

bool IsClearP(int lead) {
  const int amplitude = LeadPAmplitude[lead];
  const int deflection = CurrentComplex().ComplexLargestDeflection[lead];
  return deflection < kNoisyDeflection && deflection < amplitude && LeadNonPWaveAmplitude[lead] < amplitude &&
         !PreviousTWaveIsDisturbed(lead, 15);
}

/// A wave at the wrong place: a large one discredits its lead, a ripple only joins the lead's other waves.
void DismissStrayP(int lead, int largest_ripple) {
  const int amplitude = LeadPAmplitude[lead];
  if (amplitude > largest_ripple || amplitude > CurrentPReference().RefSwing[lead]) {
    LeadPUsable[lead] = 0;
    return;
  }
  MaxWaveAmplitude[lead] += amplitude;
  LeadPAmplitude[lead] = 0;
  LeadPPositiveAmplitude[lead] = 0;
  LeadPNegativeAmplitude[lead] = 0;
  LeadPQ[lead] = 0;
}

void SortLeadsByBeatPQ(BeatFindings& findings) {
  int agreeing_amplitude = 0;
  findings.ClearPAmplitude = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!HasSayOnPQ(lead)) continue;
    if (BeatPQ[CurrentBeat] == 0) {
      DismissStrayP(lead, 2);
    } else if (AgreesWithBeatPQ(lead)) {
      agreeing_amplitude += LeadPAmplitude[lead];
      if (IsClearP(lead)) findings.ClearPAmplitude += LeadPAmplitude[lead];
    } else if (!OverlapsBeatP(lead)) {
      DismissStrayP(lead, 3);
    }
  }
  AgreeingPAmplitudeSum = Saturated16(agreeing_amplitude);
}

void SumUpLeads(BeatFindings& findings) {
  BeatPAmplitudeSum[CurrentBeat] = AgreeingPAmplitudeSum;
  findings.PLeadWeight = 0;
  findings.PAmplitudeTotal = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    CurrentComplex().ComplexLeadActivityMax[lead] = AllWaveMaxAmplitude[lead];
    BeatLeadAtrialWave[CurrentBeat][lead] = LeadNonPWaveAmplitude[lead];
    if (LeadPValid[lead] <= 0) continue;
    findings.PLeadWeight += findings.LeadRowDistanceRatio[lead];
    if (LeadPQ[lead] > 0) findings.PAmplitudeTotal += LeadPAmplitude[lead];
  }
}

}  // namespace

void SettlePQConsensus(BeatFindings& findings) {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadPValid[lead] > 0 && !IsCredibleP(lead)) LeadPValid[lead] = 0;
  }
  const ConsensusGroup group = BestGroup();
  ReviseBeatPQ(group);
  findings.PQGroupNotNotched = group.IsSmooth();
  SortLeadsByBeatPQ(findings);
  SumUpLeads(findings);
}

}  // namespace ecg::atrial
