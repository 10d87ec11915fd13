#pragma once

#include "monitoring/classification/beat_terms.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/window_samples.h"

namespace ecg::classifier {

// A lead can differ from the main form because the heart was excited in another way, or because the signal is
// disturbed. ComputeFormFeatures tells the two apart, lead by lead: it looks at what goes on around the complex
// (lead_surroundings.cpp), scores the deviation from the form (lead_deviation.cpp), grades how little the complex looks
// like a heartbeat (lead_disturbance.cpp), and counts the leads of each kind (form_features.cpp).
//
// The steps enter deflections into the noise of the complex and correct some of its values. Later steps read these, so
// their order counts.

/// One lead of the beat under analysis, and of the form that it is compared with.
struct LeadView {
  LeadView(int lead_position, int form_number) : lead(lead_position), form(form_number) {}

  int Swing() const { return amplitudes[kSwingElement]; }
  int FormSwing() const { return form_amplitudes[kSwingElement]; }
  /// From the highest to the lowest point of the QRS.
  int Height() const { return amplitudes[kTopElement] + amplitudes[kBottomElement]; }
  int Onset() const { return points[kOnsetPoint]; }
  int QrsEnd() const { return points[kQrsEndPoint]; }
  int QrsWidth() const { return CurrentComplex().SetB[lead][kQrsEndElement]; }
  int Code() const { return CurrentComplex().LeadCodes[lead]; }
  int PSwing() const { return CurrentPReference().RefSwing[lead]; }

  int NoiseMaxNear() const { return CurrentComplex().ComplexNoiseMaxNear[lead]; }
  int NoiseMaxMid() const { return CurrentComplex().ComplexNoiseMaxMid[lead]; }
  int NoiseSumNear() const { return CurrentComplex().ComplexNoiseSumNear[lead]; }
  int NoiseSumMid() const { return CurrentComplex().ComplexNoiseSumMid[lead]; }
  /// The largest stray deflection in the interval before the beat, and in that behind it.
  int DeflectionBefore() const { return CurrentComplex().ComplexLargestDeflection[lead]; }
  int DeflectionBehind() const { return LatestComplex().ComplexLargestDeflection[lead]; }

  const int lead;
  const int form;
  const WindowLead signal{lead};
  const WavePointTable& points = CurrentComplex().WavePoints[lead];
  const LeadElements& amplitudes = CurrentComplex().SetA[lead];
  const LeadElements& widths = CurrentComplex().SetC[lead];
  const LeadElements& form_amplitudes = FormTable[form].SetA[lead];
};

/// What goes on around the complex.
struct LeadSurroundings {
  /// How much the baseline moves, 0..5.
  float drift = 0;
  /// Grade of the waves between QRS and end of T that are no T wave, and of `level_shift`.
  int extra_waves = 0;
  /// How far the most distinct wave there stands out within 40 ms to both sides.
  int largest_wave = 0;
  /// Between the onset and the end of the QRS.
  int level_shift = 0;
};

/// Enters large waves behind the QRS into the noise of the complex.
LeadSurroundings ExamineSurroundings(const LeadView& view);

/// How far the lead departs from the form, in the grades of FormMatchRecord: 1 is a distinct difference.
struct LeadDeviation {
  /// Amplitudes: the largest swing, the upward and the downward waves, and T.
  float swing = 0;
  float upward = 0;
  float downward = 0;
  float t_wave = 0;
  /// The QRS and its main waves are wider (0 or more) or narrower (0 or less).
  float widening = 0;
  float narrowing = 0;
  /// Of the main wave that has widened most.
  float peak_widening = 0;
  /// The QRS as a whole is shorter.
  bool qrs_is_shorter = false;

  float QrsAmplitudes() const { return swing + upward + downward; }
};

/// In a noisy lead all scores are scaled down, the drift of `surroundings` too. Among atrial waves the widths of small
/// QRS waves mean nothing: their grades are cleared in the match record of the complex.
LeadDeviation ScoreDeviation(const LeadView& view, LeadSurroundings& surroundings);

struct LeadDisturbance {
  /// Above 2 the lead looks disturbed rather than changed.
  float total = 0;
  /// T is missing, too short or drowned in other waves.
  bool poor_repolarization = false;
};

/// Needs a QRS onset and an end behind it. Enters a step before the onset into the noise of the complex, and takes the
/// next P wave out of its T amplitudes.
LeadDisturbance GradeDisturbance(const LeadView& view, const LeadSurroundings& surroundings, float narrowing);

}  // namespace ecg::classifier
