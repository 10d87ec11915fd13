/*
 * Builds an artificial rhythm in the global beat tables, the complex window and the signal window.
 * StartRhythm comes first; tests then put their waves on top and override single references, which
 * an earlier override wouldn't survive.
 */
#pragma once

#include <cmath>
#include <numbers>

#include "monitoring/beat_numbers.h"
#include "monitoring/detection/drawn_window.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/beat_tables.h"
#include "recording/monitoring_result.h"
#include "support/monitored_leads.h"

namespace ecg::drawn_rhythm {

using drawn_window::Draw;

// In samples at 250 Hz: an RR of 1 second, a QRS of 80 ms and a QT of 400 ms.
inline constexpr int kRR = 250;
inline constexpr int kQrs = 20;
inline constexpr int kQt = 100;
inline constexpr int kBeat = 20;
/// Of the beat under analysis.
inline constexpr int kOnset = 6000;

/// Adds a round wave to a lead.
inline void DrawWave(int lead, int from, int to, int height) {
  for (int i = from; i <= to; ++i) {
    // The squared sine is 0 at both ends and 1 in the middle, so the wave joins the signal without
    // a step. From 0 to 40 with a height of 40, sample 10 gets 20. `to` must exceed `from`, or
    // this divides by zero.
    const double sine = std::sin(std::numbers::pi * (i - from) / (to - from));
    PortionSignalWindow[lead][i] += std::lround(height * sine * sine);
  }
}

/// A rhythm of 60 beats a minute in clean leads, with beat kBeat under analysis. The window shows its QRS complexes,
/// but neither P nor T waves.
inline void StartRhythm(int lead_count, int onset = kOnset) {
  StartLeadsAt250Hz(lead_count);
  ReferenceRR = kRR;
  TrackedQt = MonitorExpectedQt = CurrentQt = kQt;
  WaveOffsets[kQrsDuration] = FormTable[kMainForm].Measures[kQrsMeasure] = kQrs;
  FormTable[kMainForm].Measures[kQtMeasure] = kQt;
  CurrentPReference().RefPQ = 40;
  MonitoringResult.AverageQrsMinAgree = 3;

  SetBeatCount(kBeat + 1);
  for (int beat = 1; beat <= BeatCount; ++beat) {
    BeatOnset[beat] = onset + (beat - kBeat) * kRR;
    BeatQrsEnd[beat] = BeatOnset[beat] + kQrs;
    BeatTEnd[beat] = BeatOnset[beat] + kQt;
    BeatRR[beat] = kRR;
  }
  // Complex numbers grow backwards in time: the one below kCurrentComplex begins kRR later, the
  // one above it kRR earlier.
  for (int number = kNewComplex; number <= kSecondPreviousComplex; ++number) {
    QrsComplex& complex = ComplexWindow[number];
    complex.Onset = onset + (kCurrentComplex - number) * kRR;
    complex.QrsEnd = complex.Onset + kQrs;
    complex.TEnd = complex.Onset + kQt;
    complex.RR = kRR;
    complex.MatchStatus = kCurrentFormMatch;
    for (int lead = 1; lead <= lead_count; ++lead) {
      complex.LeadCodes[lead] = kCleanLead;
      complex.WavePoints[lead][kOnsetPoint] = complex.Onset;
      complex.WavePoints[lead][kQrsEndPoint] = complex.QrsEnd;
      complex.SetB[lead][kQrsEndElement] = kQrs;
      drawn_window::DrawQrs(lead, complex.Onset);
    }
  }
}

}  // namespace ecg::drawn_rhythm
