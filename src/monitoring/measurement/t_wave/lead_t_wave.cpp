/*
 * Ties the T wave state of one lead to its entry in the complex window: complex and points are
 * references, so what the steps write through them lands there directly.
 */
#include "monitoring/measurement/t_wave/lead_t_wave.h"

namespace ecg::t_wave {
namespace {

void ClearSets(QrsComplex& complex, int lead, int element) {
  complex.SetA[lead][element] = 0;
  complex.SetB[lead][element] = 0;
  complex.SetC[lead][element] = 0;
}

}  // namespace

// Initialisers build on earlier members, so their order of declaration matters. The following
// complex has the lower index: for number 2 it is 1.
LeadTWave::LeadTWave(int complex_number, int lead_position)
    : number(complex_number),
      lead(lead_position),
      complex(ComplexWindow[number]),
      points(complex.WavePoints[lead]),
      signal(lead),
      onset(complex.Onset),
      next_onset(number == kNewComplex ? kNoPosition : int{ComplexWindow[number - 1].Onset}),
      qrs_end(number == kNewComplex ? points[kQrsEndPoint] : complex.QrsEnd) {}

// Without any phase this yields the negative one, with amplitude 0.
Phase& LeadTWave::FirstPhase() {
  if (IsBiphasic()) return positive.position < negative.position ? positive : negative;
  return positive.Exists() ? positive : negative;
}

Phase& LeadTWave::LastPhase() {
  if (IsBiphasic()) return positive.position < negative.position ? negative : positive;
  return FirstPhase();
}

// The wave point stays, unlike in ClearTPhase.
void LeadTWave::ClearElement(int element) { ClearSets(complex, lead, element); }

void LeadTWave::LowerCode(int code) {
  ShortInt& lead_code = complex.LeadCodes[lead];
  if (lead_code > code && lead_code != kSwingLead) lead_code = code;
}

// `element` also indexes the wave points, so both numberings must agree for T.
void ClearTPhase(QrsComplex& complex, int lead, int element) {
  ClearSets(complex, lead, element);
  complex.WavePoints[lead][element] = kNoPosition;
}

}  // namespace ecg::t_wave
