/*
 * Lets the leads of the current beat vote on whether a P wave or other atrial waves prevail before
 * its QRS. VoteOnAtrialActivity collects the votes, each with an excess as its weight, and already
 * adds to the beat's wave sum and train. ConcludeAtrialActivity then clears both if the P wave has
 * won, or else derives the rate, so it must follow for the same CurrentBeat. A second vote on one
 * beat would add its waves to the sum twice.
 */
#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/atrial_activity/atrial_activity.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/beat_tables.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

/// How many more waves than the P wave the stretch between T and QRS has room for. The sum of the atrial waves grows
/// with it, so it is compared with that many P waves.
float DiastoleRatio() {
  const auto is_ordinary = [](int pq) { return pq > Dur90 && pq < Dur250; };
  const int usual_pq = CurrentPReference().RefPQ;
  const int beat_pq = BeatPQ[CurrentBeat];
  // The usual PQ steps in only if it is ordinary and longer. A beat PQ that is too long therefore
  // stays, and leads to the RR steps below.
  const int pq = usual_pq > beat_pq && is_ordinary(usual_pq) ? usual_pq : beat_pq;
  if (is_ordinary(pq)) {
    const double before_p = CurrentComplex().Onset - pq - SegmentOrigin;
    // If the onset lies 4 PQ behind SegmentOrigin, 3 PQ are left before P and the ratio is 2. A
    // stretch too short for P still gives 0.5.
    return std::clamp(static_cast<float>(before_p / pq - 1), 0.5F, 3.0F);
  }
  const int rr = CurrentRR();
  if (rr > Dur1500) return 1.6F;
  if (rr > Dur1000) return 1.2F;
  return rr > Dur750 ? 0.7F : 0.5F;
}

bool ArePhasesAlike(int size, int earlier_size) {
  // The first clause lets small phases pass, even 2 against 0. By the second, 10 and 7 are alike,
  // but 10 and 6 are not.
  return std::abs(size - earlier_size) < 3 || std::min(size, earlier_size) > 0.6 * std::max(size, earlier_size);
}

class Ballot {
 public:
  explicit Ballot(const BeatFindings& findings) : findings_(findings), room_(DiastoleRatio()) {}

  void CastVote(int lead) {
    const int atrial_waves = LeadNonPWaveAmplitude[lead];
    // A train settles the lead's vote at once, even if the lead is disturbed or has a large P
    // wave.
    if (LeadAtrialTrain[lead] > 0) {
      BeatAtrialWaveSum[CurrentBeat] += atrial_waves;
      BeatAtrialTrain[CurrentBeat] = std::max<int>(BeatAtrialTrain[CurrentBeat], LeadAtrialTrain[lead]);
      return VoteForAtrialWaves(lead);
    }

    const int deflection = CurrentComplex().ComplexLargestDeflection[lead];
    const bool disturbed = deflection >= 15 && LeadPAmplitude[lead] + atrial_waves <= deflection;
    if (disturbed) return;

    if (2 * atrial_waves > AllWaveAmplitudeSum[lead]) {
      // The sum grows even if the lead goes on to vote for P; it is cleared only if P wins the
      // whole beat.
      BeatAtrialWaveSum[CurrentBeat] += atrial_waves;
      if (atrial_waves > LeadPAmplitude[lead] * room_) return VoteForAtrialWaves(lead);
    }

    if (HasClearP(lead)) {
      VoteForP(LeadPAmplitude[lead] - AllWaveMaxAmplitude[lead]);
      if (CurrentRR() > Dur650 || room_ > 1.5) LetEarlierBeatsVote(lead);
    } else if (IsQuietBesideKnownP(lead)) {
      VoteForP(findings_.LeadRefPAmplitude[lead] - AllWaveMaxAmplitude[lead]);
    }
  }

  const ActivityVotes& Votes() const { return votes_; }

 private:
  void VoteForAtrialWaves(int lead) {
    ++votes_.ActivityLeads;
    // This can be negative for a lead with a train: waves of 4 in a sum of 12 give -2.
    votes_.ActivityExcess += LeadNonPWaveAmplitude[lead] - RoundHalfEven(AllWaveAmplitudeSum[lead] * 0.5);
  }

  void VoteForP(int excess) {
    ++votes_.ClearPLeads;
    votes_.ClearPExcess += excess;
  }

  bool StandsOut(int p_amplitude, int atrial_waves, int largest_noise) const {
    // With a P wave of 10 and room for 2, the atrial waves must stay below 14 and the largest
    // noise below 8.
    return p_amplitude >= 3 && atrial_waves < 0.7 * p_amplitude * room_ && largest_noise < 0.8 * p_amplitude;
  }

  bool HasClearP(int lead) const {
    const int amplitude = LeadPAmplitude[lead];
    return LeadPValid[lead] > 0 && StandsOut(amplitude, LeadNonPWaveAmplitude[lead], AllWaveMaxAmplitude[lead]) &&
           AllWaveAmplitudeSum[lead] < 2 * amplitude * std::max(room_, 1.0);
  }

  /// Atria that make such a P wave would make larger waves in fibrillation.
  bool IsQuietBesideKnownP(int lead) const {
    const int known_p = findings_.LeadRefPAmplitude[lead];
    return CurrentRR() > Dur750 && LeadPValid[lead] > 0 && known_p > 6 &&
           LeadNonPWaveAmplitude[lead] < 0.35 * known_p && AllWaveMaxAmplitude[lead] < 0.8 * known_p;
  }

  /// Fibrillation doesn't repeat one wave at one distance from the QRS.
  void LetEarlierBeatsVote(int lead) {
    // Three beats back must still be beat 1 or later.
    if (CurrentBeat <= 3 || LeadPUsable[lead] <= 0) return;
    for (int back = 1; back <= 3; ++back) {
      const int beat = CurrentBeat - back;
      const int positive = BeatLeadPPositive[beat][lead];
      const int negative = BeatLeadPNegative[beat][lead];
      const int amplitude = positive + negative;
      // ComplexWindow counts backwards in time, the beat tables forwards: hence + back here and -
      // back above.
      const int largest_noise = ComplexWindow[kCurrentComplex + back].ComplexLeadActivityMax[lead];

      const bool clear = BeatRR[beat] > Dur650 && BeatLeadPValid[beat][lead] > 0 &&
                         StandsOut(amplitude, BeatLeadAtrialWave[beat][lead], largest_noise) &&
                         BeatLeadActivity[beat][lead] < amplitude;
      const bool alike = std::abs(BeatLeadPQ[beat][lead] - LeadPQ[lead]) < Dur40 &&
                         ArePhasesAlike(LeadPPositiveAmplitude[lead], positive) &&
                         ArePhasesAlike(LeadPNegativeAmplitude[lead], negative);
      // No noise is deducted here. One lead can thus add up to four to ClearPLeads, its own vote
      // included.
      if (clear && alike) VoteForP(amplitude);
    }
  }

  const BeatFindings& findings_;
  const double room_;
  ActivityVotes votes_;
};

bool PWaveHasWon(const ActivityVotes& votes) {
  // Against a train of 5 and an activity excess of 10, a P excess of 18 fails both clauses, while
  // 21 passes the first. Without a train any P excess above 0 will do.
  const bool outweighs_train =
      4 * BeatAtrialTrain[CurrentBeat] < votes.ClearPExcess || 3 * votes.ActivityExcess < votes.ClearPExcess;
  return votes.ClearPLeads >= votes.ActivityLeads && votes.ClearPExcess > votes.ActivityExcess && outweighs_train;
}

/// Per minute, from the intervals of the leads weighted by their amplitudes; 0 = none.
int AtrialWaveRate(const BeatFindings& findings) {
  std::int64_t sum = 0;
  int weight = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const int interval = findings.LeadAtrialInterval[lead];
    // The weight is the P amplitude, so a lead without a P wave has no say, however large its
    // atrial waves are.
    if (LeadNonPWaveAmplitude[lead] <= 0 || interval <= 0 || LeadPAmplitude[lead] <= 0) continue;
    sum += std::int64_t{interval} * LeadPAmplitude[lead];
    weight += LeadPAmplitude[lead];
  }
  const int mean_interval = RoundedMean(sum, weight);
  return mean_interval > 0 ? RoundHalfEven(static_cast<double>(PortionLength2) / mean_interval) : 0;
}

}  // namespace

ActivityVotes VoteOnAtrialActivity(const BeatFindings& findings) {
  Ballot ballot(findings);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadPCandidate[lead] > 0) ballot.CastVote(lead);
  }
  return ballot.Votes();
}

void ConcludeAtrialActivity(const ActivityVotes& votes, const BeatFindings& findings) {
  if (PWaveHasWon(votes)) {
    BeatAtrialWaveSum[CurrentBeat] = 0;
    BeatAtrialTrain[CurrentBeat] = 0;
    return;
  }
  if (BeatAtrialTrain[CurrentBeat] > 1 && findings.AtrialTrainMax > 6) ++AtrialTrainBeatCount;
  if (BeatAtrialWaveSum[CurrentBeat] > 0) BeatAtrialWaveRate[CurrentBeat] = AtrialWaveRate(findings);
}

}  // namespace ecg::atrial
