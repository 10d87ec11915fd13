#pragma once

#include <vector>

#include "monitoring/classification/reference_rr.h"
#include "monitoring/forms/form_table.h"
#include "support/hand_filled_window.h"

namespace ecg {

/// Starts a window whose complexes end these intervals (see SetIntervals) and are all clean beats of the main form: a
/// QRS of 80 ms and a QT of 360 ms. ReferenceRR is 800 ms, and has just been set.
inline void StartCleanBeats(int lead_count, const std::vector<int>& intervals) {
  StartEmptyWindow(lead_count);
  SetIntervals(intervals);
  for (int place = kSecondPreviousComplex; place >= kNewComplex; --place) {
    QrsComplex& complex = ComplexWindow[place];
    const int onset = complex.Onset;
    complex.QrsEnd = onset + 20;
    complex.TEnd = onset + 90;
    complex.Measures[kQrsMeasure] = 20;
    complex.Measures[kQtMeasure] = 90;
    complex.MatchStatus = kCurrentFormMatch;
    complex.FormMatches[kMainForm].Similarity = 100 * lead_count;
    for (int lead = 1; lead <= lead_count; ++lead) {
      DrawRs(complex, lead, onset, onset + 8, onset + 14, onset + 20);
      DrawIntoWindow(lead, {{onset + 40, 0}, {onset + 65, 30}, {onset + 90, 0}});
      complex.SetA[lead][kFirstTElement] = 30;
      complex.WavePoints[lead][kFirstTPoint] = onset + 65;
      complex.WavePoints[lead][kTEndPoint] = onset + 90;
    }
  }
  static_cast<QrsDescriptor&>(FormTable[kMainForm]) = CurrentComplex();
  FormTable[kMainForm].ComplexCount = 100;
  AlternateForm = kChangedForm;
  ReferenceRR = 200;
  MeanRR = 200;
  ReferenceRRPosition = CurrentComplex().AbsoluteOnset;
  TrackedQt = 90;
  CurrentQt = 90;
  MonitorExpectedQt = 100;
  NormalRateLimit = 100;
  TimingFactor = 1.0F;
}

/// Lets the comparison with the main form find a lead of the beat under analysis wider, and of other amplitudes.
inline void GradeLeadAsChanged(int lead) {
  FormMatchRecord& match = CurrentComplex().FormMatches[kMainForm];
  for (const int element : {kSwingElement, kTopElement, kFirstTElement}) match.AmplitudeGrades[lead][element] = 2;
  match.PositionGrades[lead][kQrsEndElement] = 3;
}

}  // namespace ecg
