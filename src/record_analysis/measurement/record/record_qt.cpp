/*
 * Averages the QT twice, first over the cycles of a lead and then over the leads, with the slope
 * at the end of T as the weight. Each lead carries its mean weight into the second step, so a lead
 * with many cycles counts no more than one with few. Outliers are dropped at both levels with the
 * help of QtWindow, which must be set before, as must the cycle tables and the T waves of the
 * leads.
 */
#include "record_analysis/measurement/record/record_qt.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/measurement/qt_interval.h"
#include "record_analysis/measurement/record_measurements.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "recording/record_signal.h"

namespace ecg {
namespace {

/// The QT of a cycle or of a lead.
struct WeightedQt {
  int samples = 0;
  float weight = 0.0F;

  bool Counts() const { return samples > 0 && weight > 0; }
};
using QtList = std::vector<WeightedQt>;

float TotalWeight(const QtList& list) {
  float sum = 0.0F;
  for (const WeightedQt& qt : list) sum += qt.weight;
  return sum;
}

float WeightedSum(const QtList& list) {
  float sum = 0.0F;
  for (const WeightedQt& qt : list) sum += static_cast<float>(qt.samples) * qt.weight;
  return sum;
}

/// The weighted mean with the mean weight, of a list that isn't empty.
WeightedQt Mean(const QtList& list) {
  const float weight = TotalWeight(list);
  // QTs of 80 samples with weight 3 and 92 with weight 1 give 332 / 4 = 83 samples and a weight of
  // 2.
  return {RoundHalfEven(WeightedSum(list) / weight), weight / static_cast<float>(list.size())};
}

/// From the common QRS onset, in samples; 0 = the cycle doesn't count.
int QtOfCycle(int pass, int lead, int cycle) {
  const float qt = CycleParameters[lead][cycle][EcgParameter::kQt];
  if (CycleType[pass][cycle] > kPrematureCycle || qt <= 0) return 0;
  // An early beat or a P wave hides where T ends.
  const bool early_beat_follows = CycleType[pass][cycle + 1] != kOrdinaryCycle && RRInterval[pass][cycle] <= 150;
  if (early_beat_follows || CycleTPoint[lead][cycle] != 0) return 0;

  const int common_onset = CycleQrsOnset[pass][cycle];
  const int delay = common_onset > 0 ? CycleLandmarkTable[lead][cycle][Landmark::kQrsOnset] - common_onset : 0;
  // A lead whose QRS starts at 204 when the common onset is 200 gets 4 samples more. A lead that
  // starts earlier than the common onset isn't shortened.
  return std::max(delay, 0) + RoundHalfEven(qt * kSamplesPerSecond);
}

WeightedQt QtOfLead(int pass, int lead) {
  // The test for an empty list keeps Mean from dividing by zero when RecordTenSecondUnits is 0.
  const auto too_few = [](const QtList& list) { return list.empty() || list.size() < 2 * RecordTenSecondUnits; };
  QtList cycles;
  for (int cycle = 1; cycle < Cikl[pass]; ++cycle) {  // the record may end within the last T wave
    const WeightedQt qt{QtOfCycle(pass, lead, cycle), TEndSlope[lead][cycle]};
    if (qt.Counts()) cycles.push_back(qt);
  }
  if (too_few(cycles)) return {};

  const WeightedQt mean = Mean(cycles);
  QtList consistent = cycles;
  // A QT far from the mean still stays if it lies within QtWindow, as a few bad cycles may have
  // shifted the mean. The slope has to fit in either case: with a mean weight of 2, between 1.4
  // and 3.
  std::erase_if(consistent, [&](const WeightedQt& qt) {
    const bool plausible =
        std::abs(qt.samples - mean.samples) <= 10 || (qt.samples > QtWindow.lower && qt.samples < QtWindow.upper);
    const bool usual_slope = qt.weight > 0.7 * mean.weight && qt.weight < 1.5F * mean.weight;
    return !plausible || !usual_slope;
  });
  // Of 20 cycles at least 6 must agree, however short the record is; otherwise the lead gives no
  // QT.
  if (too_few(consistent) || consistent.size() < 0.3 * cycles.size()) return {};
  return Mean(consistent);
}

QtList QtOfLeads() {
  Table<WeightedQt, 1, kMaxLeads> by_lead{};
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const int lead : LeadsOfPass(pass)) {
      const auto& row = EcgResult.Parameters[lead];
      const bool clear_t = row[EcgParameter::kPositiveT] > 0.9 || row[EcgParameter::kNegativeT] > 0.9;
      if (clear_t) by_lead[lead] = QtOfLead(pass, lead);
    }
  }
  QtList leads;
  for (const int lead : LeadsOfRecord()) {
    if (by_lead[lead].Counts()) leads.push_back(by_lead[lead]);
  }
  return leads;
}

/// Repolarisation lasts until the last lead is through with it: a fifth of the weight is enough for the longer QT.
QtList PrevailingLeads(const QtList& leads) {
  QtList shortened, expected, prolonged, not_shortened;
  for (const WeightedQt& qt : leads) {
    if (qt.samples < QtWindow.lower) {
      shortened.push_back(qt);
    } else {
      not_shortened.push_back(qt);
      (qt.samples > QtWindow.upper ? prolonged : expected).push_back(qt);
    }
  }
  // With weights of 3 for prolonged and 10 for the others, 3 > 2.5 and the prolonged leads decide
  // alone. With 1 prolonged, 2 expected and 10 shortened, the next test holds (3 > 2.5) and only
  // the shortened ones are dropped.
  if (TotalWeight(prolonged) > 0.25F * (TotalWeight(shortened) + TotalWeight(expected))) return prolonged;
  if (TotalWeight(prolonged) + TotalWeight(expected) > 0.25F * TotalWeight(shortened)) return not_shortened;
  return shortened;
}

}  // namespace

void ComputeRecordQt() {
  RecordQt = 0;
  QtList leads = PrevailingLeads(QtOfLeads());
  if (leads.empty()) return;

  const int least = Mean(leads).samples - 3;
  // The lead with the longest QT is never below the mean, so at least one lead stays and the total
  // weight remains above 0.
  std::erase_if(leads, [least](const WeightedQt& qt) { return qt.samples < least; });
  RecordQt = WeightedSum(leads) / (TotalWeight(leads) * kSamplesPerSecond);
  ResultValue(EcgParameter::kQt) = RecordQt;
}

}  // namespace ecg
