/*
 * Averages the P wave of one lead over its characteristic cycles and corrects the lead's result by
 * the means. Cycles like the reference pair are preferred and give heights, times, sharpness and
 * humps; if they are too few, all plausible cycles give the heights alone. Ap1_har, Ap2_har and
 * Dpq have to be set before. Heights in the result are only ever raised, while times are replaced.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/measurement/leads/p_shape.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/characteristic_steps.h"
#include "record_analysis/p_waves/p_wave_values.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/tp_waves.h"

namespace ecg::p_waves {
namespace {

// With a pair size of 0.8, heights may be off by less than 0.32 in all if PQ is within 0.02 s, and
// by less than 0.48 if it is within 0.01 s. Where the pair has no heights in the lead, the size is
// 0 and no cycle matches.
bool IsLikePair(int pass, int lead, int cycle, float pq_of_pair) {
  const PWave wave = PWaveOf(lead, cycle);
  const float off_positive = std::fabs(wave.positive - Ap1_har[lead]);
  const float off_negative = std::fabs(wave.negative - Ap2_har[lead]);
  if (std::fabs(wave.pq - Dpq[pass][cycle]) > 0.02 || off_positive >= 0.4 || off_negative >= 0.4) return false;

  // The closer the PQ, the more the heights may differ.
  const float off_height = off_positive + off_negative;
  const float off_pq = std::fabs(pq_of_pair - wave.pq);
  const float size = Ap1_har[lead] + Ap2_har[lead];
  return (off_height < 0.4 * size && off_pq <= 0.02) || (off_height < 0.6 * size && off_pq <= 0.01);
}

/// Mean of an EcgParameter over the cycles, 0 = there are none. With `where_measured` it leaves out those without it.
float MeanOver(const std::vector<int>& cycles, int lead, int parameter, bool where_measured) {
  // PQ values of 0.16, 0 and 0.18 average 0.17 with `where_measured`, and about 0.11 without it.
  float sum = 0;
  int count = 0;
  for (const int cycle : cycles) {
    const float value = CycleParameters[lead][cycle][parameter];
    if (where_measured && value <= 0) continue;
    sum += value;
    ++count;
  }
  return count > 0 ? sum / count : 0;
}

/// Averaging the signal flattens a P wave, so the larger value is the better one.
void RaiseResult(int lead, int parameter, double value) {
  Single& result = EcgResult.Parameters[lead][parameter];
  if (value > result) result = value;
}

/// Mean heights below `least_height` count as 0.
void TakeMeanHeights(int lead, const std::vector<int>& cycles, double least_height) {
  const auto mean_height = [&](int phase) {
    const float mean = MeanOver(cycles, lead, phase, false);
    return mean < least_height ? 0 : mean;
  };
  MeanAp1[lead] = mean_height(EcgParameter::kPositiveP);
  MeanAp2[lead] = mean_height(EcgParameter::kNegativeP);
  RaiseResult(lead, EcgParameter::kPositiveP, MeanAp1[lead]);
  // Only the result has the noise taken off; MeanAp2 keeps the full mean.
  RaiseResult(lead, EcgParameter::kNegativeP, MeanAp2[lead] - PWaveNoise(lead));
}

void TakeMeanTimes(int lead, const std::vector<int>& cycles) {
  MeanPQ[lead] = MeanOver(cycles, lead, EcgParameter::kPq, true);
  MeanPDuration[lead] = MeanOver(cycles, lead, EcgParameter::kPDuration, true);
  // A mean of 0 means that no cycle had the value, so the earlier result stands.
  if (MeanPQ[lead] > 0) EcgResult.Parameters[lead][EcgParameter::kPq] = MeanPQ[lead];
  if (MeanPDuration[lead] > 0) EcgResult.Parameters[lead][EcgParameter::kPDuration] = MeanPDuration[lead];
}

/// Tremor and atrial waves make humps of their own.
bool HasTwoHumps(int lead, const std::vector<int>& cycles) {
  const auto with_humps = std::ranges::count_if(
      cycles, [&](int cycle) { return CycleFormCodes[lead][cycle][EcgLeadCode::kNotchedP] == WaveCode::kTwoHumps; });
  // More than 40% of the cycles must have humps: 5 out of 10, not 4.
  return with_humps > 0.4 * cycles.size() && AtrialActivityLevel[lead] < 3 && LeadAtrialWaveAmplitude[lead] == 0;
}

}  // namespace

void MeasureCharacteristicP(int pass, int lead, float pq_of_pair) {
  constexpr float kArtefactHeight = 4;  // in the unit of EcgResult
  std::vector<int> like_pair;
  std::vector<int> plausible;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    // A cycle can enter both lists, and the limit on height holds only for the plausible ones.
    if (CharacteristicCycleMarks[pass][cycle] <= 0 || !IsAcceptedIn(lead, cycle)) continue;
    const PWave wave = PWaveOf(lead, cycle);
    if (IsLikePair(pass, lead, cycle, pq_of_pair)) like_pair.push_back(cycle);
    if (wave.positive < kArtefactHeight && wave.negative < kArtefactHeight) plausible.push_back(cycle);
  }
  LeadCharacteristicCount[lead] = like_pair.size();
  // ClearPWaveResults doesn't reset this table, so without this line a lead with too few cycles
  // would keep an old duration.
  MeanPDuration[lead] = 0;
  EcgResult.LeadCodes[lead][EcgLeadCode::kNotchedP] = 0;

  if (LeadCharacteristicCount[lead] > RecordTenSecondUnits) {
    TakeMeanHeights(lead, like_pair, 0);
    TakeMeanTimes(lead, like_pair);
    RaiseResult(lead, EcgParameter::kPSharpness,
                RoundHalfEven(MeanOver(like_pair, lead, EcgParameter::kPSharpness, true)));
    if (HasTwoHumps(lead, like_pair)) EcgResult.LeadCodes[lead][EcgLeadCode::kNotchedP] = WaveCode::kTwoHumps;
  } else if (!plausible.empty()) {
    // Cycles that needn't agree with the pair are weaker proof, so small means count as 0 here,
    // and PQ and duration aren't averaged at all.
    TakeMeanHeights(lead, plausible, 0.151);
  }
  ClassifyPShape(lead);
}

}  // namespace ecg::p_waves
