#pragma once

#include "monitoring/p_waves/lead_search/searched_lead.h"
#include "monitoring/p_waves/lead_waves.h"

// The P wave of one lead (SearchLeadWaves and ChooseMainWaves of lead_waves.h). The signal is scanned backwards from
// the QRS of the beat under analysis to the QRS before it and cut into waves. Their bounds are moved to the feet of
// their flanks, notched waves are merged, and the strongest waves become candidates. Up to three of these make the P
// wave, which is measured and weighed against the other waves. What is left behind are the lead's entries in
// lead_waves.h.
//
// The stages, in their order:
namespace ecg::atrial::lead_search {

/// Lists the waves with rough bounds: sets WaveCount and SegmentWaveCount, which are 0 before.
void CollectWaves(const SearchedLead& searched);
/// Places the onsets and ends of one wave or more; takes the rest of a T wave out of SegmentWaveCount.
void RefineWaveBounds(const SearchedLead& searched);
/// Joins the humps of notched waves, removes ripples, and sets WaveAmplitude and WaveOnsetDistance. Clears LeadPValid
/// when two separate humps stand where the P wave should.
void MergeAndMeasureWaves(const SearchedLead& searched);
/// Ranks the waves of the segment that could be the P wave; sets their WaveHeight and WaveIrregularFlag.
MainWaveCandidates RankCandidates(const SearchedLead& searched);

/// Sets MainWaveFirst, MainWaveLast, LeadPComposite and LeadPPositiveAmplitude, which are 0 before. Returns the
/// candidates that have become a part of the P wave.
MainWaveCandidates ComposePWave(const SearchedLead& searched, const MainWaveCandidates& candidates);
/// Sets the amplitudes, PQ, duration, direction and end of the P wave. False when there is none, or one too large.
[[nodiscard]] bool MeasureMainWaves(const SearchedLead& searched, const MainWaveCandidates& parts);
/// Counts the other waves, and clears LeadPValid when the P wave may be just one more of them.
void CheckLeadWaveNoise(const SearchedLead& searched, const MainWaveCandidates& parts);

/// Tells whether a wave (1, 2, ...) is one of the three.
inline bool IsAmong(int wave, const MainWaveCandidates& candidates) {
  return wave == candidates.BestPositiveWave || wave == candidates.SecondPositiveWave ||
         wave == candidates.BestNegativeWave;
}

}  // namespace ecg::atrial::lead_search
