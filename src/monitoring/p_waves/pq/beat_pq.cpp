/*
 * Settles one PQ and P duration for the current beat, then holds every usable lead to that result.
 * The order in DecideBeatPQ matters: alignment works with the group's own PQ, and only after the
 * beat's PQ has been stored can the leads be checked against it. The steps pass their results on
 * through the per-lead tables and the current beat's entries in BeatPQ and BeatPDuration.
 * AnalyzeComplexPWaves may run all of this a second time for the same beat, with LeadPQ restored.
 */
#include "monitoring/p_waves/pq/beat_pq.h"

#include <algorithm>
#include <cstdlib>

#include "monitoring/beat_numbers.h"
#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/beat_tables.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

// A PQ of 300 samples is kept as 255 and a negative one as 0, which CheckLeadsAgainstBeatPQ takes
// as nothing to compare with.
void StorePQ(int pq, int duration) {
  BeatPQ[CurrentBeat] = std::clamp(pq, 0, kLongestStoredPQ);
  BeatPDuration[CurrentBeat] = std::clamp(duration, 0, kLongestStoredPQ);
}

bool KnownTypesPrevail(const LeadGroups& groups) {
  const WeightedPQ& fit = groups.RefFit;
  const bool has_means = fit.weight > 0 && fit.pq_sum > 0 && fit.duration_sum > 0;
  return groups.RefFitLeadCount > LeadQuorumMin && has_means && 1.5 * fit.weight > groups.RefMisfitWeight;
}

/// A lead counts the less, the further its PQ is from the usual one.
float WeightNearUsualPQ(int lead) {
  // Up to Dur25 off the usual PQ the full weight counts; at twice that distance half of it is
  // left, times RateFactor. Without a known PQ no lead is marked down.
  if (LeadPAmplitude[lead] <= 0) return 0;
  const int usual_pq = CurrentPReference().RefPQ;
  const int distance = usual_pq > 0 ? std::abs(LeadPQ[lead] - usual_pq) : 0;
  const double weight = LeadPExcess[lead];
  return static_cast<float>(distance > Dur25 ? weight * (static_cast<double>(Dur25) / distance) * RateFactor : weight);
}

float VisibleAmplitude(int lead) { return LeadPAmplitude[lead] > 2 ? static_cast<float>(LeadPAmplitude[lead]) : 0; }

/// Gives the beat the PQ of the first lead with the highest score above 0, and tells whether there was one.
bool TakePQOfBestLead(float (*score_of)(int lead)) {
  int best_lead = 0;
  float best_score = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadPUsable[lead] <= 0 || LeadPQ[lead] <= 0 || LeadPQ[lead] >= Dur1000) continue;
    const float score = score_of(lead);
    if (score <= best_score) continue;
    best_lead = lead;
    best_score = score;
  }
  if (best_lead > 0) StorePQ(LeadPQ[best_lead], LeadPDuration[best_lead]);
  return best_lead > 0;
}

void DisownVisiblePWaves() {
  // Leads with an amplitude of 2 or less keep their say, since they show no P wave anyway.
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadPAmplitude[lead] > 2) LeadPUsable[lead] = 0;
  }
}

bool IsNearBeatPQ(int lead) { return std::abs(LeadPQ[lead] - BeatPQ[CurrentBeat]) <= Dur60; }

/// Such a wave at another place than the beat's P wave is a disturbance.
bool IsLargerThanUsualP(int lead) {
  return LeadPAmplitude[lead] > 4 && LeadPAmplitude[lead] > CurrentPReference().RefSwing[lead];
}

bool IsMuchSmallerThanUsualP(int lead) {
  return LeadPAmplitude[lead] > 2 && LeadPAmplitude[lead] < 0.65 * CurrentPReference().RefSwing[lead];
}

/// Each wave has to be more than half as large as the one that it replaces.
void TakeWaveNearBeatPQ(int lead) {
  // LeadPAmplitude follows each wave taken, so the last one that qualifies wins: against a P wave
  // of 10, a wave of 6 is taken, and then one of 4 as well.
  MainWaveLast[lead] = 0;
  for (int number = 1; number <= SegmentWaveCount[lead]; ++number) {
    const LeadWave& wave = LeadWaveLists[lead][number];
    const int size = std::abs(wave.WaveAmplitude);
    if (std::abs(wave.WaveOnsetDistance - BeatPQ[CurrentBeat]) >= Dur60 || 2 * size <= LeadPAmplitude[lead]) continue;
    MainWaveFirst[lead] = number;
    LeadPQ[lead] = wave.WaveOnsetDistance;
    LeadPDuration[lead] = std::min(wave.WaveEnd - wave.WaveOnset, kLongestStoredPQ);
    LeadPAmplitude[lead] = size;
    if (wave.WaveAmplitude > 0) {
      LeadPPositiveAmplitude[lead] = size;
    } else {
      LeadPNegativeAmplitude[lead] = size;
    }
  }
}

}  // namespace

bool OverlapsBeatP(int lead) {
  const int pq = BeatPQ[CurrentBeat];
  const int duration = BeatPDuration[CurrentBeat];
  // Both waves are measured back from the QRS, so the larger number is the onset. PQ 40 and 30
  // with durations of 20 cover 40 to 20 and 30 to 10: the overlap of 10 is just half.
  const int overlap = std::min<int>(LeadPQ[lead], pq) - std::max(LeadPQ[lead] - LeadPDuration[lead], pq - duration);
  return 2 * overlap >= duration || 2 * overlap >= LeadPDuration[lead];
}

bool SetBeatPQ(const LeadGroups& groups) {
  if (groups.GroupLeadCount > 0) {
    StorePQ(groups.GroupPQ, groups.GroupPDuration);
    return false;
  }
  if (KnownTypesPrevail(groups)) {
    StorePQ(groups.RefFit.PQ(), groups.RefFit.Duration());
    // A fit weight of 10 prevails over a misfit weight of up to 14, but from 9 on the PQ is
    // doubtful.
    return groups.RefFit.weight < 1.2 * groups.RefMisfitWeight;
  }
  // A PQ that rests on one lead is doubtful, so finding such a lead is itself the answer.
  if (groups.MeasuredLeadCount > LeadQuorum) return TakePQOfBestLead(WeightNearUsualPQ);

  // One lead among many is no evidence of a P wave.
  if (groups.MeasuredLeadCount == 0 || (groups.MeasuredLeadCount == 1 && LeadCount > 3)) {
    DisownVisiblePWaves();
    return false;
  }
  return TakePQOfBestLead(VisibleAmplitude);
}

void CheckLeadsAgainstBeatPQ() {
  if (BeatPQ[CurrentBeat] == 0) return;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadPUsable[lead] <= 0 || IsNearBeatPQ(lead)) continue;
    if (IsLargerThanUsualP(lead)) {
      LeadPUsable[lead] = 0;
      continue;
    }
    TakeWaveNearBeatPQ(lead);
    // Without a nearer wave, a lead keeps its say only if its own overlaps the beat's P wave and
    // isn't unusually small.
    if (!IsNearBeatPQ(lead) && (IsMuchSmallerThanUsualP(lead) || !OverlapsBeatP(lead))) LeadPUsable[lead] = 0;
  }
}

void DecideBeatPQ(BeatFindings& findings) {
  const LeadGroups groups = GroupLeadsByPQ();
  findings.PQDoubtful = groups.contested;
  if (groups.GroupLeadCount > 0) AlignLeadPWithGroup(groups);
  // This can add a doubt, but leaves that of a contested group standing.
  if (groups.CandidateLeadCount > 0 && SetBeatPQ(groups)) findings.PQDoubtful = true;
  CheckLeadsAgainstBeatPQ();
}

}  // namespace ecg::atrial
