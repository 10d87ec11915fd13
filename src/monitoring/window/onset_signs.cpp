/*
 * Compares one lead's signal and wave points with the current form and the sinus P reference, to
 * tell a real Q wave from the last limb of a P wave. Nothing is changed here.
 */
#include "monitoring/window/onset_signs.h"

#include <cstdlib>

#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/p_reference.h"
#include "monitoring/window_samples.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::beat_window {

bool HasUsualQWaveAt(const QrsComplex& complex, int lead, int position) {
  // The limits are exclusive: a mean of 20 accepts 11 to 29, and a mean of 0 accepts nothing.
  const auto is_usual = [](int value, int mean) { return std::abs(mean - value) < 0.5 * mean; };
  const FormRecord& form = FormTable[CurrentForm];
  const int trough = complex.WavePoints[lead][kQPoint];
  return IsPosition(trough) && std::abs(trough - position) <= 2 &&
         is_usual(complex.SetA[lead][kQElement], form.SetA[lead][kQElement]) &&
         is_usual(complex.SetB[lead][kQElement], form.SetB[lead][kQElement]);
}

bool SinusPEndsWithin(int gap) {
  const PReference& p_wave = PReferenceTable[kSinusP];
  return p_wave.RefPQ < Dur150 && p_wave.RefPQ - gap < p_wave.RefPDuration;
}

bool RisesLikeP(int lead, int position, double height) {
  const WindowLead signal(lead);
  // A rise over either span is enough, so slow P waves count too.
  return signal[position] - signal[position - Dur60] > height || signal[position] - signal[position - Dur100] > height;
}

}  // namespace ecg::beat_window
