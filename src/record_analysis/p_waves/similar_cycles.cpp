#include "record_analysis/p_waves/similar_cycles.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/rounding.h"
#include "base/saturation.h"
#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/p_wave_values.h"
#include "record_analysis/p_waves/pq_interval.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

// ---- How well two cycles agree

/// Heights of P waves, summed over the leads.
struct PairLikeness {
  float common = 0;
  float different = 0;
};

PairLikeness LikenessOf(int pass, int first_cycle, int second_cycle) {
  PairLikeness likeness;
  for (const int lead : LeadsOfPass(pass)) {
    if (lead == kLeadAvr || !IsAcceptedIn(lead, first_cycle) || !IsAcceptedIn(lead, second_cycle)) {
      continue;
    }
    const PWave first = PWaveOf(lead, first_cycle);
    const PWave second = PWaveOf(lead, second_cycle);
    const float common = std::min(first.positive, second.positive) + std::min(first.negative, second.negative);
    const float different = std::fabs(first.positive - second.positive) + std::fabs(first.negative - second.negative);
    if (first.pq > 0 && second.pq > 0) {
      const float off_pq = std::fabs(first.pq - second.pq) + std::fabs(first.pq - Dpq[pass][first_cycle]) +
                           std::fabs(second.pq - Dpq[pass][second_cycle]);
      likeness.common += common * (1 - 2 * std::min(off_pq, 0.45F));
      likeness.different += different + 10 * off_pq;
    } else {
      likeness.common += static_cast<float>(common * 0.1);
      likeness.different += 2 * different;
    }
  }
  return likeness;
}

// ---- How well the leads agree within a cycle

bool LiesOnSteepBaseline(int pass, int lead, int cycle) {
  if (cycle == 1) return false;
  const int from = CycleQrsOnset[pass][cycle - 1];
  const int to = CycleQrsOnset[pass][cycle];
  if (from <= 0 || from >= to) return false;
  const double rise = RecordSignal[lead][to] - RecordSignal[lead][from];
  return std::fabs(static_cast<float>(rise / (to - from))) > 0.35;
}

/// The P wave of a lead that can be believed.
struct ClearP {
  float pq;
  /// The positive phase counts twice, as it is that of a sinus beat.
  double strength;
  /// Whether it is strong enough to ask the other leads for their agreement.
  bool is_strong;
};

std::vector<ClearP> ClearPWavesOf(int pass, int cycle) {
  std::vector<ClearP> waves;
  for (const int lead : LeadsOfPass(pass)) {
    if (!IsAcceptedIn(lead, cycle) || !IsSafeFromTWave(pass, lead, cycle, Dpq[pass][cycle])) continue;
    const PWave wave = PWaveOf(lead, cycle);
    const double noise = PWaveNoise(lead);
    const bool measured = wave.size > 0.3 && wave.size > noise && wave.pq > 0.05 && wave.duration > 0.04;
    if (!measured || LiesOnSteepBaseline(pass, lead, cycle)) continue;
    waves.push_back({.pq = wave.pq,
                     .strength = 2 * wave.positive + wave.negative - noise,
                     .is_strong = lead != kLeadAvr && wave.size > 0.3 + noise});
  }
  return waves;
}

/// Adds the products of all P waves of a cycle that have about the same PQ.
void AddAgreementOfLeads(const std::vector<ClearP>& waves, float& agreement) {
  for (const ClearP& wave : waves) {
    if (!wave.is_strong) continue;
    for (const ClearP& other : waves) {
      const float off_pq = std::fabs(wave.pq - other.pq);
      if (off_pq <= 0.04) agreement += static_cast<float>(wave.strength * other.strength) * (1 - 10 * off_pq);
    }
  }
}

/// Two cycles, or none.
std::vector<int> ChooseSimilarPair(int pass) {
  if (CharacteristicCycleCount[pass] < 3 * RecordTenSecondUnits) return {};
  const auto has_pq_near = [&](int cycle, float pq, double tolerance) {
    return CharacteristicCycleMarks[pass][cycle] > 0 && std::fabs(Dpq[pass][cycle] - pq) <= tolerance;
  };

  std::vector<int> pair;
  float best_score = -1000;
  for (int first = 1; first < Cikl[pass]; ++first) {
    if (!has_pq_near(first, dpq0, 0.02)) continue;
    float agreement_in_first = 0;
    AddAgreementOfLeads(ClearPWavesOf(pass, first), agreement_in_first);
    for (int second = first + 1; second <= Cikl[pass]; ++second) {
      if (!has_pq_near(second, dpq0, 0.07) || !has_pq_near(second, Dpq[pass][first], 0.07)) continue;
      const auto [common, different] = LikenessOf(pass, first, second);
      float agreement = agreement_in_first;
      AddAgreementOfLeads(ClearPWavesOf(pass, second), agreement);
      const float score = common - different + 0.5F * (agreement / LeadCount);
      if (score > best_score && common > 1.5 * different) {
        best_score = score;
        pair = {first, second};
      }
    }
  }
  return pair;
}

// ---- The means of the pair

void AverageHeights(int lead, const std::vector<int>& pair) {
  float positive = 0;
  float negative = 0;
  int count = 0;
  for (const int cycle : pair) {
    if (!IsAcceptedIn(lead, cycle)) continue;
    positive += PWaveOf(lead, cycle).positive;
    negative += PWaveOf(lead, cycle).negative;
    ++count;
  }
  if (count == 0) return;
  Ap1_har[lead] = positive / count;
  Ap2_har[lead] = negative / count;
}

/// The sample before the stretch of the cycle that is averaged; 0 = the cycle can't be aligned or doesn't fit.
int StartOfAveragedStretch(int pass, int cycle) {
  if (PassReferenceLead[pass] == 0 || ReferenceLandmark[pass] == 0) return 0;
  const int landmark = CycleLandmarkTable[PassReferenceLead[pass]][cycle][ReferenceLandmark[pass]];
  const int start = landmark - ReferenceLandmarkOffset - AveragedCyclePreOnset;
  return landmark > 0 && start >= 1 && start + kAveragedCycleLength <= RecordLength ? start : 0;
}

using SampleSums = Table<int, 1, kAveragedCycleLength>;

/// The part before the QRS onset is levelled, since the drift of two cycles doesn't average out.
void AddLevelledCycle(int lead, int start, SampleSums& sums) {
  const auto& signal = RecordSignal[lead];
  const int onset = AveragedCyclePreOnset;
  const double fall = signal[start] - signal[start + onset];
  for (int i = 1; i <= kAveragedCycleLength; ++i) {
    const int drift = i < onset ? RoundHalfEven(static_cast<float>(fall / onset) * (onset - i)) : 0;
    sums[i] += signal[start + i] - drift;
  }
}

void AverageSignal(int pass, int lead, const std::vector<int>& pair) {
  SampleSums sums{};
  SimilarCycleCount[lead] = 0;
  for (const int cycle : pair) {
    const int start = StartOfAveragedStretch(pass, cycle);
    if (start == 0) continue;
    AddLevelledCycle(lead, start, sums);
    ++SimilarCycleCount[lead];
  }
  if (SimilarCycleCount[lead] < 2) {
    AveragedCycle[lead].Fill(0);
    CycleRejected[lead][kRepresentativeCycle] = kCycleRejected;
    return;
  }
  for (int i = 1; i <= kAveragedCycleLength; ++i) {
    // Levelling against a missing sample can leave the range of a sample.
    AveragedCycle[lead][i] = Saturated16(RoundedMean(sums[i], SimilarCycleCount[lead]));
  }
}

}  // namespace

void SelectSimilarCycles() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    const std::vector<int> pair = ChooseSimilarPair(pass);
    for (const int lead : LeadsOfPass(pass)) {
      AverageHeights(lead, pair);
      AverageSignal(pass, lead, pair);
    }
  }
}

}  // namespace ecg
