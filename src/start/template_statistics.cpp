/*
 * Turns the single cycles that carry one mark into the measures, wave elements and histograms of
 * the form CurrentForm. Measures over the whole record come first. Then each lead passes through
 * its accepted cycles, the swing, the QRS duration, the wave means, the P wave and last the
 * histograms. CycleParameters is indexed by lead number, the form by the position in LeadList.
 */
#include "start/template_statistics.h"

#include <vector>

#include "monitoring/forms/form_table.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/measurement/qt_interval.h"
#include "recording/processing_options.h"
#include "recording/record_signal.h"
#include "start/form_elements.h"

namespace ecg::start_pass {
namespace {

// Averages over each marked cycle, whether or not the leads accept it. Without such a cycle the
// form keeps its measures and its ComplexCount.
void SeedMeasures(const CycleMarks& marks, int mark) {
  int count = 0;
  float qrs_sum = 0.0F;
  float qt_sum = 0.0F;
  for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
    if (marks[cycle] != mark) continue;
    ++count;
    qrs_sum += CycleQrsDuration[kRestPass][cycle];
    qt_sum += CycleQt[kRestPass][cycle];
  }
  if (count == 0) return;
  FormRecord& form = FormTable[CurrentForm];
  form.Measures[kQrsMeasure] = RoundHalfEven(qrs_sum / static_cast<float>(count));
  form.Measures[kQtMeasure] = RoundHalfEven(qt_sum / static_cast<float>(count));
  form.ComplexCount = count;
}

std::vector<int> CyclesOfLead(int lead, const CycleMarks& marks, int mark) {
  std::vector<int> cycles;
  for (int cycle = 1; cycle <= RecordCycleCount; ++cycle) {
    if (marks[cycle] == mark && IsAcceptedIn(lead, cycle)) cycles.push_back(cycle);
  }
  return cycles;
}

/// In samples of the recorder; there is at least one cycle.
int MeanQrsDuration(int lead, const std::vector<int>& cycles) {
  float seconds = 0.0F;
  for (const int cycle : cycles) seconds += CycleParameters[lead][cycle][EcgParameter::kQrs];
  // The sum becomes samples before the division, so rounding happens once, on the mean.
  return RoundHalfEven(seconds * kSamplesPerSecond * RateFactorLow / static_cast<float>(cycles.size()));
}

/// Q, T and the extremes of the QRS become means. R and S in their order are those of the last cycle: only their
/// histograms know all.
void SeedWaves(int position, const std::vector<int>& cycles, int t_polarity) {
  struct {
    int q, q_duration, r, r_width, s, s_width, first_t, second_t;
  } sum{};
  for (const int cycle : cycles) {
    const auto& parameters = CycleParameters[LeadList[position]][cycle];
    const WaveSizes waves(parameters);
    SeedRAndS(position, waves);
    // T counts as upright only where the positive part is strictly larger; equal parts give false.
    const bool upright = parameters[EcgParameter::kPositiveT] > parameters[EcgParameter::kNegativeT];
    const TPhases t_phases = PhasesOfT(waves, t_polarity, upright);
    sum.q += waves.q;
    sum.q_duration += waves.q_duration;
    sum.r += waves.r;
    sum.r_width += waves.r_width;
    sum.s += waves.s;
    sum.s_width += waves.s_width;
    sum.first_t += t_phases.first;
    sum.second_t += t_phases.second;
  }

  // RoundedMean gives 0 for no cycles, so a lead that accepts none gets zeros here.
  const auto mean = [&cycles](int total) { return RoundedMean(total, static_cast<int>(cycles.size())); };
  FormRecord& form = FormTable[CurrentForm];
  form.SetA[position][kQElement] = mean(sum.q);
  form.SetB[position][kQElement] = mean(sum.q_duration);
  // Halves the mean that is already rounded: durations of 21 samples over 4 cycles give 5, and 2.5
  // then goes to the even 2.
  form.SetC[position][kQElement] = RoundHalfEven(0.5 * mean(sum.q_duration));
  form.SetA[position][kTopElement] = mean(sum.r);
  form.SetC[position][kTopElement] = mean(sum.r_width);
  form.SetA[position][kBottomElement] = mean(sum.s);
  form.SetC[position][kBottomElement] = mean(sum.s_width);
  form.SetA[position][kFirstTElement] = mean(sum.first_t);
  form.SetA[position][kSecondTElement] = mean(sum.second_t);
}

}  // namespace

void CalcTemplateStats(const CycleMarks& marks, int mark) {
  SeedMeasures(marks, mark);
  MeanRR = ReferenceRR;

  for (int position = 1; position <= LeadCount; ++position) {
    const int lead = LeadList[position];
    const std::vector<int> cycles = CyclesOfLead(lead, marks, mark);
    // Has to run before SeedWaves, which splits T by the polarity found here.
    const Downstrokes downstrokes = SeedSwing(position, marks, mark);
    // Without downstrokes kQrsEndElement isn't written, and the lead can't abort the pass.
    if (downstrokes.count > 0) {
      const int duration = MeanQrsDuration(lead, cycles);
      FormTable[CurrentForm].SetB[position][kQrsEndElement] = duration;
      // A mean of up to half a sample also rounds to 0. Earlier leads and the measures stay
      // filled, later leads stay empty.
      if (duration == 0) {
        AbortFlag = 1;
        return;
      }
    }
    SeedWaves(position, cycles, downstrokes.t_polarity);
    SeedPWave(position);
    CountMeansInHistograms(position);
  }
}

}  // namespace ecg::start_pass
