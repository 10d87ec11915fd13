#include "record_analysis/p_waves/pq_interval.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/cycle_landmarks.h"
#include "record_analysis/cycles/first_cycles.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"
#include "record_analysis/p_waves/characteristic_steps.h"
#include "record_analysis/p_waves/p_wave_values.h"
#include "record_analysis/record_setup.h"
#include "record_analysis/rhythm/conduction_block.h"
#include "record_analysis/rhythm/extra_p_waves.h"
#include "record_analysis/rhythm/rhythm_terms.h"
#include "recording/ecg_result.h"
#include "recording/record_signal.h"

namespace ecg {
namespace {

using namespace p_waves;
using rhythm::CyclesOfRecord;

/// By lead number.
using LeadChoice = Table<bool, 1, kMaxLeads>;

constexpr double kLeastPSize = 0.2;

// ---- The leads that give the PQ

int NumberOfStrongLeads() {
  if (RecordLeadCount <= 6) return std::min<int>(RecordLeadCount, 3);
  return RecordLeadCount == kMaxLeads ? 6 : RoundHalfEven(RecordLeadCount * 0.55);
}

/// Of the leads with the strongest P waves, the half with the longest PQ: they see the atria begin.
LeadChoice ChooseLeads() {
  const int wanted = NumberOfStrongLeads();
  const auto leads = ListedLeads(1, PassCount * LeadCount);
  LeadChoice chosen{};
  int count = 0;
  for (; count < wanted; ++count) {
    int strongest = 0;
    for (const int lead : leads) {
      if (lead == kLeadAvr || chosen[lead] || wes_har[lead] <= 0) continue;
      if (strongest == 0 || wes_har[lead] > wes_har[strongest]) strongest = lead;
    }
    if (strongest == 0) break;
    chosen[strongest] = true;
  }
  for (; count - 1 >= 0.5 * wanted; --count) {
    int shortest = 0;
    for (const int lead : leads) {
      if (chosen[lead] && (shortest == 0 || MeanPQ[lead] < MeanPQ[shortest])) shortest = lead;
    }
    chosen[shortest] = false;
  }
  return chosen;
}

void AverageRecordPq(const LeadChoice& chosen) {
  float sum = 0;
  wespq = 0;
  for (int lead = 1; lead <= kMaxLeads; ++lead) {
    if (!chosen[lead] || MeanPQ[lead] <= 0) continue;
    wespq += wes_har[lead];
    sum += MeanPQ[lead] * wes_har[lead];
  }
  dpq0 = wespq > 0 ? sum / wespq : 0;
}

// ---- The PQ of a cycle

/// The heights that a P wave shares with the characteristic one of the lead, less those by which they differ.
float LikenessToCharacteristicP(int lead, const PWave& wave) {
  const float positive = MeanAp1[lead];
  const float negative = MeanAp2[lead];
  return std::min(positive, wave.positive) + std::min(negative, wave.negative) - std::fabs(wave.positive - positive) -
         std::fabs(wave.negative - negative);
}

float FavourNear(float weight, float pq, float expected_pq) {
  const bool near = expected_pq - 0.02 < pq && pq <= expected_pq + 0.02;
  return near ? static_cast<float>(weight * (1.2 - 10.0 * std::fabs(pq - expected_pq))) : weight;
}

/// How much a chosen lead has to say on where the PQ of the cycle lies; 0 or less = nothing.
float SayOfLead(int lead, int cycle) {
  const std::optional<float> evidence = PEvidence(lead, cycle, kLeastPSize);
  if (!evidence) return 0;
  const PWave wave = PWaveOf(lead, cycle);
  float say = std::max(*evidence, 0.0F);
  if (LeadCharacteristicCount[lead] > 0) {
    const float likeness = LikenessToCharacteristicP(lead, wave);
    // Likeness adds to the say and a clear unlikeness takes from it; a wave that is neither keeps a fifth.
    const bool undecided = likeness <= 0 && -likeness <= 0.2 * say;
    say = undecided ? static_cast<float>(0.2 * say) : say + likeness;
  }
  if (wespq > 0) say = FavourNear(say, wave.pq, dpq0);
  const float lead_pq = PWaveOfResult(lead).pq;
  return lead_pq > 0 ? FavourNear(say, wave.pq, lead_pq) : say;
}

/// Takes the mean PQ of the chosen leads, but only when it lies nearer to that of the record.
void ReestimateCyclePq(int pass, int cycle, const LeadChoice& chosen) {
  float sum = 0;
  float total_say = 0;
  for (const int lead : LeadsOfPass(pass)) {
    const float say = chosen[lead] ? SayOfLead(lead, cycle) : 0;
    if (say <= 0) continue;
    sum += PWaveOf(lead, cycle).pq * say;
    total_say += say;
  }
  if (total_say <= 0) return;
  const float pq = sum / total_say;
  if (std::fabs(dpq0 - pq) < std::fabs(dpq0 - Dpq[pass][cycle])) Dpq[pass][cycle] = pq;
}

bool CanConfirmPq(int pass, int lead, int cycle) {
  return lead != kLeadAvr && IsAcceptedIn(lead, cycle) && IsSafeFromTWave(pass, lead, cycle, PWaveOf(lead, cycle).pq);
}

/// A wave that is unlike the characteristic one counts for little, however large it is.
float WeightOfLead(int lead, int cycle) {
  const float evidence = PEvidence(lead, cycle, kLeastPSize).value_or(0);
  if (evidence <= 0) return 0;
  if (LeadCharacteristicCount[lead] <= 0) return evidence;
  const float likeness = LikenessToCharacteristicP(lead, PWaveOf(lead, cycle));
  if (likeness > 0) return evidence + likeness;
  const float limited = std::min(evidence, 1.5F);
  return limited > 1 && limited > MeanAp1[lead] + MeanAp2[lead] ? 1 : limited;
}

float SecondsBeforeQrs(int pass, int cycle, int position) {
  return static_cast<float>((CycleQrsOnset[pass][cycle] - position) * kSecondsPerSample);
}

/// Leads that missed a P wave far before its QRS complex may have noted it as an extra wave.
void AddWeightOfExtraWaves(int pass, int lead, int cycle) {
  const auto add = [&](int position, int height) {
    const bool at_p_wave = std::fabs(SecondsBeforeQrs(pass, cycle, position) - Dpq[pass][cycle]) < 0.05;
    if (height > 0 && at_p_wave) wes[pass][cycle] += 0.1 * height;
  };
  if (CyclePWavePosition[lead][cycle] > 0) add(CyclePWavePosition[lead][cycle], CyclePWavePeak[lead][cycle]);
  if (cycle > 1) add(CycleTSecondPoint[lead][cycle - 1], CycleTAmplitude[lead][cycle - 1]);
}

void WeighFinalCyclePq(int pass, int cycle) {
  wes[pass][cycle] = 0;
  for (const int lead : LeadsOfPass(pass)) {
    if (!CanConfirmPq(pass, lead, cycle)) continue;
    wes[pass][cycle] += WeightOfLead(lead, cycle) * PqAgreement(PWaveOf(lead, cycle).pq, Dpq[pass][cycle]);
  }
  if (Dpq[pass][cycle] <= 0.24) return;
  for (const int lead : LeadsOfPass(pass)) {
    if (CanConfirmPq(pass, lead, cycle)) AddWeightOfExtraWaves(pass, lead, cycle);
  }
}

/// Takes an earlier wave for the P wave of the cycle when it is much stronger than a weak P wave. True when it did.
bool MovePqTo(int pass, int cycle, int position, float weight) {
  const float pq = SecondsBeforeQrs(pass, cycle, position);
  const float own = wes[pass][cycle];
  const bool much_stronger = (weight > 3 * own && own < 2 * LeadSumLimit) || (weight > 2 * own && own < LeadSumLimit);
  if (pq >= 1 || pq <= Dpq[pass][cycle] || !much_stronger) return false;
  Dpq[pass][cycle] = pq;
  wes[pass][cycle] = weight;
  return true;
}

void PreferStrongerEarlierWave(int pass, int cycle) {
  // Where only the apex of a wave is known, its PQ counts from 10 samples behind that.
  constexpr int kBehindApex = 10;
  const int extra_apex = CycleExtraPWave[pass][cycle];
  if (extra_apex > 0 && MovePqTo(pass, cycle, extra_apex + kBehindApex, CycleExtraPWaveWeight[pass][cycle])) return;

  if (cycle == 1 || TWavePPosition[pass][cycle - 1] <= 0) return;
  const int onset = CycleTWaveMark[pass][cycle - 1];
  MovePqTo(pass, cycle, onset > 0 ? onset : TWavePPosition[pass][cycle - 1] + kBehindApex,
           CycleTWaveMarkWeight[pass][cycle - 1]);
}

// ---- How sure the PQ of the record is

/// Sets wespq by the cycles that agree with dpq0, and returns how many confirm it clearly.
int WeighRecordPq() {
  wespq = 0;
  int confirming = 0;
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    if (!HasTypicalPq(pass, cycle) || wes[pass][cycle] <= 0) continue;
    wespq += wes[pass][cycle] * PqAgreement(Dpq[pass][cycle], dpq0);
    confirming += std::fabs(Dpq[pass][cycle] - dpq0) <= 0.02 && wes[pass][cycle] > 1.4;
  }
  return confirming;
}

/// Over the cycles whose P wave is at least half as strong as the strong ones at the PQ of the record.
void MeasurePqRange() {
  Extremes weights;
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    if (HasTypicalPq(pass, cycle) && std::fabs(Dpq[pass][cycle] - dpq0) <= 0.05) weights.Add(wes[pass][cycle]);
  }
  const float strong = weights.second_highest;
  Extremes range;
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    if (strong > 0.8 && HasTypicalPq(pass, cycle) && wes[pass][cycle] > 0.5 * strong) range.Add(Dpq[pass][cycle]);
  }
  PqMin = range.lowest;
  PqMax = range.highest;
  if (range.InnerRange() > 0.04) {
    ResultValue(EcgParameter::kShortestPq) = range.second_lowest;
    ResultValue(EcgParameter::kLongestPq) = range.second_highest;
  }
}

bool IsPoorlyConfirmed(int confirming) { return wespq < 3 && (confirming < 2 * RecordTenSecondUnits || dpq0 < 0.08); }

/// Takes the PQ of the cycle that the others support best; wespq becomes that support per cycle. Returns the number of
/// the supporting cycles.
int TakeBestSupportedPq() {
  std::vector<rhythm::Cycle> cycles = CyclesOfRecord();
  std::erase_if(cycles, [](rhythm::Cycle at) { return at.In(CharacteristicCycleMarks) <= 0 || at.In(Dpq) <= 0.05; });
  wespq = 0;
  int confirming = 0;
  for (const rhythm::Cycle& own : cycles) {
    const float pq = own.In(Dpq);
    float support = 0;
    int supporters = 0;
    for (const rhythm::Cycle& other : cycles) {
      const float difference = std::fabs(pq - other.In(Dpq));
      if (&other == &own || difference >= 0.05) continue;
      support += other.In(wes) * (1 - 10 * difference);
      ++supporters;
    }
    support /= PassCount;
    if (support > wespq || supporters > confirming) {
      dpq0 = pq;
      wespq = support;
      confirming = supporters;
    }
  }
  int possible = 0;
  for (int pass = 1; pass <= PassCount; ++pass) possible += CharacteristicCycleCount[pass] - 1;
  if (possible > 0) wespq = wespq / possible;
  return confirming;
}

bool IsTooWeakForAllLeads(int confirming) {
  return (IsPoorlyConfirmed(confirming) && RecordHeartRate > 45) || (wespq < 1.5 && RecordHeartRate > 130) ||
         wespq < 0.5;
}

/// Cycles of the first pass.
struct CycleCensus {
  int unusable = 0;
  int ordinary = 0;
};

CycleCensus CountCyclesInFirstLead() {
  CycleCensus census;
  for (int cycle = 1; cycle <= Cikl[1]; ++cycle) {
    if (CycleType[1][cycle] == kExcludedCycle || CycleLeadStatus[LeadList[1]][cycle] > 0) {
      ++census.unusable;
    } else if (CycleType[1][cycle] == kOrdinaryCycle) {
      ++census.ordinary;
    }
  }
  return census;
}

bool IsTooWeakForFewLeads(int confirming, int ordinary) {
  const bool hardly_confirmed = confirming < 2 * RecordTenSecondUnits && confirming < 0.25 * ordinary && confirming < 4;
  return (wespq < 0.3 * LeadCount && (hardly_confirmed || dpq0 < 0.08)) || wespq < 0.1 * LeadCount;
}

/// Drops a PQ with too little support. False when the record then can't be judged: its P waves may as well be lost in
/// the noise as missing.
bool DropWeakPq(int confirming) {
  if (RecordLeadCount == kMaxLeads && IsTooWeakForAllLeads(confirming)) dpq0 = 0;
  if (RecordLeadCount > 4) return true;
  const CycleCensus census = CountCyclesInFirstLead();
  if (!IsTooWeakForFewLeads(confirming, census.ordinary)) return true;
  dpq0 = 0;
  return 2 * census.unusable <= Cikl[1];
}

/// A wave that far before the QRS complex rather belongs to the cycle before.
bool IsTooLongForInterval() {
  if (dpq0 * kSamplesPerSecond <= 0.5 * RecordMeanRR) return false;
  return (dpq0 > 0.24 && RecordMeanRR * kSecondsPerSample - dpq0 < 0.25) || dpq0 > 0.5;
}

/// At a fast rate or with a long PQ every P wave lies in the T wave before.
void TakePqFromWavesInT() {
  int regular = 0;
  int with_wave = 0;
  float weight = 0;
  float behind_qrs = 0;
  float before_qrs = 0;
  for (int cycle = 2; cycle <= Cikl[1]; ++cycle) {
    const int onset_before = CommonQrsOnset[1][cycle - 1];
    const int onset = CommonQrsOnset[1][cycle];
    if (std::abs(RRInterval[1][cycle - 1] - RecordMeanRR) >= 50 || onset_before <= 0 || onset <= 0) continue;
    ++regular;
    const int wave = CycleTWaveMark[1][cycle - 1];
    if (wave <= 0) continue;
    ++with_wave;
    weight += CycleTWaveMarkWeight[1][cycle - 1];
    behind_qrs += wave - onset_before;
    before_qrs += onset - wave;
  }
  if (with_wave <= 0.4 * Cikl[1] || with_wave <= 0.6 * regular) return;
  const float pq = before_qrs / with_wave * kSecondsPerSample;
  // A wave within 200 ms of the QRS onset before was conducted backwards.
  if (weight / with_wave > 0.5 && behind_qrs / with_wave > 50 && !IsFarTooLongPq(pq)) {
    dpq0 = pq;
    wespq = weight / with_wave;
  }
}

}  // namespace

bool IsFarTooLongPq(float pq) { return pq > 0.5 && pq * kSamplesPerSecond > 0.5 * RecordMeanRR; }

void An_pq() {
  const LeadChoice chosen = ChooseLeads();
  AverageRecordPq(chosen);
  for (const auto& [pass, cycle] : CyclesOfRecord()) {
    if (CycleQrsOnset[pass][cycle] <= 0 || CycleType[pass][cycle] == kExcludedCycle) continue;
    ReestimateCyclePq(pass, cycle, chosen);
    WeighFinalCyclePq(pass, cycle);
    PreferStrongerEarlierWave(pass, cycle);
  }
  const int confirming = WeighRecordPq();
  MeasurePqRange();

  if (wespq < 1.5 || IsPoorlyConfirmed(confirming)) {
    const int supporting = TakeBestSupportedPq();
    if (!DropWeakPq(supporting)) {
      AbortForLackOfCycles();
      return;
    }
  }
  if (IsTooLongForInterval()) {
    dpq0 = 0;
  } else if (dpq0 == 0) {
    TakePqFromWavesInT();
  }
}

}  // namespace ecg
