#pragma once

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/p_reference.h"
#include "support/hand_filled_window.h"

namespace ecg::atrial::listed_beat {

// A beat whose waves are drawn and listed by hand, as the search would leave them.

/// A triangle on a baseline of 0 that begins so many samples before the QRS.
struct Hump {
  int distance;
  int duration;
  int amplitude;
};

/// The patient has 75 beats a minute and a QT of 360 ms; the beat under analysis ends an interval of its own.
inline void StartBeatAfter(int rr, int lead_count = 3) {
  StartEmptyWindow(lead_count);
  SetIntervals({200, 200, 200, 200, rr, 200, 200});
  ReferenceRR = 200;
  CurrentQt = MonitorExpectedQt = 90;
  PreviousComplex().QrsEnd = PreviousComplex().Onset + 22;
  PreviousComplex().TEnd = PreviousComplex().Onset + 90;
  CurrentComplex().LeadCodes.Fill(kCleanLead);
  SegmentStart = SegmentOrigin = PreviousComplex().TEnd;
  SegmentEnd = CurrentComplex().Onset - 2;
}

inline LeadWave Draw(int lead, const Hump& hump) {
  LeadWave wave{};
  wave.WavePolarity = hump.amplitude > 0 ? 1 : -1;
  wave.WaveOnset = CurrentComplex().Onset - hump.distance;
  wave.WavePeak = wave.WaveOnset + hump.duration / 2;
  wave.WaveEnd = wave.WaveOnset + hump.duration;
  wave.WaveAmplitude = hump.amplitude;
  wave.WaveOnsetDistance = hump.distance;
  DrawIntoWindow(lead, {{wave.WaveOnset, 0}, {wave.WavePeak, hump.amplitude}, {wave.WaveEnd, 0}});
  return wave;
}

/// Draws the waves of a lead, the latest first, and makes one of them its P wave.
inline void ListWaves(int lead, const std::vector<Hump>& humps, int p_wave = 1) {
  for (const Hump& hump : humps) {
    LeadWaveLists[lead][++WaveCount[lead]] = Draw(lead, hump);
    if (CurrentComplex().Onset - hump.distance + hump.duration > SegmentOrigin) ++SegmentWaveCount[lead];
  }
  const Hump& p = humps[p_wave - 1];
  MainWaveFirst[lead] = p_wave;
  LeadPValid[lead] = LeadPCandidate[lead] = LeadPUsable[lead] = 1;
  LeadPQ[lead] = p.distance;
  LeadPDuration[lead] = p.duration;
  LeadPPositiveAmplitude[lead] = std::max(p.amplitude, 0);
  LeadPNegativeAmplitude[lead] = std::max(-p.amplitude, 0);
  LeadPExcess[lead] = LeadPAmplitude[lead] = std::abs(p.amplitude);
}

/// Makes an upright wave the sinus P wave of all leads.
inline void KnowSinusP(const Hump& p) {
  PReference& type = PReferenceTable[kSinusP];
  type.RefPQ = p.distance;
  type.RefPDuration = p.duration;
  type.RefLeadValid.Fill(1);
  type.RefPositive.Fill(p.amplitude);
  type.RefSwing.Fill(p.amplitude);
  type.RefLeadPDuration.Fill(p.duration);
}

}  // namespace ecg::atrial::listed_beat
