#include "record_analysis/p_waves/pp_interval.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/p_wave_values.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "record_analysis/rhythm/tp_waves.h"
#include "recording/record_signal.h"

namespace ecg {
namespace {

using rhythm::CyclesOfRecord;

// ---- Duration of P

/// The leads that show the characteristic P wave in a fair share of the cycles, and clear of large T waves.
std::vector<int> LeadsWithSteadyP() {
  std::vector<int> leads;
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const int lead : LeadsOfPass(pass)) {
      if (!rhythm::ShowsAtria(lead)) continue;
      if (LeadCharacteristicCount[lead] > 0.3 * CharacteristicCycleCount[pass]) leads.push_back(lead);
    }
  }
  return leads;
}

/// Whether a lead that is no noisier shows more of the P wave: it is longer and hardly lower, or clearly higher.
bool ShowsMoreOfP(int lead, int other_lead) {
  const PWave wave = PWaveOfResult(lead);
  const PWave other = PWaveOfResult(other_lead);
  const bool longer = wave.duration > other.duration && wave.size > other.size * (1 / 1.3);
  return AtrialActivityLevel[lead] <= AtrialActivityLevel[other_lead] && (longer || wave.size > 1.3 * other.size);
}

/// 0 = no lead has a P wave that is high enough to be measured by itself.
int LeadWithClearestP(const std::vector<int>& leads) {
  int clearest = 0;
  for (const int lead : leads) {
    const PWave wave = PWaveOfResult(lead);
    if (std::max<float>({MeanAp1[lead], MeanAp2[lead], wave.positive, wave.negative}) < 0.8) continue;
    if (clearest == 0 || ShowsMoreOfP(lead, clearest)) clearest = lead;
  }
  return clearest;
}

float MeanDurationOfLowPWaves(const std::vector<int>& leads) {
  float sum = 0;
  float total_weight = 0;
  for (const int lead : leads) {
    const PWave wave = PWaveOfResult(lead);
    const bool often_seen = LeadCharacteristicCount[lead] >= 2 * RecordTenSecondUnits;
    const bool plausible = wave.duration > 0.05 && wave.duration < 0.17;
    if (!often_seen || !plausible || (MeanAp1[lead] < 0.4 && MeanAp2[lead] < 0.4)) continue;
    const float weight = LeadCharacteristicCount[lead] * wave.size;
    total_weight += weight;
    sum += weight * wave.duration;
  }
  return total_weight > 0 ? sum / total_weight : 0;
}

// ---- The beat of the atria

void PlacePWaves(int pass) {
  auto& positions = CyclePPosition[pass];
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (wes[pass][cycle] > 6 * LeadSumLimit && CycleQrsOnset[pass][cycle] > 0) {
      positions[cycle] =
          CycleQrsOnset[pass][cycle] - RoundHalfEven(Dpq[pass][cycle] * kSamplesPerSecond) + kPOnsetToApex;
    } else if (CyclePoint[Landmark::kPOnset][pass][cycle] > 0) {
      positions[cycle] = CyclePoint[Landmark::kPOnset][pass][cycle] + kPOnsetToApex;
    }
  }
  for (int cycle = 1; cycle < Cikl[pass]; ++cycle) {
    if (positions[cycle] > 0 && positions[cycle + 1] > 0)
      PPInterval[pass][cycle] = positions[cycle + 1] - positions[cycle];
  }
}

int TypicalOf(const std::vector<int>& intervals) {
  const auto distance_to_all = [&](int interval) {
    int sum = 0;
    for (const int other : intervals) sum += std::abs(interval - other);
    return sum;
  };
  return intervals.empty() ? 0 : std::ranges::min(intervals, {}, distance_to_all);
}

/// Each interval below the shortest so far counts by its mean with the nearest other one, if that is near enough.
int ShortestConfirmedOf(const std::vector<int>& intervals, int typical) {
  int shortest = typical;
  for (const int& interval : intervals) {
    if (interval >= shortest) continue;
    int least_distance = 50;
    for (const int& other : intervals) {
      if (&other == &interval || std::abs(other - interval) >= least_distance) continue;
      least_distance = std::abs(other - interval);
      shortest = RoundedMean(interval + other, 2);
    }
  }
  return shortest;
}

}  // namespace

void SummarizePP() {
  const std::vector<int> leads = LeadsWithSteadyP();
  const int clearest = LeadWithClearestP(leads);
  RecordPDuration = clearest != 0 ? PWaveOfResult(clearest).duration : MeanDurationOfLowPWaves(leads);

  for (int pass = 1; pass <= PassCount; ++pass) PlacePWaves(pass);
  std::vector<int> intervals;
  std::vector<int> ordinary_intervals;
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    if (PPInterval[pass][cycle] <= 0) continue;
    intervals.push_back(PPInterval[pass][cycle]);
    if (CycleType[pass][cycle] == kOrdinaryCycle) ordinary_intervals.push_back(PPInterval[pass][cycle]);
  }
  P_P_mean = TypicalOf(intervals);
  P_P_min = ShortestConfirmedOf(ordinary_intervals, P_P_mean);
}

}  // namespace ecg
