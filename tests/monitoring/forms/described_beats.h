/*
 * Builds schematic input for the form tests. StartMonitoring sets up leads and rhythm, then
 * PutComplex and PutForm write a Shape into the global ComplexWindow and FormTable.
 * StartMonitoring has to come first, because Describe fills leads 1 to LeadCount. The returned
 * references let a test alter single values afterwards.
 */
#pragma once

#include <algorithm>
#include <array>

#include "monitoring/beat_numbers.h"
#include "monitoring/complex_window.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/forms/form_terms.h"
#include "recording/lead_limits.h"
#include "recording/monitoring_result.h"
#include "recording/patient_info.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"
#include "support/monitored_leads.h"

// Complexes and forms that are given by their description, the same in every lead.
namespace ecg::described_beats {

// Waves left out of the braces are 0 and count as absent. Sizes carry no sign, even for Q, S and
// S', but the T wave does.
struct Shape {
  /// Q, R, S, R' and S'.
  std::array<int, 5> waves;
  int width = 20;
  int t_wave = 0;
};

inline constexpr Shape kNormal{{10, 120, 30}, 20, 30};
inline constexpr Shape kBlocked{{0, 60, 40, 110}, 36, -30};
inline constexpr Shape kEctopic{{0, 20, 220}, 40, 80};
inline constexpr Shape kOtherEctopic{{0, 400, 0}, 44, -120};

/// A monitoring at 250 Hz and 75 beats a minute, with beat 9 under analysis.
inline void StartMonitoring(int lead_count = 3) {
  StartLeadsAt250Hz(lead_count);
  SetBeatCount(10);
  // 200 samples at 250 Hz last 0.8 s, which makes 75 beats a minute.
  ReferenceRR = 200;
  TrackedQt = 100;
  CurrentQt = 100;
  MonitorExpectedQt = 100;
  for (QrsComplex& complex : ComplexWindow) complex.RR = 200;
}

// Resets the descriptor part alone, so a complex or form keeps its other fields, such as RR or the
// match status, from before.
inline void Describe(QrsDescriptor& descriptor, const Shape& shape) {
  const auto [q, r, s, second_r, second_s] = shape.waves;
  const int top = std::max(r, second_r);
  const int bottom = std::max({q, s, second_s});
  descriptor = {};
  for (int lead = 1; lead <= LeadCount; ++lead) {
    // An absent wave keeps 0 in all three sets, instead of a width without a size.
    const auto set = [&](int element, int a, int b, int c) {
      if (a != 0) qrs_forms::SetValues(descriptor, lead, element, {a, b, c});
    };
    for (int wave = kQElement; wave <= kSecondSElement; ++wave) set(wave, shape.waves[wave - 1], 5, 4);
    set(kFirstTElement, shape.t_wave, 70, 40);
    set(kSwingElement, top + bottom, 30, 5);
    set(kTopElement, top, 8, 4);
    set(kBottomElement, bottom, 13, 4);
    // Written directly, because the level at the QRS end is 0 and the helper above would drop the
    // width along with it.
    descriptor.SetB[lead][kQrsEndElement] = shape.width;
  }
  descriptor.Measures[kQrsMeasure] = shape.width;
  descriptor.Measures[kQtMeasure] = 100;
}

inline QrsComplex& PutComplex(int place, const Shape& shape) {
  QrsComplex& complex = ComplexWindow[place];
  Describe(complex, shape);
  // Place 0 is the newest; each further place lies one RR of 200 samples earlier.
  complex.Onset = 2000 - 200 * place;
  complex.LeadCodes.Fill(kCleanLead);
  complex.MeasureWeights.Fill(1.0F);
  for (WavePointTable& points : complex.WavePoints) {
    points[kOnsetPoint] = complex.Onset;
    points[kTEndPoint] = complex.Onset + 100;
  }
  return complex;
}

inline FormRecord& PutForm(int number, const Shape& shape, int count = 10) {
  FormRecord& form = FormTable[number];
  Describe(form, shape);
  form.ComplexCount = count;
  form.FormLeadCodes.Fill(kUsableFormLead);
  form.LeadComplexCounts.Fill(count);
  // Forms 0 and -1 do not raise this number. A higher form raises it to its own number, even if
  // forms below it are empty.
  MonitoringResult.FormsInUse = std::max<int>(MonitoringResult.FormsInUse, number);
  return form;
}

/// Sets A, B and C of an element in lead 1.
using Values = std::array<int, 3>;
inline Values InFirstLead(const QrsDescriptor& descriptor, int element) {
  const auto [a, b, c] = qrs_forms::ValuesOf(descriptor, 1, element);
  return {a, b, c};
}

}  // namespace ecg::described_beats
