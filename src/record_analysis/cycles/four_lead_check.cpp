/*
 * Tests whether a cycle that one chest lead lacks or shows poorly is a disturbance that the other
 * leads share in a fixed proportion. IsArtefact first picks the case by which of V5 and V2 lacks
 * the complex, then lets CancelsOut combine the raw signals of two leads. A flat result excludes
 * the cycle; missing points or a window out of range count as no proof, so the cycle keeps its
 * type.
 */
#include "record_analysis/cycles/four_lead_check.h"

#include <algorithm>
#include <cstdlib>

#include "base/rounding.h"
#include "record_analysis/cycle_tables.h"

namespace ecg {
namespace {

// ---- How the complex shows in a lead

bool HasComplex(int lead, int cycle) { return QrsPointTable[kRPeak][lead][cycle] > 0; }

bool HasNeighbour(int lead, int cycle) {
  return HasComplex(lead, cycle - 1) || (cycle < kMaxCycles && HasComplex(lead, cycle + 1));
}

/// Missing although a neighbouring cycle shows, or much smaller than usual.
bool IsWeak(int lead, int cycle) {
  const int amplitude = QrsAmplitude[lead][cycle];
  const int usual = RefQrsAmplitude[lead];
  // Against a usual 42 the first limit is 30, so 29 is weak; against a usual 150 the second is 50,
  // so 45 is weak too.
  return (!HasComplex(lead, cycle) && HasNeighbour(lead, cycle)) || (amplitude < 40 && amplitude < 1 / 1.4 * usual) ||
         (amplitude < 50 && amplitude < 1 / 3.0 * usual);
}

bool IsNextToNothing(int lead, int cycle) {
  const int amplitude = QrsAmplitude[lead][cycle];
  return amplitude < 40 && amplitude <= 1 / 3.0 * RefQrsAmplitude[lead];
}

float HeightPerSample(int amplitude, int width) { return static_cast<float>(static_cast<double>(amplitude) / width); }

/// Wide, with less than half of the usual height for its width.
bool IsFlattened(int lead, int cycle) {
  const int width = QrsPointTable[kQrsEnd][lead][cycle] - QrsPointTable[kQrsOnset][lead][cycle];
  if (width <= 30) return false;
  const int usual_width = RefQrsWidth[lead];
  // Without a reference width the usual slope is 10, half of which is 5, so the fixed limit of 3
  // alone decides. With 100 over 20 samples as usual, 80 over 40 gives 2, below 2.5, and is
  // flattened.
  const float usual = usual_width > 0 ? HeightPerSample(RefQrsAmplitude[lead], usual_width) : 10.0F;
  const float height = HeightPerSample(QrsAmplitude[lead][cycle], width);
  return height < 3.0F && height < 0.5F * usual;
}

// ---- Comparison of two leads

bool HaveEqualWaves(int lead, int other, int cycle) {
  const auto equal = [&](const auto& measure) {
    const int a = measure[lead][cycle];
    const int b = measure[other][cycle];
    const int difference = std::abs(a - b);
    // The smaller wave sets the limit: 100 and 115 are equal (15 < 18), 100 and 120 are not.
    return difference < 10 || (difference < 0.18 * a && difference < 0.18 * b);
  };
  return equal(RAmplitude) && equal(SAmplitude);
}

/// Whether a combination of aVF with another lead stays flat where the two show the complex.
template <class Combination>
bool CancelsOut(int lead, int cycle, const Combination& combined) {
  constexpr int kMostSamples = 100;
  const auto& onsets = QrsPointTable[kQrsOnset];
  const auto& ends = QrsPointTable[kQrsEnd];
  const int r_peak = QrsPointTable[kRPeak][kLeadAvf][cycle];
  const int first = std::min<int>(onsets[lead][cycle], onsets[kLeadAvf][cycle]) - 2;
  const int last = std::max<int>(ends[lead][cycle], ends[kLeadAvf][cycle]) + 2;
  // A missing onset of 0 makes `first` negative and ends here. The check also keeps the loop
  // below, which looks back as far as `first`, from reading before sample 1.
  if (first < 1 || first < r_peak - 80 || last < r_peak) return false;

  const int count = std::min(last - first + 1, kMostSamples);
  int largest_step = 0;
  for (int i = first + 4; i < first + count; ++i) {
    for (int distance = 1; distance <= 4; ++distance) {
      // Only changes within 4 samples count, so a slow drift of the baseline doesn't hide that the
      // complex has cancelled out.
      largest_step = std::max(largest_step, std::abs(combined(i) - combined(i - distance)));
    }
  }
  return largest_step < 40 || (largest_step < 50 && count > 50 && QrsAmplitude[kLeadAvf][cycle] > 200);
}

bool IsArtefact(int cycle) {
  const LeadSignal& avl = RecordSignal[kLeadAvl];
  const LeadSignal& avf = RecordSignal[kLeadAvf];
  const LeadSignal& v2 = RecordSignal[kLeadV2];
  const LeadSignal& v5 = RecordSignal[kLeadV5];

  const bool v5_lacks_it = IsWeak(kLeadV5, cycle) || IsFlattened(kLeadV5, cycle);
  if (v5_lacks_it && HasComplex(kLeadAvf, cycle) && HasComplex(kLeadV2, cycle)) {
    // While V5 still shows something of the complex, aVL must also mirror aVF, so that their sum
    // is flat. When V5 has next to nothing, this proof isn't asked for.
    if (!IsNextToNothing(kLeadV5, cycle) && !CancelsOut(kLeadAvl, cycle, [&](int i) { return avl[i] + avf[i]; })) {
      return false;
    }
    return HaveEqualWaves(kLeadV2, kLeadAvf, cycle) ||
           CancelsOut(kLeadV2, cycle, [&](int i) { return v2[i] - avf[i]; });
  }

  if (!IsWeak(kLeadV2, cycle) || !HasComplex(kLeadAvf, cycle) || !HasComplex(kLeadV5, cycle)) return false;
  if (IsWeak(kLeadAvl, cycle)) return CancelsOut(kLeadV5, cycle, [&](int i) { return avf[i] - v5[i]; });
  // Flat when aVF is the inverse of V5 at three quarters of its size: 40 in V5 and -30 in aVF add
  // up to 0.
  return CancelsOut(kLeadV5, cycle, [&](int i) { return avf[i] + RoundHalfEven(0.75 * v5[i]); });
}

}  // namespace

void CheckFourLeadCycle(int pass, int cycle) {
  if (IsArtefact(cycle)) CycleType[pass][cycle] = kExcludedCycle;
}

}  // namespace ecg
