#include "record_analysis/delineation/comparison/averaged_cycles.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "base/rounding.h"
#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

/// Numbers of cycles in the order of time.
using Cycles = std::vector<int>;

int Count(const Cycles& cycles) { return static_cast<int>(cycles.size()); }

class LeadAveraging {
 public:
  LeadAveraging(int pass, int lead) : pass_(pass), lead_(lead) {}

  void Run() const {
    Cycles cycles = Candidates();
    const int candidates = Count(cycles);
    if (candidates >= wanted_ || WideQrsGroupKind != WideQrsKind::kNone) cycles = WithoutOutliers(cycles);
    const bool can_spare_more = Count(cycles) > wanted_ && Count(cycles) - 1 > 5.0 / 9.0 * candidates;
    if (can_spare_more) DropMistimed(cycles);
    Average(cycles);
  }

 private:
  Cycles CyclesWhere(auto qualifies) const {
    Cycles cycles;
    for (int cycle = 1; cycle <= Cikl[pass_]; ++cycle) {
      if (qualifies(cycle)) cycles.push_back(cycle);
    }
    return cycles;
  }

  /// The cycles of the reference form; when they are too few, the whole main group; else whatever the lead has.
  Cycles Candidates() const {
    const auto& rejected = CycleRejected[lead_];
    const auto in_main_group = [&](int cycle) {
      return rejected[cycle] == kCycleAccepted && CycleClass[pass_][cycle] == WideQrsKind::kNone;
    };
    Cycles cycles =
        CyclesWhere([&](int cycle) { return in_main_group(cycle) && ReferenceFormMatch[pass_][cycle] == 1; });
    if (Count(cycles) < wanted_) cycles = CyclesWhere(in_main_group);
    if (Count(cycles) >= wanted_) return cycles;
    if (WideQrsGroupKind != WideQrsKind::kNone) {
      return CyclesWhere([&](int cycle) { return rejected[cycle] != kCycleRejected; });
    }
    return CyclesWhere([&](int cycle) { return rejected[cycle] == kCycleAccepted; });
  }

  // ---- Amplitudes

  /// The tolerance grows until enough cycles are left, or all of them.
  Cycles WithoutOutliers(const Cycles& all) const {
    for (float tolerance = 1.0F;; tolerance += 0.5F) {
      Cycles kept = all;
      for (const int parameter :
           {EcgParameter::kQ, EcgParameter::kFirstR, EcgParameter::kSecondR, EcgParameter::kS, EcgParameter::kTAboveSt,
            EcgParameter::kSt, EcgParameter::kPositiveT, EcgParameter::kNegativeT}) {
        DropFarthestOutlier(kept, parameter, tolerance);
      }
      const int left = Count(kept);
      const bool enough = left >= wanted_ && left >= 0.75 * Count(all);
      const bool tolerant_enough = left >= 3 && tolerance >= 5.0F;
      if (enough || tolerant_enough || left == Count(all)) return kept;
    }
  }

  void DropFarthestOutlier(Cycles& cycles, int parameter, float tolerance) const {
    const auto distance = [&](int cycle) {
      return std::abs(CycleParameters[lead_][cycle][parameter] -
                      CycleParameters[lead_][kRepresentativeCycle][parameter]);
    };
    const auto farthest = std::ranges::max_element(cycles, {}, distance);
    if (farthest != cycles.end() && TooFar(parameter, distance(*farthest), tolerance)) cycles.erase(farthest);
  }

  bool TooFar(int parameter, float distance, float tolerance) const {
    switch (parameter) {
      case EcgParameter::kFirstR:
      case EcgParameter::kSecondR:
      case EcgParameter::kS:  // large waves vary with the breath
        return distance > tolerance && (1.5F * distance > LeadFormAmplitude[lead_] || distance > 5 * tolerance);
      case EcgParameter::kSt:
        return 2 * distance > tolerance;
      default:
        return distance > tolerance;
    }
  }

  // ---- Timing

  /// The QRS onset as the landmark of the reference lead gives it: a peak is found more exactly than an onset. Without
  /// that landmark it lies at or before the start of the record.
  int AlignedOnset(int cycle) const {
    if (PassReferenceLead[pass_] == 0) return 0;
    return CycleLandmarkTable[PassReferenceLead[pass_]][cycle][ReferenceLandmark[pass_]] - ReferenceLandmarkOffset;
  }

  int OnsetError(int cycle) const {
    return std::abs(AlignedOnset(cycle) - CycleLandmarkTable[lead_][cycle][Landmark::kQrsOnset]);
  }

  int EndError(int cycle) const {
    return std::abs(CyclePoint[Landmark::kJPoint][pass_][cycle] - CycleLandmarkTable[lead_][cycle][Landmark::kJPoint]);
  }

  /// Cycles whose QRS lies elsewhere in this lead than in the others would blur the average.
  void DropMistimed(Cycles& cycles) const {
    int tolerance = 6;
    const auto in_time = [&](int cycle) { return OnsetError(cycle) < tolerance && EndError(cycle) < tolerance; };
    for (; tolerance < 20; ++tolerance) {
      const int count = static_cast<int>(std::ranges::count_if(cycles, in_time));
      if (count >= 3 && count >= 0.75 * Count(cycles)) break;
    }
    std::erase_if(cycles,
                  [&](int cycle) { return OnsetError(cycle) >= tolerance || EndError(cycle) >= 1.5 * tolerance; });
  }

  void Average(const Cycles& cycles) const {
    Table<int, 1, kAveragedCycleLength> sums{};
    int count = 0;
    for (const int cycle : cycles) {
      const int start = AlignedOnset(cycle) - AveragedCyclePreOnset;
      if (start < 1 || start + kAveragedCycleLength > RecordLength) continue;
      ++count;
      for (int i = 1; i <= kAveragedCycleLength; ++i) sums[i] += RecordSignal[lead_][start + i];
    }
    for (int i = 1; i <= kAveragedCycleLength; ++i) AveragedCycle[lead_][i] = RoundedMean(sums[i], count);
    if (count == 0) CycleRejected[lead_][kRepresentativeCycle] = kCycleRejected;
  }

  const int pass_;
  const int lead_;
  /// So many cycles make a good average.
  const float wanted_ = 3 * RecordTenSecondUnits;
};

}  // namespace

void BuildAveragedCycles() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const int lead : LeadsOfPass(pass)) LeadAveraging(pass, lead).Run();
  }
}

}  // namespace ecg
