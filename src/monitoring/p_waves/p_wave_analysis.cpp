#include "monitoring/p_waves/p_wave_analysis.h"

#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/lead_waves.h"

namespace ecg {
namespace {

bool SomeLeadLostItsP() {
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (atrial::LeadPCandidate[lead] > 0 && atrial::LeadPValid[lead] == 0) return true;
  }
  return false;
}

}  // namespace

void AnalyzeComplexPWaves() {
  using namespace atrial;

  BeatFindings findings;
  StartBeat(findings);
  if (!PlaceSearchSegment()) return;
  SearchWavesOfAllLeads();
  if (!CheckLimbLeads()) return;
  ScreenLeadPWaves();

  const PerLead LeadPQSaved = LeadPQ;
  DecideBeatPQ(findings);
  AnalyzeAtrialActivity(findings);
  SettlePQConsensus(findings);
  RecordExtraAtrialWave(findings);
  CompareWithRecentPWaves();
  WithdrawDisturbedLeads();

  // A lead that has turned out to be unreliable may have pulled the others to its PQ.
  if (SomeLeadLostItsP()) {
    for (int lead = 1; lead <= LeadCount; ++lead) LeadPQ[lead] = LeadPQSaved[lead];
    DecideBeatPQ(findings);
  }

  ConcludePWave(findings);
}

}  // namespace ecg
