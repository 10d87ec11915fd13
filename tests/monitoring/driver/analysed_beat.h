#pragma once

#include <gtest/gtest.h>

#include <initializer_list>

#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/classification/reference_rr.h"
#include "monitoring/complex_window.h"
#include "monitoring/driver/pass_state.h"
#include "monitoring/driver/stages.h"
#include "monitoring/forms/form_table.h"
#include "recording/lead_limits.h"
#include "recording/patient_info.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "recording/working_files.h"

namespace ecg::driver::analysed_beat {

// The tables as the later stages of a pass meet them, filled by hand; the signal is flat.

/// Absolute onset of the beat under analysis.
inline constexpr int kOnset = 5000;

/// The intervals before complexes 4, 3, 2 (the beat's own), 1 and 0, in the order of time.
struct FiveIntervals {
  int samples[5]{200, 200, 200, 200, 200};
};

/// Places complexes and beats at these intervals around the beat under analysis.
inline void SetIntervals(const FiveIntervals& intervals) {
  int onset = kOnset - intervals.samples[0] - intervals.samples[1] - intervals.samples[2];
  for (int place = kSecondPreviousComplex; place >= kNewComplex; --place) {
    QrsComplex& complex = ComplexWindow[place];
    complex.RR = intervals.samples[kSecondPreviousComplex - place];
    onset += complex.RR;
    complex.Onset = complex.AbsoluteOnset = onset;
    complex.ReferencePoint = complex.AbsoluteReference = onset + 10;
    complex.QrsEnd = onset + 20;
    complex.TEnd = onset + 90;
    if (const int beat = BeatOfComplex(place); beat >= 1 && beat <= BeatCount) {
      BeatOnset[beat] = onset;
      BeatQrsEnd[beat] = onset + 20;
      BeatRR[beat] = complex.RR;
    }
  }
}

/// The classes of the latest beats, up to the one under analysis.
inline void SetClasses(std::initializer_list<int> classes) {
  int beat = CurrentBeat - static_cast<int>(classes.size());
  for (const int beat_class : classes) BeatClasses[++beat] = beat_class;
}

inline void DescribeUsualQrs(QrsDescriptor& qrs) {
  qrs.Measures[kQrsMeasure] = 20;
  qrs.Measures[kQtMeasure] = 90;
  for (int lead = 1; lead <= LeadCount; ++lead) qrs.SetA[lead][kSwingElement] = 100;
}

/// A monitoring of 12 good leads with normal beats, 75 a minute.
inline void StartSteadyRhythm(int beat_count = 10) {
  ResetRecordedData();
  Recorder250Hz = 1;
  PacientInfo.LeadsCount = kMaxLeads;
  SetupAnalysisConstants();
  OnlineMode = 2;
  WindowNumber = 1;
  ReferenceRR = MeanRR = 200;
  TrackedQt = CurrentQt = MonitorExpectedQt = 90;
  AlternateForm = kChangedForm;
  SetBeatCount(beat_count);
  SetIntervals({});
  DescribeUsualQrs(FormTable[kMainForm]);
  for (int place = kNewComplex; place <= kSecondPreviousComplex; ++place) {
    DescribeUsualQrs(ComplexWindow[place]);
    ComplexWindow[place].LeadCodes.Fill(kCleanLead);
    ComplexWindow[place].MatchStatus = kCurrentFormMatch;
  }
}

}  // namespace ecg::driver::analysed_beat
