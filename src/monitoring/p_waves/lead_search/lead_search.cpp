/*
 * Runs the search stages for one lead in a fixed order, since each works on the wave list and lead
 * entries left by the one before; a lead without waves stops after the first.
 */
#include "monitoring/p_waves/lead_search/lead_search.h"

#include "monitoring/p_waves/p_wave_analysis.h"

namespace ecg::atrial {

void SearchLeadWaves(int lead) {
  const lead_search::SearchedLead searched(lead);
  LeadPValid[lead] = 1;
  lead_search::CollectWaves(searched);
  if (WaveCount[lead] == 0) return;

  lead_search::RefineWaveBounds(searched);
  lead_search::MergeAndMeasureWaves(searched);
  // Saved before ChooseMainWaves, whose noise check counts further waves into the running figures.
  SavedAmplitudeSum[lead] = WaveAmplitudeSum[lead];
  SavedAmplitudeCount[lead] = WaveAmplitudeCount[lead];
  SavedMaxAmplitude[lead] = MaxWaveAmplitude[lead];
  ChooseMainWaves(lead, lead_search::RankCandidates(searched));
}

void ChooseMainWaves(int lead, MainWaveCandidates candidates) {
  const lead_search::SearchedLead searched(lead);
  const MainWaveCandidates parts = lead_search::ComposePWave(searched, candidates);
  if (lead_search::MeasureMainWaves(searched, parts)) lead_search::CheckLeadWaveNoise(searched, parts);
}

}  // namespace ecg::atrial
