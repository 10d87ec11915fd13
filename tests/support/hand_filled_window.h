#pragma once

#include <cstddef>
#include <vector>

#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "recording/beat_tables.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"
#include "support/pulses.h"

namespace ecg {

// For tests of single steps of the monitoring, on a window that they fill themselves.

/// Starts the monitoring of an adult at 250 Hz, without signal, beats or forms.
inline void StartEmptyWindow(int lead_count) {
  ResetRecordedData();
  Recorder250Hz = 1;
  PacientInfo.LeadsCount = lead_count;
  PatientAge = 40;
  SetupAnalysisConstants();
  OnlineMode = 2;
}

/// Draws straight lines between the corners into a lead of the signal window.
inline void DrawIntoWindow(int lead, const std::vector<Corner>& corners) {
  DrawLines(PortionSignalWindow[lead], corners);
}

/// Gives a lead of a complex a clean QRS of R and S, in the signal and in its wave points.
inline void DrawRs(QrsComplex& complex, int lead, int onset, int top, int bottom, int end) {
  DrawIntoWindow(lead, {{onset, 0}, {top, 100}, {bottom, -40}, {end, 0}});
  WavePointTable& points = complex.WavePoints[lead];
  points[kOnsetPoint] = onset;
  points[kRPoint] = points[kTopPoint] = top;
  points[kSPoint] = points[kBottomPoint] = bottom;
  points[kQrsEndPoint] = end;
  complex.SetA[lead][kRElement] = complex.SetA[lead][kTopElement] = 100;
  complex.SetA[lead][kSElement] = complex.SetA[lead][kBottomElement] = 40;
  complex.SetA[lead][kSwingElement] = 140;
  complex.SetB[lead][kQrsEndElement] = end - onset;
  complex.LeadCodes[lead] = kCleanLead;
}

/// Sets up the beats that end these intervals, the first being beat 1 and the last the candidate: the one before the
/// last two is under analysis. Classes and marks stay as they are.
inline void SetIntervals(const std::vector<int>& intervals) {
  SetBeatCount(static_cast<int>(intervals.size()) - 1);
  int beat = 0;
  int onset = 0;
  for (const int interval : intervals) {
    onset += interval;
    BeatRR[++beat] = interval;
    BeatOnset[beat] = onset;
    if (NextBeat - beat > kSecondPreviousComplex) continue;
    QrsComplex& complex = ComplexWindow[NextBeat - beat];
    complex.RR = interval;
    complex.AbsoluteOnset = onset;
    complex.Onset = onset - WindowOffset;
  }
}

}  // namespace ecg
