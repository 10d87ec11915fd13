#include "monitoring/p_waves/lead_search/wave_statistics.h"

#include <cstdlib>

#include "base/comparisons.h"
#include "base/saturation.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/p_waves/p_wave_analysis.h"

namespace ecg::atrial {
namespace {

void AddUpToLimit(SmallInt& sum, int size) { sum = Saturated16(sum + size); }

/// Tells whether a wave that begins `distance` before the QRS counts against the P wave. The earliest wave of the
/// segment and those before it may belong to the T wave: they only count near the usual P onset.
bool IsInAnalysisZone(int distance, bool follows_earliest_wave) {
  return distance < Dur500 && (follows_earliest_wave || distance < CurrentPReference().RefPQ + Dur100);
}

/// Tells whether it begins where the P wave of the present rhythm lies.
bool IsInReferencePZone(int distance, int margin) {
  const PReference& reference = CurrentPReference();
  return distance > reference.RefPQ - reference.RefPDuration - margin && distance < reference.RefPQ + margin;
}

bool IsNearChosenPWave(int lead, int onset, int end) {
  const int first = MainWaveFirst[lead];
  return first > 0 && onset >= LeadWaveLists[lead][first].WaveOnset - Dur75 && end <= MainWaveEnd + Dur75;
}

}  // namespace

namespace lead_search {

void AddWaveSize(int lead, int size) {
  AddUpToLimit(WaveAmplitudeSum[lead], size);
  RaiseTo(MaxWaveAmplitude[lead], size);
}

void CountWave(int lead, int size) {
  AddWaveSize(lead, size);
  ++WaveAmplitudeCount[lead];
}

void AddToPZone(int lead, int size) {
  AddUpToLimit(PZoneAmplitudeSum[lead], size);
  RaiseTo(PZoneMaxAmplitude[lead], size);
}

void AddWaveAmplitude(const SearchedLead& searched, int wave, int amplitude) {
  const int size = std::abs(amplitude);
  const int distance = searched.qrs_onset - searched.waves[wave].WaveOnset;
  if (!IsInAnalysisZone(distance, wave < searched.segment_wave_count)) return;
  CountWave(searched.lead, size);
  if (IsInReferencePZone(distance, Dur50)) RaiseTo(PZoneMaxAmplitude[searched.lead], size);
}

}  // namespace lead_search

void LeadWindowAmplitudes(int lead, int onset, int end, int amplitude) {
  // So soon after the T wave it may be a U wave.
  if (onset <= SegmentOrigin + Dur100) return;

  const int size = std::abs(amplitude);
  if (2 * size > LeadPAmplitude[lead] || size > 3) AllWaveAmplitudeSum[lead] += size;
  RaiseTo(AllWaveMaxAmplitude[lead], size);

  const int distance = CurrentComplex().Onset - onset;
  const int earliest = SegmentWaveCount[lead];
  if (!IsInAnalysisZone(distance, earliest > 0 && LeadWaveLists[lead][earliest].WavePeak < onset)) return;
  lead_search::CountWave(lead, size);
  if (IsInReferencePZone(distance, Dur75) || IsNearChosenPWave(lead, onset, end)) lead_search::AddToPZone(lead, size);
}

}  // namespace ecg::atrial
