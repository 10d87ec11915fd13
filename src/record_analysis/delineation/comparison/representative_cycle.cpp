/*
 * Picks the cycle whose delay from QRS onset to a landmark is shared by the most others. The
 * delays are collected first, then compared under a tolerance that widens by one sample until some
 * cycle has enough support. Close agreement therefore wins over a larger group that agrees only
 * loosely.
 */
#include "record_analysis/delineation/comparison/representative_cycle.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

struct TimedCycle {
  int cycle;
  /// Samples from the QRS onset to the landmark.
  int delay;
};

std::vector<TimedCycle> TimeCycles(int pass, int lead, int landmark, bool relaxed) {
  std::vector<TimedCycle> cycles;
  for (int cycle = 1; cycle <= Cikl[pass]; ++cycle) {
    if (!IsAcceptedIn(lead, cycle) || CycleType[pass][cycle] != kOrdinaryCycle) continue;
    if (landmark == Landmark::kRApex && !relaxed && !HasPlainR(lead, cycle)) continue;
    const int delay = CycleLandmarkTable[lead][cycle][landmark] - CycleQrsOnset[pass][cycle];
    // Set to 0 even where the lead's own onset is off the common one, so that all these cycles
    // agree.
    if (landmark == Landmark::kQrsOnset) {
      cycles.push_back({cycle, 0});
    } else if (delay > 0) {
      cycles.push_back({cycle, delay});
    }
  }
  return cycles;
}

}  // namespace

bool HasPlainR(int lead, int cycle) {
  return CycleLandmarkTable[lead][cycle][Landmark::kSecondRApex] == 0 &&
         CycleFormCodes[lead][cycle][EcgLeadCode::kRs] != WaveCode::kNotchedQrs;
}

int ChooseRepresentativeCycle(int pass, int lead, int landmark, int usable_count, bool relaxed) {
  const std::vector<TimedCycle> cycles = TimeCycles(pass, lead, landmark, relaxed);
  const int widest_tolerance = relaxed ? 9 : 4;
  int chosen = 0;
  int best_support = 0;
  for (int tolerance = 1; tolerance <= widest_tolerance && chosen == 0; ++tolerance) {
    for (const TimedCycle& candidate : cycles) {
      // Tolerance 1 asks for equal delays. With delays 10, 10, 11, 14 and usable_count 4,
      // tolerance 2 gives the first cycle a support of 2, which is half of 4.
      const auto agrees = [&](const TimedCycle& other) { return std::abs(other.delay - candidate.delay) < tolerance; };
      // Less the candidate, which agrees with itself.
      const int support = static_cast<int>(std::ranges::count_if(cycles, agrees)) - 1;
      // Fewer cycles will do when there would be no choice otherwise.
      const float per_ten_seconds = tolerance == widest_tolerance && chosen == 0 ? 1.0F : 3.0F;
      const bool is_enough =
          support >= 0.5 * usable_count || static_cast<float>(support) > per_ten_seconds * RecordTenSecondUnits;
      // On a tie the earlier cycle stays.
      if (!is_enough || support <= best_support) continue;
      chosen = candidate.cycle;
      best_support = support;
    }
  }
  return chosen;
}

}  // namespace ecg
