#pragma once

#include <gtest/gtest.h>

#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/p_waves/analysis_phases.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/types/p_phases.h"
#include "monitoring/p_waves/types/type_learning.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "support/rule_cases.h"

namespace ecg::atrial::by_hand {

// The P waves of a beat as the search would leave them, filled in by hand: 75 beats a minute and a PQ of 160 ms.

inline constexpr int kOnset = 1000;
inline BeatFindings findings;

inline void SetLeadP(int lead, PPhases phases, int pq = 40) {
  LeadPValid[lead] = LeadPUsable[lead] = LeadPCandidate[lead] = 1;
  LeadPPositiveAmplitude[lead] = phases.positive;
  LeadPNegativeAmplitude[lead] = phases.negative;
  LeadPAmplitude[lead] = LeadPExcess[lead] = phases.Swing();
  LeadPQ[lead] = pq;
  LeadPDuration[lead] = 24;
}

/// The same P wave in all leads.
inline void SetBeatP(PPhases phases, int pq = 40) {
  for (int lead = 1; lead <= LeadCount; ++lead) SetLeadP(lead, phases, pq);
  BeatPQ[CurrentBeat] = pq;
  BeatPDuration[CurrentBeat] = 24;
}

inline void SetKnownType(int number, PPhases phases) {
  PReference& type = PReferenceTable[number];
  type.RefPQ = 40;
  type.RefPDuration = 24;
  type.RefLeadValid.Fill(1);
  type.RefLeadPDuration.Fill(24);
  type.RefPositive.Fill(phases.positive);
  type.RefNegative.Fill(phases.negative);
  type.RefPositiveMean.Fill(phases.positive);
  type.RefNegativeMean.Fill(phases.negative);
  type.RefSwing.Fill(phases.Swing());
  type.RefPositiveExtreme = type.RefPositiveMid = type.RefPositive;
  type.RefNegativeExtreme = type.RefNegativeMid = type.RefNegative;
  SumUpPhases(type);
  PReferenceCopy[number] = type;
}

/// Three leads, and a sinus P wave of 1.2 mm as the only type. The beat has such a P wave; those before it have none.
inline void StartSinusBeat() {
  ResetRecordedData();
  Recorder250Hz = 1;
  PacientInfo.LeadsCount = 3;
  SetupAnalysisConstants();
  OnlineMode = 2;
  ReferenceRR = 200;
  SetBeatCount(11);
  for (int number = kCurrentComplex; number <= kSecondPreviousComplex; ++number) {
    QrsComplex& complex = ComplexWindow[number];
    complex.RR = 200;
    complex.Onset = kOnset - 200 * (number - kCurrentComplex);
    complex.MatchStatus = kCurrentFormMatch;
    complex.LeadCodes.Fill(kCleanLead);
  }
  BeatOnset[CurrentBeat] = kOnset;
  SegmentOrigin = kOnset - 100;
  SegmentEnd = kOnset - 2;
  SetKnownType(kSinusP, {12, 0});
  SetBeatP({12, 0});
  findings = {};
  findings.LeadRowDistanceRatio.Fill(1.0F);
}

}  // namespace ecg::atrial::by_hand
