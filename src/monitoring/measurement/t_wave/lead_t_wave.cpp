#include "monitoring/measurement/t_wave/lead_t_wave.h"

#include "base/rounding.h"
#include "recording/recorder_constants.h"

namespace ecg::t_wave {
namespace {

void ClearSets(QrsComplex& complex, int lead, int element) {
  complex.SetA[lead][element] = 0;
  complex.SetB[lead][element] = 0;
  complex.SetC[lead][element] = 0;
}

}  // namespace

LeadTWave::LeadTWave(int complex_number, int lead_position)
    : number(complex_number),
      lead(lead_position),
      complex(ComplexWindow[number]),
      points(complex.WavePoints[lead]),
      signal(lead),
      onset(complex.Onset),
      next_onset(number == kNewComplex ? kNoPosition : int{ComplexWindow[number - 1].Onset}),
      qrs_end(number == kNewComplex ? points[kQrsEndPoint] : complex.QrsEnd) {}

int LeadTWave::BaselineAt(int position) const {
  const float per_sample = baseline_slope / RateFactor;
  return signal[baseline_point] + RoundHalfEven(per_sample * static_cast<float>(position - baseline_point));
}

int LeadTWave::Deviation3(int position) const {
  return RoundHalfEven(SumOf3(position) * (1.0 / 3) - BaselineAt(position));
}

int LeadTWave::Deviation5(int position) const {
  const int sum = signal[position - 2] + SumOf3(position) + signal[position + 2];
  return RoundHalfEven(sum * 0.2 - BaselineAt(position));
}

Phase& LeadTWave::FirstPhase() {
  if (IsBiphasic()) return positive.position < negative.position ? positive : negative;
  return positive.Exists() ? positive : negative;
}

Phase& LeadTWave::LastPhase() {
  if (IsBiphasic()) return positive.position < negative.position ? negative : positive;
  return FirstPhase();
}

void LeadTWave::ClearElement(int element) { ClearSets(complex, lead, element); }

void LeadTWave::LowerCode(int code) {
  ShortInt& lead_code = complex.LeadCodes[lead];
  if (lead_code > code && lead_code != kSwingLead) lead_code = code;
}

void ClearTPhase(QrsComplex& complex, int lead, int element) {
  ClearSets(complex, lead, element);
  complex.WavePoints[lead][element] = kNoPosition;
}

}  // namespace ecg::t_wave
