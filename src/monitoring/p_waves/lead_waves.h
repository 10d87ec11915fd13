#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "monitoring/qrs_descriptor.h"
#include "recording/lead_list.h"

namespace ecg::atrial {

// What the search for the waves before the QRS shares with the analysis that weighs them. It belongs to the beat under
// analysis. Leads are positions in LeadList, positions are those of the signal window, distances and durations are in
// samples, amplitudes in signal units. Where nothing else is said, 0 means that there is none.

using PerLead = Table<SmallInt, 1, kMaxLeads>;

// ---- Where the search looks

/// End of the previous beat's T wave; from there, or later, the lead that was prepared last is searched up to just
/// before the QRS.
RECORDED(SmallInt) SegmentOrigin;
RECORDED(SmallInt) SegmentStart;
RECORDED(SmallInt) SegmentEnd;
/// Slope from the start to the end of the lead's segment, per 5 ms.
RECORDED(Table<Single, 1, kMaxLeads>) SegmentBaselineSlope;
/// Longest RefPQ of the P types.
RECORDED(SmallInt) MaxReferencePQ;
/// Where the atrial rhythm lets expect its next wave.
RECORDED(WindowPosition) ExpectedPPosition;

// ---- The waves of each lead

inline constexpr int kMaxLeadWaves = 50;

struct LeadWave {
  /// 1 = a maximum, -1 = a minimum.
  SmallInt WavePolarity;
  SmallInt WaveOnset;
  SmallInt WaveEnd;
  SmallInt WavePeak;
  /// Signed, against the line from onset to end; 0 when the peak lies on the wrong side of it.
  SmallInt WaveAmplitude;
  /// From its onset to that of the QRS.
  SmallInt WaveOnsetDistance;

  // These three stay at their number when waves are removed.

  /// The smaller flank; only of waves that were examined as candidates.
  SmallInt WaveHeight;
  /// 1 = it was merged from several waves.
  SmallInt WaveMergedFlag;
  /// 1 = it is lopsided, or steep and short; only of waves that were examined as candidates.
  SmallInt WaveIrregularFlag;
};

/// [lead][wave], backwards in time: wave 1 is the one nearest to the QRS.
RECORDED(Table<LeadWave, 1, kMaxLeads, 1, kMaxLeadWaves>) LeadWaveLists;
/// Number of waves, and of those among them that lie in the segment.
RECORDED(PerLead) WaveCount;
RECORDED(PerLead) SegmentWaveCount;

// ---- The P wave of each lead

/// Its earliest wave, and its latest one when it has more than one.
RECORDED(PerLead) MainWaveFirst;
RECORDED(PerLead) MainWaveLast;
/// 1 = nothing speaks against the lead. Only LeadPAmplitude tells whether it has a P wave.
RECORDED(PerLead) LeadPValid;
/// Height of the positive phase, depth of the negative one, and both together.
RECORDED(PerLead) LeadPPositiveAmplitude;
RECORDED(PerLead) LeadPNegativeAmplitude;
RECORDED(PerLead) LeadPAmplitude;
/// LeadPAmplitude less MeanWaveAmplitude.
RECORDED(PerLead) LeadPExcess;
RECORDED(PerLead) LeadPQ;
RECORDED(PerLead) LeadPDuration;
/// 1 = it has two humps, or was merged from several waves.
RECORDED(PerLead) LeadPComposite;
/// End and direction (1 or -1) of the P wave that was measured last, in whichever lead.
RECORDED(SmallInt) MainWaveEnd;
RECORDED(SmallInt) MainPolarity;

/// Leaves the lead without amplitudes, PQ and P duration.
inline void ClearLeadPMeasures(int lead) {
  LeadPPositiveAmplitude[lead] = 0;
  LeadPNegativeAmplitude[lead] = 0;
  LeadPAmplitude[lead] = 0;
  LeadPQ[lead] = 0;
  LeadPDuration[lead] = 0;
}

// ---- The other waves of each lead, by their size

/// Those that count against the P wave: sum, number, mean and mean distance. The largest is MaxWaveAmplitude.
RECORDED(PerLead) WaveAmplitudeSum;
RECORDED(PerLead) WaveAmplitudeCount;
RECORDED(PerLead) MeanWaveAmplitude;
RECORDED(PerLead) MeanWaveSpacing;
/// Sum, number and largest one before the P wave was chosen: a second choice starts from them again.
RECORDED(PerLead) SavedAmplitudeSum;
RECORDED(PerLead) SavedAmplitudeCount;
RECORDED(PerLead) SavedMaxAmplitude;
/// Those near the place of the P wave.
RECORDED(PerLead) PZoneAmplitudeSum;
RECORDED(PerLead) PZoneMaxAmplitude;
/// All activity between the T wave and the QRS.
RECORDED(Table<Integer, 1, kMaxLeads>) AllWaveAmplitudeSum;
RECORDED(Table<Integer, 1, kMaxLeads>) AllWaveMaxAmplitude;
/// Amplitude of the waves of flutter or fibrillation, and the number of waves (3 or more) of a regular train of them.
RECORDED(PerLead) LeadNonPWaveAmplitude;
RECORDED(PerLead) LeadAtrialTrain;

// ---- What the analysis makes of the leads

/// LeadPValid after the tests of the slopes, or 1 with a train of waves; and whether the lead still has a say on PQ.
RECORDED(PerLead) LeadPCandidate;
RECORDED(PerLead) LeadPUsable;
/// The P type that the lead matches. A lead that isn't examined keeps that of an earlier beat.
RECORDED(PerLead) LeadPRefMatch;
/// LeadPAmplitude summed over the leads that agree on the beat's PQ.
RECORDED(SmallInt) AgreeingPAmplitudeSum;
/// 1 = the P wave is like that of one beat or of two beats before: [beats back][lead], and by the vote of the leads.
RECORDED(Table<Integer, 1, 2, 1, kMaxLeads>) LeadPSimilar;
RECORDED(Table<Byte, 1, 2>) PAlikeRecent;

// ---- The search

/// Lists the waves of a lead between SegmentStart and SegmentEnd, and chooses its P wave.
void SearchLeadWaves(int lead);

/// The waves that could be the P wave of a lead: their numbers in its list (0 = none), and their WaveAmplitude.
struct MainWaveCandidates {
  int BestPositiveWave = 0;
  int BestPositiveAmplitude = 0;
  int SecondPositiveWave = 0;
  int SecondPositiveAmplitude = 0;
  int BestNegativeWave = 0;
  int BestNegativeAmplitude = 0;
};

/// Chooses the P wave of a lead among the candidates and measures it; clears LeadPValid when the other waves make it
/// doubtful.
void ChooseMainWaves(int lead, MainWaveCandidates candidates);

/// Counts a wave that is not the P wave into the sums and maxima of the lead, as far as its place calls for that.
void LeadWindowAmplitudes(int lead, int onset, int end, int amplitude);

}  // namespace ecg::atrial
