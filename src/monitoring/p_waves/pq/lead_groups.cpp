/*
 * Finds leads whose P waves agree in PQ and derives the beat's PQ and P duration from them.
 * GroupLeadsByPQ lets each candidate lead that stands out gather a group around its own PQ, and
 * the strongest group supplies the weighted means. The same pass tallies which leads fit the known
 * P types; HearOutsiders needs that tally complete, so it runs after the loop. The per-lead tables
 * of the beat are only read, and all findings go into the returned LeadGroups.
 */
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/p_waves/pq/beat_pq.h"
#include "recording/lead_limits.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

bool IsCandidate(int lead) {
  return LeadPValid[lead] > 0 && LeadPUsable[lead] > 0 && LeadPQ[lead] > 0 && LeadPQ[lead] < Dur1000 &&
         LeadPAmplitude[lead] > 2;
}

bool HasTimingOfKnownType(int lead) {
  for (const int number : {kSinusP, kLowAtrialP, kOtherAtrialP}) {
    const PReference& type = PReferenceTable[number];
    // The window is lopsided: PQ may fall short of the type's by almost Dur60 but exceed it by
    // less than Dur30. A type without a PQ matches nothing.
    const bool same_pq = type.RefPQ > 0 && LeadPQ[lead] > type.RefPQ - Dur60 && LeadPQ[lead] < type.RefPQ + Dur30;
    const int tolerance = number == kSinusP ? Dur60 : Dur50;
    if (same_pq && std::abs(LeadPDuration[lead] - type.RefLeadPDuration[lead]) < tolerance) return true;
  }
  return false;
}

/// The same question for a lead outside the groups, with more room.
bool IsNearKnownType(int lead) {
  for (const PReference& type : PReferenceTable) {
    const bool same_pq = type.RefPQ > 0 && LeadPQ[lead] > type.RefPQ - Dur60 && LeadPQ[lead] < type.RefPQ + Dur50;
    if (same_pq && LeadPDuration[lead] < type.RefPDuration + Dur50) return true;
  }
  return false;
}

bool CanGatherGroup(int lead) {
  // Duration is tested first because ExcessPer5Ms divides by it. A wave longer than Dur200 must be
  // strong for its length.
  return LeadPDuration[lead] > 0 && (LeadPDuration[lead] <= Dur200 || ExcessPer5Ms(lead) > 0.2);
}

bool CanJoinGroup(int lead) {
  const bool has_p = LeadPUsable[lead] > 0 && LeadPQ[lead] > 0 && LeadPDuration[lead] > 0 && LeadPAmplitude[lead] > 2;
  return has_p && LeadPExcess[lead] > 0 && (LeadPDuration[lead] < Dur175 || ExcessPer5Ms(lead) > 0.35);
}

bool HasTwoPartP(int lead) {
  return LeadPComposite[lead] == 1 || (LeadPPositiveAmplitude[lead] > 0 && LeadPNegativeAmplitude[lead] > 0);
}

struct Group {
  WeightedPQ sums;
  /// Number of leads besides the one that gathered it.
  int partners = 0;
};

/// The leads whose P waves begin within 30 ms of this one's; the further off, the less they weigh.
Group GatherGroup(int lead) {
  Group group;
  group.sums.Add(lead, LeadPExcess[lead]);
  for (int other = 1; other <= LeadCount; ++other) {
    const int distance = std::abs(LeadPQ[lead] - LeadPQ[other]);
    if (other == lead || distance > Dur30 || !CanJoinGroup(other)) continue;
    const int excess = LeadPExcess[other];
    // Up to a distance of 3 a lead counts in full. At Dur30 the factor is down to 0.2, so an
    // excess of 20 adds 4.
    group.sums.Add(other, distance > 3 ? RoundHalfEven(excess * (Dur30 - distance + 1) * 0.2) : excess);
    ++group.partners;
  }
  return group;
}

bool IsStronger(const Group& group, const Group& rival) {
  // More weight wins only with at least as many partners; more partners win even with somewhat
  // less weight. Weight 85 with 3 partners beats 100 with 2, but 79 doesn't. On a tie the earlier
  // group stays.
  return (group.sums.weight > rival.sums.weight && group.partners >= rival.partners) ||
         (group.sums.weight > 0.8 * rival.sums.weight && group.partners > rival.partners);
}

void CountFitWithKnownTypes(int lead, LeadGroups& groups) {
  if (HasTimingOfKnownType(lead)) {
    ++groups.RefFitLeadCount;
    groups.RefFit.Add(lead, LeadPExcess[lead]);
  } else {
    groups.RefMisfitWeight += LeadPExcess[lead];
  }
}

/// With few leads, two of them may agree by chance. A third with a strong P wave at the usual place outweighs them.
void HearOutsiders(const Table<bool, 1, kMaxLeads>& in_group, int last_group_weight, LeadGroups& groups) {
  const bool bare_pair = groups.GroupLeadCount == 2 && groups.CandidateLeadCount > 2 && LeadCount <= 4;
  if (!bare_pair || groups.RefFitLeadCount == 0) return;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (in_group[lead] || LeadPUsable[lead] <= 0 || LeadPQ[lead] <= Dur60) continue;
    // With a last weight of 30, an excess of 17 passes here (30.6) and contests the pair, while 21
    // (31.5 in the next test) dissolves it.
    if (1.8 * LeadPExcess[lead] <= last_group_weight || !IsNearKnownType(lead)) continue;
    if (1.5 * LeadPExcess[lead] > last_group_weight) {
      groups.GroupLeadCount = 0;
    } else {
      groups.contested = true;
    }
  }
}

}  // namespace

double ExcessPer5Ms(int lead) { return static_cast<double>(LeadPExcess[lead]) / LeadPDuration[lead] * RateFactor; }

void WeightedPQ::Add(int lead, int lead_weight) {
  weight += lead_weight;
  // Widened before multiplying, so that the product can't overflow an int.
  pq_sum += std::int64_t{lead_weight} * LeadPQ[lead];
  duration_sum += std::int64_t{lead_weight} * LeadPDuration[lead];
}

int WeightedPQ::PQ() const { return RoundedMean(pq_sum, weight); }
int WeightedPQ::Duration() const { return RoundedMean(duration_sum, weight); }

LeadGroups GroupLeadsByPQ() {
  LeadGroups groups;
  Table<bool, 1, kMaxLeads> in_group{};
  Group strongest;
  int last_group_weight = 0;

  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!IsCandidate(lead)) continue;
    ++groups.CandidateLeadCount;

    const bool stands_out = LeadPAmplitude[lead] > 1.3 * MeanWaveAmplitude[lead];
    if (!stands_out) continue;
    // Counted before the duration test, so a lead that can't gather a group still votes on the
    // types.
    CountFitWithKnownTypes(lead, groups);

    if (!CanGatherGroup(lead)) continue;
    ++groups.MeasuredLeadCount;
    const Group group = GatherGroup(lead);
    last_group_weight = group.sums.weight;

    if (group.partners <= LeadQuorumMin) continue;
    ++groups.GroupLeadCount;
    // Marks only leads whose own group is large enough; one that merely joined another's group
    // still counts as an outsider.
    in_group[lead] = true;
    if (HasTwoPartP(lead)) groups.GroupPNotched = true;
    if (IsStronger(group, strongest)) strongest = group;
  }

  HearOutsiders(in_group, last_group_weight, groups);
  // Filled in even when HearOutsiders has set GroupLeadCount to 0.
  groups.GroupPQ = strongest.sums.PQ();
  groups.GroupPDuration = strongest.sums.Duration();
  return groups;
}

}  // namespace ecg::atrial
