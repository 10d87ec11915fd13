#pragma once

#include <cstdint>

namespace ecg::atrial {

// The steps of DecideBeatPQ. The atria start at one moment for all leads, so the leads whose P waves begin together
// form a group, and the strongest group gives the beat its PQ. The other leads are brought into line or lose their say
// (LeadPUsable). Without a group the known P types, or a single lead, have to do.
//
// A lead weighs as much as its P wave stands out from its other waves: LeadPExcess.

/// Longest PQ and P duration that a beat can keep, in samples.
inline constexpr int kLongestStoredPQ = 255;

/// A long wave that is flat may be no more than a wandering baseline. The lead must have a P duration.
double ExcessPer5Ms(int lead);

/// Tells whether half of the lead's P wave lies within that of the beat, or the other way round.
bool OverlapsBeatP(int lead);

/// PQ and P duration of some leads, summed by their weights.
struct WeightedPQ {
  int weight = 0;
  std::int64_t pq_sum = 0;
  std::int64_t duration_sum = 0;

  void Add(int lead, int lead_weight);
  /// The rounded means; 0 without a weight above 0.
  int PQ() const;
  int Duration() const;
};

struct LeadGroups {
  /// Leads with a P wave, and those among them where it stands out and has a credible duration.
  int CandidateLeadCount = 0;
  int MeasuredLeadCount = 0;
  /// The leads that stand out: those whose timing fits a known P type, and the weight of the others.
  int RefFitLeadCount = 0;
  WeightedPQ RefFit;
  int RefMisfitWeight = 0;

  /// Leads that have gathered a group around them; 0 = there is no group.
  int GroupLeadCount = 0;
  /// Of the strongest group.
  int GroupPQ = 0;
  int GroupPDuration = 0;
  /// One of those leads has a P wave with two humps or two phases: others may show only the second.
  bool GroupPNotched = false;
  /// A lead outside the groups, too weak to overrule them, has the timing of a known P type.
  bool contested = false;
};

LeadGroups GroupLeadsByPQ();

/// Looks for the group's P wave in the leads that have found it elsewhere.
void AlignLeadPWithGroup(const LeadGroups& groups);

/// Sets BeatPQ and BeatPDuration; when there is nothing to go by they stay. Tells whether PQ is doubtful.
[[nodiscard]] bool SetBeatPQ(const LeadGroups& groups);

/// A lead more than 60 ms off BeatPQ takes a nearer one of its waves, or loses its say.
void CheckLeadsAgainstBeatPQ();

}  // namespace ecg::atrial
