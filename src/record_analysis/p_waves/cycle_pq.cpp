/*
 * Derives the PQ of each cycle from the agreement between leads, and from these a first PQ for the
 * record by the agreement between cycles. EstimatePqOfCycles sets the order: the P onset gives
 * Dpq, Dpq gives the weight wes, and both give dpq0, which finally raises the weights of the
 * cycles close to it. The spread of the durations is settled on the way, because it decides which
 * wide P waves are kept out of dpq0. The small rules at the end are shared with other steps.
 */
#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/characteristic_steps.h"
#include "record_analysis/p_waves/p_wave_values.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/rhythm_terms.h"

namespace ecg::p_waves {
namespace {

using rhythm::CyclesOfRecord;

/// PEvidence of a lead that can be used, else 0; never below 0.
float UsableEvidence(int lead, int cycle, double least_size) {
  if (!IsAcceptedIn(lead, cycle)) return 0;
  // PEvidence can be negative where atrial waves are strong. Without the limit such a lead would
  // take weight away from the others.
  return std::max(PEvidence(lead, cycle, least_size).value_or(0), 0.0F);
}

// ---- PQ and P duration of the cycles

/// Takes the P onset from the lead whose PQ the others confirm best.
void ChoosePOnset(int pass, int cycle) {
  // The score is a lead's own evidence times the support from the others. A lead of evidence 0.5,
  // confirmed by one of 1.0 whose PQ is 0.01 s off, gets 0.5 * 1.0 * 0.8 = 0.4. Without any
  // confirmation each score is 0 and the onset stays unset.
  constexpr double kLeastSize = 0.2;
  float best = 0;
  for (const int lead : LeadsOfPass(pass)) {
    const float pq = PWaveOf(lead, cycle).pq;
    float confirmation = 0;
    for (const int other : LeadsOfPass(pass)) {
      if (other == lead) continue;
      confirmation += UsableEvidence(other, cycle, kLeastSize) * PqAgreement(pq, PWaveOf(other, cycle).pq);
    }
    const float score = confirmation * UsableEvidence(lead, cycle, kLeastSize);
    if (score > best) {
      best = score;
      // Seconds become samples at 250 per second: a PQ of 0.16 s puts the onset 40 samples before
      // the QRS complex.
      CyclePoint[Landmark::kPOnset][pass][cycle] = CycleQrsOnset[pass][cycle] - RoundHalfEven(250 * pq);
    }
  }
}

void MeasureCyclePq(int pass, int cycle) {
  const int qrs_onset = CycleQrsOnset[pass][cycle];
  // Has to be a reference: ChoosePOnset may fill this entry, and the second test below must see
  // the new value.
  const Integer& p_onset = CyclePoint[Landmark::kPOnset][pass][cycle];
  if (qrs_onset <= 0) return;
  // Only 0 asks for an estimate. A negative onset is left as it is, and the cycle then gets no
  // Dpq.
  if (p_onset == 0) ChoosePOnset(pass, cycle);
  if (p_onset <= 0) return;
  Dpq[pass][cycle] =
      LeadCount == 1 ? PWaveOf(LeadOfPass(pass, 1), cycle).pq : (qrs_onset - p_onset) * kSecondsPerSample;
}

/// In seconds; none when a bound of the P wave isn't known.
std::optional<float> PDurationOf(int pass, int cycle) {
  const int onset = CyclePoint[Landmark::kPOnset][pass][cycle];
  const int end = CyclePoint[Landmark::kPEnd][pass][cycle];
  if (CycleQrsOnset[pass][cycle] <= 0 || onset <= 0 || end <= 0) return std::nullopt;
  return static_cast<float>((end - onset) * kSecondsPerSample);
}

/// Sets wes: the evidence of the leads that agree with the PQ of the cycle.
void WeighCyclePQ() {
  // Needs Dpq. A cycle whose Dpq is still 0 ends with weight 0, since evidence requires a PQ above
  // 0.05 s and that is too far from 0 to agree.
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    if (CycleQrsOnset[pass][cycle] <= 0 || CycleType[pass][cycle] == kExcludedCycle) continue;
    float weight = 0;
    for (const int lead : LeadsOfPass(pass)) {
      if (lead == kLeadAvr) continue;
      weight += UsableEvidence(lead, cycle, 0.31) * PqAgreement(PWaveOf(lead, cycle).pq, Dpq[pass][cycle]);
    }
    wes[pass][cycle] = std::max(weight, 0.0F);
  }
}

// ---- Narrow and wide P waves

/// Sums over some P waves.
struct PWaveGroup {
  int count = 0;
  /// Samples from the end of the T wave before.
  float distance = 0;
  float duration = 0;

  void Add(int its_distance, float its_duration) {
    ++count;
    distance += static_cast<float>(its_distance);
    duration += its_duration;
  }
};

/// When the wide P waves with a long PQ are those that begin right at the T wave, a part of T was taken into them.
void CompareNarrowAndWidePWaves(const Extremes& pq_range, const Extremes& durations) {
  if (durations.InnerRange() <= 0.03 || pq_range.second_highest <= 0.2) return;
  // Each margin is 35% of the range, so the groups can't overlap and the middle is left out.
  // Durations from 0.08 to 0.14 s give a margin of 0.021: narrow is below 0.101 and wide above
  // 0.119.
  const auto duration_margin = static_cast<float>(0.35 * durations.InnerRange());
  const auto pq_margin = static_cast<float>(0.35 * pq_range.InnerRange());

  PWaveGroup narrow;
  PWaveGroup wide;
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    // The first cycle has no T wave before it to measure the distance from.
    if (cycle == 1 || CycleType[pass][cycle] == kExcludedCycle) continue;
    const float duration = PDurationOf(pass, cycle).value_or(0);
    const int t_end = CyclePoint[Landmark::kTEnd][pass][cycle - 1];
    if (duration <= 0 || t_end <= 0) continue;
    const int distance = CyclePoint[Landmark::kPOnset][pass][cycle] - t_end;
    const float pq = Dpq[pass][cycle];
    if (duration < durations.second_lowest + duration_margin && pq < pq_range.second_lowest + pq_margin) {
      narrow.Add(distance, duration);
    }
    if (duration > durations.second_highest - duration_margin && pq > pq_range.second_highest - pq_margin) {
      wide.Add(distance, duration);
    }
  }
  if (narrow.count <= RecordTenSecondUnits || wide.count <= RecordTenSecondUnits) return;

  const float narrow_distance = narrow.distance / narrow.count;
  const float wide_distance = wide.distance / wide.count;
  const float closer_by = narrow_distance - wide_distance;
  // Distances are in samples. Wide waves at 12 and narrow ones at 30 meet the first condition.
  // With the wide ones at 18, the narrow ones have to lie beyond 33.
  const bool wide_ones_touch_t = (wide_distance < 15 && closer_by > 7) || (wide_distance <= 20 && closer_by > 15);
  if (narrow_distance < 50 && wide_ones_touch_t) NarrowPDuration = narrow.duration / narrow.count;
}

// ---- The first PQ of the record

bool HasReliablePq(int pass, int cycle) {
  // An unknown duration counts as 0 and so passes as trusted; only a measured wide wave is turned
  // down.
  return wes[pass][cycle] > 0.3 && CharacteristicCycleMarks[pass][cycle] > 0 && Dpq[pass][cycle] > 0.05 &&
         HasTrustedDuration(PDurationOf(pass, cycle).value_or(0));
}

/// The weights of the other cycles of the pass that have nearly the same PQ.
float SupportOfOtherCycles(int pass, int cycle) {
  // A cycle doesn't support itself, so one that stands alone gets 0 and drops out of the estimate.
  // A neighbour 0.01 s away adds 0.7 of its weight, and from 0.03 s on nothing.
  float support = 0;
  for (int other = 1; other <= Cikl[pass]; ++other) {
    if (other == cycle || !HasReliablePq(pass, other)) continue;
    const float difference = std::fabs(Dpq[pass][cycle] - Dpq[pass][other]);
    if (difference < 0.03) support += (1 - 30 * difference) * wes[pass][other];
  }
  return support;
}

/// The mean over about two thirds of the cycles, those with the most support.
void EstimateRecordPq() {
  struct SupportedPq {
    float pq;
    float support;
  };
  std::vector<SupportedPq> values;
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    const float support = HasReliablePq(pass, cycle) ? SupportOfOtherCycles(pass, cycle) : 0;
    if (support > 0) values.push_back({Dpq[pass][cycle], support});
  }
  // Leaves dpq0 at 0, which also keeps EstimatePqOfCycles from favouring any cycle.
  if (values.empty()) return;
  std::ranges::stable_sort(values, std::greater{}, &SupportedPq::support);
  // Relies on the sort above, as the tail is what gets cut: 20 values keep 13, and 2 keep 1.
  values.resize(RoundHalfEven(0.65 * values.size()));

  float sum = 0;
  // Starts anew because it is the divisor below. It ends above 0, as only values with support were
  // taken.
  wespq = 0;
  for (const auto& [pq, support] : values) {
    sum += pq * support;
    wespq += support;
  }
  dpq0 = sum / wespq;
}

// An exact match multiplies the weight by 1.4 and a difference of 0.01 s by 1.1; beyond that it
// stays. This has to follow EstimateRecordPq, which reads the same weights.
void FavourCyclesWithRecordPq() {
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    const float difference = std::fabs(Dpq[pass][cycle] - dpq0);
    if (Dpq[pass][cycle] > 0 && difference <= 0.01) wes[pass][cycle] *= 1.4 - 30 * difference;
  }
}

}  // namespace

void EstimatePqOfCycles() {
  Extremes pq_range;
  Extremes durations;
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    MeasureCyclePq(pass, cycle);
    // Reads the Dpq that was stored just before.
    if (!HasTypicalPq(pass, cycle)) continue;
    pq_range.Add(Dpq[pass][cycle]);
    if (const std::optional<float> duration = PDurationOf(pass, cycle)) durations.Add(*duration);
  }
  Pmi2 = durations.second_lowest;
  Pma2 = durations.second_highest;

  // The weights and NarrowPDuration have to be ready before EstimateRecordPq, as HasReliablePq
  // asks for both.
  WeighCyclePQ();
  CompareNarrowAndWidePWaves(pq_range, durations);
  EstimateRecordPq();
  if (dpq0 > 0) FavourCyclesWithRecordPq();
}

// A size of 1.0 over a noise of 0.2 gives 0.8, with small atrial waves 0.5 and with marked ones
// 0.1. At a size of 0.6 marked waves bring it down to -0.3.
std::optional<float> PEvidence(int lead, int cycle, double least_size) {
  const PWave wave = PWaveOf(lead, cycle);
  if (wave.pq <= 0.05 || wave.size <= least_size || wave.size <= PWaveNoise(lead)) return std::nullopt;
  const auto above_noise = static_cast<float>(wave.size - PWaveNoise(lead));
  const int waves = CycleFormCodes[lead][cycle][EcgLeadCode::kFibrillation];
  if (waves == WaveCode::kSmallWaves) return static_cast<float>(above_noise - 0.3);
  if (waves == WaveCode::kMarkedWaves) return static_cast<float>(above_noise - 0.7);
  return above_noise;
}

// 0.16 against 0.18 s gives 1 - 20 * 0.02 = 0.6.
float PqAgreement(float pq, float other_pq) {
  const float difference = std::fabs(pq - other_pq);
  return difference <= 0.05 ? 1 - 20 * difference : 0;
}

bool HasTypicalPq(int pass, int cycle) {
  return CycleType[pass][cycle] < kExcludedCycle && CharacteristicCycleMarks[pass][cycle] > 0 &&
         Dpq[pass][cycle] > 0.06;
}

// The limit is the middle between Pmi2 and Pma2: 0.11 s for 0.08 and 0.14. While NarrowPDuration
// is 0, every duration passes.
bool HasTrustedDuration(float p_duration) { return NarrowPDuration == 0 || p_duration < Pmi2 + 0.5F * (Pma2 - Pmi2); }

// A new extreme pushes the old one into second place. After 0.10, 0.08 and 0.12 both second values
// are 0.10. Since 0 stands for none, values have to be above 0, and a single value leaves both
// second ones at 0.
void Extremes::Add(float value) {
  if (value > highest) {
    second_highest = std::exchange(highest, value);
  } else if (value > second_highest) {
    second_highest = value;
  }
  if (lowest == 0 || value < lowest) {
    second_lowest = std::exchange(lowest, value);
  } else if (second_lowest == 0 || value < second_lowest) {
    second_lowest = value;
  }
}

}  // namespace ecg::p_waves
