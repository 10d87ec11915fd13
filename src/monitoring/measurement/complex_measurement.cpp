/*
 * Measures the ST segment, T and U wave of one complex lead by lead, and keeps levels, distances
 * from the onset and durations in its SetA, SetB and SetC. In each selected lead the old T phases
 * are cleared and a window is placed before the searches run; their results are stored only when T
 * has an end, and implausible elements are then removed. An unfit lead only has its code lowered,
 * whereas an unfit complex ends the whole run.
 */
#include "monitoring/measurement/complex_measurement.h"

#include <cstdlib>

#include "base/rounding.h"
#include "base/saturation.h"
#include "monitoring/measurement/t_wave/lead_t_wave.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

using t_wave::LeadTWave;

// With a min_code of 0 or less only leads marked for remeasurement pass; a positive one ignores
// the mark.
bool IsSelected(const QrsComplex& complex, int lead, int min_code) {
  return (complex.RemeasureLead[lead] == 1 || min_code > 0) && complex.LeadCodes[lead] > min_code &&
         IsPosition(complex.WavePoints[lead][kOnsetPoint]);
}

/// Stores a point with its level and its distance against the lead's onset.
void StoreLandmark(LeadTWave& t, int element, int position) {
  const int onset = t.points[kOnsetPoint];
  t.points[element] = position;
  t.complex.SetA[t.lead][element] = t.signal[position] - t.signal[onset];
  t.complex.SetB[t.lead][element] = position - onset;
}

void StoreStSegment(LeadTWave& t, int qrs_end) {
  const int length = t.t_onset - qrs_end;
  const int rise = t.signal[t.t_onset] - t.signal[qrs_end];
  StoreLandmark(t, kStElement, t.t_onset);
  t.complex.SetC[t.lead][kStElement] = length;
  // The caller makes sure that length is positive. A rise of 6 over 20 samples gives 3, times
  // RateFactor.
  t.complex.SetC[t.lead][kQrsEndElement] = Saturated16(RoundHalfEven(10.0 * rise / length * RateFactor));
}

/// Where the signal is back on the baseline between the two phases.
int PhaseBoundary(const LeadTWave& t) {
  const int sign = t.complex.SetA[t.lead][kFirstTElement] < 1 ? -1 : 1;
  const SlopingLine baseline = t.Baseline();
  // Starting two samples behind the first peak and stopping two before the second gives a boundary
  // even if the signal never returns to the baseline.
  int x = t.points[kFirstTPoint] + 2;
  while (x < t.points[kSecondTPoint] - 2 && sign * (t.signal[x] - baseline.At(x)) >= 1) ++x;
  return x;
}

void StoreBoundsOfT(LeadTWave& t) {
  const int qrs_end = t.points[kQrsEndPoint];
  const bool has_st_segment = t.t_onset > qrs_end;
  StoreLandmark(t, kTEndElement, t.t_end);
  if (has_st_segment) StoreStSegment(t, qrs_end);
  if (t.points[kFirstTPoint] <= qrs_end) return;

  LeadElements& durations = t.complex.SetC[t.lead];
  const int begin = has_st_segment ? t.t_onset : qrs_end;
  if (t.points[kSecondTPoint] > qrs_end) {
    const int boundary = PhaseBoundary(t);
    // With begin 40, boundary 70 and end 95 the phases last 30 and 25.
    durations[kFirstTElement] = boundary - begin;
    durations[kSecondTElement] = t.t_end - boundary;
  } else {
    durations[kFirstTElement] = t.t_end - begin;
  }
}

void ClearImplausibleElements(LeadTWave& t) {
  constexpr int kLargestAmplitude = 400;
  for (int element = kQrsEndElement; element <= kUElement; ++element) {
    const int amplitude = t.complex.SetA[t.lead][element];
    const int distance = t.complex.SetB[t.lead][element];
    const bool is_wave = element == kFirstTElement || element == kSecondTElement || element == kUElement;
    // A level of 0 is valid for the ST segment or the end of T, but means that a wave is absent.
    if (distance < 1 || distance > Dur750 || (is_wave && amplitude == 0)) {
      t.ClearElement(element);
    } else if (std::abs(amplitude) > kLargestAmplitude) {
      t.ClearElement(element);
      t.LowerCode(kUnsteadyLead);
    }
  }
}

/// Only the phases of T are measured afresh: ST segment, end of T and U wave stay where nothing new is found.
void MeasureInWindow(LeadTWave& t) {
  FindPhases(t);
  FindTEnd(t);
  MeasureUWave(t);
  FindTOnset(t);
  if (IsPosition(t.t_end)) StoreBoundsOfT(t);
  // Also needed without an end of T, because elements kept from before are checked too.
  ClearImplausibleElements(t);
}

}  // namespace

void MeasureComplexLeads(int complex, int min_code) {
  QrsComplex& measured = ComplexWindow[complex];
  if (!IsPosition(measured.Onset - Dur20)) return;

  int qt_allowance = t_wave::QtAllowance(complex);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (!IsSelected(measured, lead, min_code)) continue;
    t_wave::ClearTPhase(measured, lead, kFirstTElement);
    t_wave::ClearTPhase(measured, lead, kSecondTElement);

    LeadTWave t(complex, lead);
    switch (PlaceWindow(t, qt_allowance)) {
      case t_wave::WindowOutcome::kPlaced:
        MeasureInWindow(t);
        break;
      case t_wave::WindowOutcome::kLeadUnfit:
        t.LowerCode(kGoodLead);
        break;
      case t_wave::WindowOutcome::kComplexUnfit:
        // Leads already measured keep their new values, but ChooseComplexQt isn't reached.
        return;
    }
  }
  t_wave::ChooseComplexQt(measured, min_code, qt_allowance);
}

}  // namespace ecg
