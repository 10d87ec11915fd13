/*
 * Condenses the cycles of a pass into one row of values per lead, kRepresentativeCycle. For a lead
 * and a parameter, a short-lived ParameterChoice collects the usable cycles, sums how far each
 * candidate lies from them, and writes the mean of the two candidates with the smallest sums.
 * Choices share only the count of undisturbed cycles, taken once per pass in its reference lead.
 * The positive T wave breaks the rule of one choice per parameter: its two cycles also supply
 * kNegativeT and kTAboveSt.
 */
#include "record_analysis/delineation/comparison/representative_parameters.h"

#include <cmath>
#include <vector>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/delineation/typical_cycle.h"
#include "record_analysis/record_setup.h"

namespace ecg {
namespace {

bool IsPTiming(int parameter) { return parameter == EcgParameter::kPDuration || parameter == EcgParameter::kPq; }

// Takes in all parameters numbered up to kP, so the order of EcgParameter matters here.
bool IsOfPWave(int parameter) {
  return parameter <= EcgParameter::kP || parameter == EcgParameter::kPSharpness || IsPTiming(parameter);
}

bool IsOfStOrT(int parameter) { return parameter == EcgParameter::kSt || parameter == EcgParameter::kPositiveT; }

bool ComesEarly(int pass, int cycle) {
  const int pattern = RRPatternCode[pass][cycle];
  return pattern == kEarlyPattern || pattern == kPrematureWithPausePattern || pattern == kPrematureWithoutPausePattern;
}

/// Whether the next cycle comes so early that its P wave or its QRS may lie in the T wave.
bool NextComesTooEarly(int pass, int cycle) {
  // Reads the entry of the next cycle, so callers must keep the cycle below Cikl.
  return RRPatternCode[pass][cycle + 1] == kPrematureWithoutPausePattern ||
         (ComesEarly(pass, cycle + 1) && RRInterval[pass][cycle] < 150);
}

bool HasDisturbedT(int pass, int cycle) {
  return cycle < Cikl[pass] && RRInterval[pass][cycle] < 200 &&
         (CycleType[pass][cycle + 1] == kOtherFormCycle || NextComesTooEarly(pass, cycle));
}

bool IsOfMainGroup(int pass, int cycle) {
  return IsOrdinaryWithOnset(pass, cycle) && CycleClass[pass][cycle] == 0 && CycleQrsDuration[pass][cycle] > 0;
}

// The last cycle is left out because no next one is known that could disturb it. An interval above
// 200 samples (800 ms) counts whatever follows; a shorter one needs an ordinary next cycle that
// isn't too early.
int CountUndisturbedCycles(int pass) {
  int count = 0;
  for (int cycle = 1; cycle < Cikl[pass]; ++cycle) {
    if (!IsOfMainGroup(pass, cycle) || CycleRejected[PassReferenceLead[pass]][cycle] != kCycleAccepted) continue;
    const bool next_is_regular = CycleType[pass][cycle + 1] == kOrdinaryCycle && !NextComesTooEarly(pass, cycle);
    if (RRInterval[pass][cycle] > 200 || next_is_regular) ++count;
  }
  return count;
}

/// The choice of one parameter in one lead.
class ParameterChoice {
 public:
  ParameterChoice(int pass, int lead, int parameter) : pass_(pass), lead_(lead), parameter_(parameter) {}

  /// Cycles with a disturbed T wave are only left out when enough others remain.
  void Run(int undisturbed_cycles) {
    const auto undisturbed = static_cast<float>(undisturbed_cycles);
    // The flag only matters for kSt and kPositiveT; for other parameters both lists hold the same
    // cycles. Compared cycles may lie outside the main group: they add to the distances but can't
    // be chosen.
    const std::vector<int> compared = CyclesWithValue(undisturbed * RecordTenSecondUnits > 1.0F);
    for (const int cycle : CyclesWithValue(undisturbed > RecordTenSecondUnits)) {
      if (IsOfMainGroup(pass_, cycle)) Rank({cycle, Distance(cycle, compared)});
    }
    if (best_.cycle == 0) return;
    Take(parameter_);
    if (parameter_ != EcgParameter::kPositiveT) return;
    // The phases of a T wave only make sense together.
    Take(EcgParameter::kNegativeT);
    Take(EcgParameter::kTAboveSt);
  }

 private:
  struct Candidate {
    int cycle = 0;
    float distance = 0.0F;
  };

  float Value(int cycle, int parameter) const { return CycleParameters[lead_][cycle][parameter]; }

  std::vector<int> CyclesWithValue(bool only_undisturbed) const {
    std::vector<int> cycles;
    for (int cycle = 1; cycle <= Cikl[pass_]; ++cycle) {
      const int mark = CycleRejected[lead_][cycle];
      const bool counts = mark == kCycleAccepted || (mark != kCycleRejected && WideQrsGroupKind != WideQrsKind::kNone);
      if (!counts || !IsOrdinaryWithOnset(pass_, cycle)) continue;
      if (IsOfPWave(parameter_) && ComesEarly(pass_, cycle)) continue;  // its P wave has another origin
      if (IsOfStOrT(parameter_) && only_undisturbed && HasDisturbedT(pass_, cycle)) continue;
      // A zero would be compared like a real duration and pull the choice towards short values.
      if (IsPTiming(parameter_) && Value(cycle, parameter_) == 0) continue;
      cycles.push_back(cycle);
    }
    return cycles;
  }

  // The smallest sum belongs to a middle value, so outliers hardly matter. Values 2, 3 and 10 give
  // sums of 9, 8 and 15: the cycles with 3 and 2 win, and Take stores 2.5.
  float Distance(int cycle, const std::vector<int>& compared) const {
    float sum = 0.0F;
    for (const int other : compared) {
      const auto difference = [&](int parameter) {
        return std::abs(Value(cycle, parameter) - Value(other, parameter));
      };
      sum += difference(parameter_);
      if (parameter_ == EcgParameter::kPositiveT) {
        sum = sum + difference(EcgParameter::kNegativeT) + difference(EcgParameter::kSt);
      }
    }
    return sum;
  }

  /// Of two that are as good as equal the later one wins.
  void Rank(const Candidate& candidate) {
    const auto beats = [&](const Candidate& other) {
      return other.cycle == 0 || candidate.distance <= other.distance + 0.0001;
    };
    if (beats(best_)) {
      // The former best moves down to second, so a run of equal cycles ends with its last two.
      second_ = best_;
      best_ = candidate;
    } else if (beats(second_)) {
      second_ = candidate;
    }
  }

  // Needs a best_ above cycle 0, which Run has checked. A lone candidate is taken unchanged.
  void Take(int parameter) const {
    const float best = Value(best_.cycle, parameter);
    CycleParameters[lead_][kRepresentativeCycle][parameter] =
        second_.cycle > 0 ? (best + Value(second_.cycle, parameter)) * 0.5F : best;
  }

  const int pass_;
  const int lead_;
  const int parameter_;
  Candidate best_;
  Candidate second_;
};

}  // namespace

void SetRepresentativeParameters(int pass) {
  const int undisturbed_cycles = CountUndisturbedCycles(pass);
  for (const int lead : LeadsOfPass(pass)) {
    for (int parameter = 1; parameter <= kCycleParameters; ++parameter) {
      // Run writes these two along with kPositiveT; choices of their own could mix in values from
      // other cycles.
      const bool comes_with_positive_t = parameter == EcgParameter::kTAboveSt || parameter == EcgParameter::kNegativeT;
      if (!comes_with_positive_t) ParameterChoice(pass, lead, parameter).Run(undisturbed_cycles);
    }
  }
}

}  // namespace ecg
