#pragma once

#include <gtest/gtest.h>

#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/pacing_windows.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "recording/start_references.h"
#include "recording/working_files.h"
#include "support/rule_cases.h"

namespace ecg::driver {

// Tables filled by hand for the rules of the driver: a test spoils a steady rhythm in the one way that it is about.

/// Gives a lead a QRS with a top and a bottom.
inline void ShapeLead(QrsDescriptor& qrs, int lead, int top, int bottom) {
  qrs.SetA[lead][kTopElement] = qrs.SetA[lead][kRElement] = top;
  qrs.SetA[lead][kBottomElement] = qrs.SetA[lead][kSElement] = bottom;
  qrs.SetA[lead][kSwingElement] = top + bottom;
}

inline void ShapeAllLeads(QrsDescriptor& qrs, int top, int bottom) {
  for (int lead = 1; lead <= LeadCount; ++lead) ShapeLead(qrs, lead, top, bottom);
}

/// Places the complexes behind complex 4, which starts at 1000: the intervals before complexes 3, 2, 1 and 0.
inline void SpaceComplexes(std::initializer_list<int> intervals) {
  int onset = 1000;
  int number = kSecondPreviousComplex;
  const auto place = [&](int interval) {
    QrsComplex& complex = ComplexWindow[number--];
    complex.RR = interval;
    complex.Onset = complex.ReferencePoint = onset;
    complex.AbsoluteOnset = complex.AbsoluteReference = onset;
    complex.QrsEnd = onset + 22;
    complex.TEnd = onset + 100;
    for (WavePointTable& points : complex.WavePoints) {
      points[kOnsetPoint] = onset;
      points[kRPoint] = points[kTopPoint] = onset + 8;
      points[kSPoint] = points[kBottomPoint] = onset + 15;
      points[kQrsEndPoint] = onset + 22;
      points[kTEndPoint] = onset + 100;
    }
  };
  place(200);
  for (const int interval : intervals) {
    onset += interval;
    place(interval);
  }
}

/// Sets the complex's comparison with the main form, in sum and in every lead.
inline void SetMatch(int number, int status, int similarity, int difference) {
  QrsComplex& complex = ComplexWindow[number];
  complex.MatchStatus = status;
  FormMatchRecord& match = complex.FormMatches[kMainForm];
  match.Similarity = similarity;
  match.Difference = difference;
  match.LeadSimilarity.Fill(similarity / LeadCount);
  match.LeadDifference.Fill(difference / LeadCount);
  if (number <= kPreviousComplex) ComplexScoreMargins[number] = match.Margin();
}

inline void MakeFormless(int number) { SetMatch(number, kNoFormMatch, 10 * LeadCount, 150 * LeadCount); }

/// Twenty beats of an adult at 75 a minute, with a QT of 100 samples: all clean, and all of the main form. The signal
/// itself is empty.
inline void StartSteadyWindow(int lead_count = 3) {
  ResetRecordedData();
  Recorder250Hz = 1;
  PacientInfo.LeadsCount = lead_count;
  SetupAnalysisConstants();
  OnlineMode = 2;
  WindowNumber = 1;
  PatientAge = 50;
  ReferenceRR = MeanRR = 200;
  CurrentQt = TrackedQt = MonitorExpectedQt = 100;
  PacingIntervalMin = Dur125;
  PacingIntervalMax = Dur450;
  CurrentPReference().RefPQ = 40;
  CurrentPReference().RefSwing.Fill(12);
  CurrentPReference().RefPositive.Fill(12);
  SetBeatCount(20);

  const auto describe = [](QrsDescriptor& qrs) {
    ShapeAllLeads(qrs, 110, 40);
    for (int lead = 1; lead <= LeadCount; ++lead) {
      qrs.SetB[lead][kQrsEndElement] = 22;
      qrs.SetC[lead][kSwingElement] = 7;
    }
    qrs.Measures[kQrsMeasure] = 22;
    qrs.Measures[kQtMeasure] = 100;
  };
  describe(FormTable[kMainForm]);
  FormTable[kMainForm].ComplexCount = 20;
  for (int number = kNewComplex; number <= kSecondPreviousComplex; ++number) {
    describe(ComplexWindow[number]);
    ComplexWindow[number].LeadCodes.Fill(kCleanLead);
    SetMatch(number, kCurrentFormMatch, 200 * LeadCount, 10 * LeadCount);
  }
  SpaceComplexes({200, 200, 200, 200});
}

}  // namespace ecg::driver
