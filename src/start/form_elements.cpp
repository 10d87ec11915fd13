/*
 * Writes the QRS, T and P values of one lead into the current form and the current P type. The
 * swing is measured in the signal of the marked cycles, while the other waves come from
 * measurements that were converted before. Amplitudes, durations and widths lie in SetA, SetB and
 * SetC under the same lead position and element. CountMeansInHistograms() reads them back from
 * there, so it has to run after they are set.
 */
#include "start/form_elements.h"

#include <algorithm>

#include "monitoring/forms/form_table.h"
#include "monitoring/p_waves/p_reference.h"
#include "record_analysis/cycle_parameters.h"
#include "recording/record_signal.h"

namespace ecg::start_pass {

// Depths are stored as positive numbers and become negative here. With a height of 40 and a depth
// of 15, a negative polarity gives -15, then 40; polarity 0 with upright set gives 40 and no
// second phase.
TPhases PhasesOfT(const WaveSizes& waves, int polarity, bool upright) {
  if (polarity > 0) return {waves.positive_t, -waves.negative_t};
  if (polarity < 0) return {-waves.negative_t, waves.positive_t};
  return {upright ? waves.positive_t : -waves.negative_t, 0};
}

Downstrokes SeedSwing(int position, const CycleMarks& marks, int mark) {
  constexpr int kLongestDownstroke = 25;
  const int lead = LeadList[position];
  int count = 0;
  // The start value is also a ceiling: if each downstroke takes longer than 25 samples, 25 is
  // stored.
  int shortest = kLongestDownstroke;
  int fall_sum = 0;
  int polarity_sum = 0;
  for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
    if (marks[cycle] != mark || !HasDownstroke(lead, cycle)) continue;
    const int peak = QrsPointTable[kRPeak][lead][cycle];
    const int trough = QrsPointTable[kTroughAfterR][lead][cycle];
    ++count;
    shortest = std::min(shortest, trough - peak);
    fall_sum += RecordSignal[lead][peak] - RecordSignal[lead][trough];
    polarity_sum += CycleTPolarity[lead][cycle];
  }

  FormRecord& form = FormTable[CurrentForm];
  const int fall = RoundedMean(fall_sum, count);
  form.SetA[position][kSwingElement] = fall;
  // Without a marked downstroke only the swing amplitude has been written; slope, width,
  // histograms and the usability of the lead stay as they were.
  if (count == 0) return {};

  // The mean fall is divided by the shortest duration, not by the mean one. Peak and trough at the
  // same sample would divide by zero, hence the slope of 0.
  const float duration = static_cast<float>(shortest) * RateFactorLow;
  const int slope = shortest > 0 ? RoundHalfEven(static_cast<float>(fall) / duration) : 0;
  form.SetB[position][kSwingElement] = slope;
  form.SetC[position][kSwingElement] = shortest;
  AddToFormHistograms(CurrentForm, position, kSwingElement, fall, slope, shortest);
  form.FormLeadCodes[position] = fall > 0 ? kUsableFormLead : kUnusableFormLead;
  return {.count = count, .t_polarity = RoundedMean(polarity_sum, count)};
}

void SeedRAndS(int position, const WaveSizes& waves) {
  const auto seed = [position](int element, int amplitude, int width) {
    // Only the amplitude is kept in the form; the width goes to the histogram alone.
    FormTable[CurrentForm].SetA[position][element] = amplitude;
    AddToFormHistograms(CurrentForm, position, element, amplitude, 0, width);
  };
  if (waves.split) {  // nothing tells which of two waves the widths belong to
    seed(kRElement, waves.first_r, 0);
    seed(kSElement, waves.first_s, 0);
    seed(kSecondRElement, waves.second_r, 0);
    seed(kSecondSElement, waves.second_s, 0);
  } else {
    seed(kRElement, waves.r, waves.r_width);
    seed(kSElement, waves.s, waves.s_width);
  }
}

void CountMeansInHistograms(int position) {
  const LeadElements& amplitudes = FormTable[CurrentForm].SetA[position];
  const LeadElements& durations = FormTable[CurrentForm].SetB[position];
  const LeadElements& widths = FormTable[CurrentForm].SetC[position];
  for (const int element : {kTopElement, kBottomElement}) {
    AddToFormHistograms(CurrentForm, position, element, amplitudes[element], 0, widths[element]);
  }
  AddToFormHistograms(CurrentForm, position, kQElement, amplitudes[kQElement], durations[kQElement], widths[kQElement]);
  for (const int element : {kFirstTElement, kSecondTElement}) {
    AddToFormHistograms(CurrentForm, position, element, amplitudes[element], 0, 0);
  }
}

void SeedPWave(int position) {
  constexpr int kAlwaysNotched = 10;
  const int lead = LeadList[position];
  const auto& parameters = EcgResult.Parameters[lead];
  PReference& type = CurrentPReference();
  type.RefPositiveMean[position] = 10.0F * parameters[EcgParameter::kPositiveP];
  type.RefNegativeMean[position] = 10.0F * parameters[EcgParameter::kNegativeP];
  type.RefPositive[position] = RoundHalfEven(type.RefPositiveMean[position]);
  type.RefNegative[position] = RoundHalfEven(type.RefNegativeMean[position]);
  // The swing adds the rounded values: means of 1.2 and 0.4 become 1 and 0, so it is 1, although
  // their sum of 1.6 would round to 2.
  type.RefSwing[position] = type.RefPositive[position] + type.RefNegative[position];
  type.RefLeadPDuration[position] = ToSamples(parameters[EcgParameter::kPDuration]);
  type.RefLeadValid[position] = 1;
  if (EcgResult.LeadCodes[lead][EcgLeadCode::kNotchedP] == WaveCode::kTwoHumps) {
    type.RefNotchVotes[position] = kAlwaysNotched;
  }
}

}  // namespace ecg::start_pass
