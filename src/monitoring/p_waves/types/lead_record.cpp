// What is kept of the P wave in each lead, and its direction over all of them.

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/pq/beat_pq.h"
#include "monitoring/p_waves/types/p_phases.h"
#include "monitoring/p_waves/types/p_types.h"
#include "recording/beat_tables.h"

namespace ecg::atrial {
namespace {

constexpr int kNoPhase = -1;
constexpr int kLargestStoredPhase = 125;

bool SinusPIsBiphasic(int lead) {
  const PPhases sinus = PhasesOfType(PReferenceTable[kSinusP], lead);
  return IsKnownPType(kSinusP) && sinus.positive > 2 && sinus.negative > 2;
}

/// Where the sinus P wave has a negative phase of its own, as in V1, such a phase says little.
void AddToShape(int lead, BeatPShape& shape) {
  const auto [positive, negative] = PhasesOfLead(lead);
  shape.PosSum += positive;
  if (SinusPIsBiphasic(lead)) {
    shape.NegSum += RoundHalfEven(negative * 0.4);
    if (negative > 7 && positive < negative * (1.0 / 7)) ++shape.NegativeLeadCount;
  } else {
    shape.NegSum += negative;
    if (negative > 5 && positive < negative * 0.5) ++shape.NegativeLeadCount;
  }
}

/// A wave whose onset was moved can come out with a height below 0: then it has no such phase.
void StoreLead(int lead) {
  for (SmallInt* phase : {&LeadPPositiveAmplitude[lead], &LeadPNegativeAmplitude[lead]}) {
    *phase = LeadPValid[lead] > 0 ? std::clamp<int>(*phase, 0, kLargestStoredPhase) : kNoPhase;
  }
  for (SmallInt* span : {&LeadPQ[lead], &LeadPDuration[lead]}) *span = std::min<int>(*span, kLongestStoredPQ);

  BeatLeadPValid[CurrentBeat][lead] = LeadPValid[lead];
  BeatLeadPNotched[CurrentBeat][lead] = LeadPComposite[lead];
  BeatLeadPPositive[CurrentBeat][lead] = LeadPPositiveAmplitude[lead];
  BeatLeadPNegative[CurrentBeat][lead] = LeadPNegativeAmplitude[lead];
  BeatLeadPQ[CurrentBeat][lead] = LeadPQ[lead];
  BeatLeadPDuration[CurrentBeat][lead] = LeadPDuration[lead];
}

}  // namespace

BeatPShape StoreLeadPWaves() {
  BeatPShape shape;
  int leads = 0;
  int amplitude = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadPValid[lead] > 0) {
      ++leads;
      amplitude += LeadPAmplitude[lead];
      AddToShape(lead, shape);
    }
    StoreLead(lead);
  }
  CurrentComplex().ComplexPLeadCount = leads;
  // Leads that agreed on PQ may have been withdrawn since.
  BeatPAmplitudeSum[CurrentBeat] = std::min<int>(BeatPAmplitudeSum[CurrentBeat], amplitude);
  return shape;
}

}  // namespace ecg::atrial
