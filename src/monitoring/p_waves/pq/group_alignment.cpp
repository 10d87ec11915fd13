/*
 * Brings the usable leads whose P wave begins at another moment than the group's into line with
 * it. AlignLeadPWithGroup picks at most one remedy per lead, by where the peaks of its main waves
 * lie relative to the group's onset. The remedies rewrite the lead's own measures and leave BeatPQ
 * alone; a lead that none of them suits stays as it is. CheckLeadsAgainstBeatPQ judges the outcome
 * later, so nothing is compared again here.
 */
#include <algorithm>
#include <cstdlib>
#include <optional>

#include "base/rounding.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/p_waves/p_wave_analysis.h"
#include "monitoring/p_waves/pq/beat_pq.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"

namespace ecg::atrial {
namespace {

/// The side that shows a P wave of two parts may be a little further ahead of the other.
bool AgreesWithGroup(int lead, const LeadGroups& groups) {
  // Above 0 the lead begins before the group. At 40 ms ahead it agrees only if its own P wave is
  // composite, at 40 ms behind only if the group's is notched.
  const int ahead = LeadPQ[lead] - groups.GroupPQ;
  const bool earlier_has_two_parts = ahead > 0 ? LeadPComposite[lead] == 1 : groups.GroupPNotched;
  return std::abs(ahead) < (earlier_has_two_parts ? Dur50 : Dur30);
}

/// The first part of what was taken for the P wave lies before it.
void KeepSecondPart(int lead) {
  const LeadWave& wave = LeadWaveLists[lead][MainWaveLast[lead]];
  MainWaveFirst[lead] = MainWaveLast[lead];
  MainWaveLast[lead] = 0;
  LeadPQ[lead] = wave.WaveOnsetDistance;
  LeadPDuration[lead] = wave.WaveEnd - wave.WaveOnset;
  // A single wave has one phase: an amplitude of -8 gives a positive part of 0, a negative part of
  // 8 and a total of 8.
  LeadPPositiveAmplitude[lead] = std::max<int>(wave.WaveAmplitude, 0);
  LeadPNegativeAmplitude[lead] = std::max(-wave.WaveAmplitude, 0);
  LeadPAmplitude[lead] = std::abs(wave.WaveAmplitude);
}

/// Where the signal bends most towards the peak of the wave, from just before the group's onset on.
std::optional<int> FindFoot(int lead, const LeadWave& wave, int group_onset) {
  const WindowLead signal(lead);
  // The sign turns a bend towards the peak positive for upright and inverted waves alike. Only
  // such bends can beat the starting value of 0, and of equal ones the earliest stays.
  const int direction = (wave.WaveAmplitude > 0) - (wave.WaveAmplitude < 0);
  std::optional<int> foot;
  int sharpest = 0;
  // The search ends Dur20 before the peak. When the peak follows the group's onset too closely the
  // loop doesn't run, and there is no foot.
  for (int position = group_onset - 5; position <= wave.WavePeak - Dur20; ++position) {
    const int bend = direction * signal.Curvature(position);
    if (bend <= sharpest) continue;
    sharpest = bend;
    foot = position;
  }
  return foot;
}

/// The wave is the right one, but its onset has slid down the baseline.
void MoveOnsetToFoot(int lead, int group_onset) {
  LeadWave& wave = LeadWaveLists[lead][MainWaveFirst[lead]];
  const std::optional<int> foot = FindFoot(lead, wave, group_onset);
  // Without a foot there is no onset to move to, so the lead loses its say and its measures stay
  // as they were.
  if (!foot) {
    LeadPUsable[lead] = 0;
    return;
  }
  const WindowLead signal(lead);
  // With 12 at the peak, 2 at the foot and 4 at the end, the height is 9. For an inverted wave it
  // comes out negative and is stored as a depth without a sign.
  const int height = RoundHalfEven(0.5 * (2 * signal[wave.WavePeak] - signal[*foot] - signal[wave.WaveEnd]));
  if (wave.WaveAmplitude > 0) {
    LeadPPositiveAmplitude[lead] = height;
  } else {
    LeadPNegativeAmplitude[lead] = -height;
  }
  LeadPAmplitude[lead] = LeadPPositiveAmplitude[lead] + LeadPNegativeAmplitude[lead];
  // This needs the old onset, so it has to come before WaveOnset is overwritten: moving from 100
  // to 108 shortens a duration of 30 to 22.
  LeadPDuration[lead] -= *foot - wave.WaveOnset;
  LeadPQ[lead] = CurrentComplex().Onset - *foot;
  wave.WaveOnset = *foot;
}

// Measured against the sinus type even when the present rhythm has another. While that type is
// unknown, no lead is made to choose again.
bool ContradictsSinusPQ(int lead) {
  const int sinus_pq = PReferenceTable[kSinusP].RefPQ;
  return sinus_pq > 0 && std::abs(LeadPQ[lead] - sinus_pq) > Dur50;
}

MainWaveCandidates WavesWithinGroupP(int lead, const LeadGroups& groups) {
  // A position in the signal window: with the QRS at 200, a PQ of 40 and a duration of 20, the P
  // wave ends at 180.
  const int group_end = CurrentComplex().Onset - groups.GroupPQ + groups.GroupPDuration;
  MainWaveCandidates candidates;
  for (int number = 1; number <= SegmentWaveCount[lead]; ++number) {
    const LeadWave& wave = LeadWaveLists[lead][number];
    if (wave.WaveOnsetDistance > kLongestStoredPQ) break;
    if (wave.WaveOnsetDistance >= groups.GroupPQ + Dur30 || wave.WaveEnd >= group_end + Dur30) continue;

    const int amplitude = wave.WaveAmplitude;
    // With 5 as the best so far, a 9 pushes it into second place, and a 7 then replaces it there.
    // Of the negative waves only the deepest is kept.
    if (amplitude >= candidates.BestPositiveAmplitude) {
      candidates.SecondPositiveWave = candidates.BestPositiveWave;
      candidates.SecondPositiveAmplitude = candidates.BestPositiveAmplitude;
      candidates.BestPositiveWave = number;
      candidates.BestPositiveAmplitude = amplitude;
    } else if (amplitude > candidates.SecondPositiveAmplitude) {
      candidates.SecondPositiveWave = number;
      candidates.SecondPositiveAmplitude = amplitude;
    } else if (amplitude < candidates.BestNegativeAmplitude) {
      candidates.BestNegativeWave = number;
      candidates.BestNegativeAmplitude = amplitude;
    }
  }
  return candidates;
}

void ChoosePWaveAgain(int lead, const LeadGroups& groups) {
  // What the previous choice left behind has to go before ChooseMainWaves runs; the sums and the
  // maximum return to their saved values instead of 0.
  ClearLeadPMeasures(lead);
  LeadNonPWaveAmplitude[lead] = 0;
  LeadAtrialTrain[lead] = 0;
  LeadPComposite[lead] = 0;
  MainWaveFirst[lead] = 0;
  MainWaveLast[lead] = 0;
  WaveAmplitudeSum[lead] = SavedAmplitudeSum[lead];
  WaveAmplitudeCount[lead] = SavedAmplitudeCount[lead];
  MaxWaveAmplitude[lead] = SavedMaxAmplitude[lead];
  ChooseMainWaves(lead, WavesWithinGroupP(lead, groups));
}

}  // namespace

void AlignLeadPWithGroup(const LeadGroups& groups) {
  const int group_onset = CurrentComplex().Onset - groups.GroupPQ;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadPUsable[lead] <= 0 || AgreesWithGroup(lead, groups)) continue;

    const auto peak = [lead](int wave) -> int { return LeadWaveLists[lead][wave].WavePeak; };
    const int first = MainWaveFirst[lead];
    const int last = MainWaveLast[lead];
    const bool begins_early = first > 0 && LeadPQ[lead] > groups.GroupPQ;
    // With the group's onset at 100, peaks at 90 and 115 mean that only the second part belongs to
    // the group's P wave. A first peak at 110 means that the wave is right and merely starts too
    // early.
    if (begins_early && last > 0 && peak(first) < group_onset && group_onset < peak(last)) {
      KeepSecondPart(lead);
    } else if (begins_early && peak(first) > group_onset) {
      MoveOnsetToFoot(lead, group_onset);
    } else if (ContradictsSinusPQ(lead)) {
      ChoosePWaveAgain(lead, groups);
    }
  }
}

}  // namespace ecg::atrial
