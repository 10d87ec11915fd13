// The beat's P wave against each type, lead by lead.

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/previous_t_wave.h"
#include "monitoring/p_waves/types/p_phases.h"
#include "monitoring/p_waves/types/p_types.h"

namespace ecg::atrial {
namespace {

bool ShowsItsShape(int lead) {
  const int deflection = CurrentComplex().ComplexLargestDeflection[lead];
  const bool noise_is_as_large = deflection >= 5 && deflection * 0.7 > LeadPAmplitude[lead] &&
                                 deflection * 0.7 >= CurrentPReference().RefPositive[lead];
  return LeadPValid[lead] > 0 && deflection < kNoisyDeflection && !PreviousTWaveIsDisturbed(lead, 20) &&
         !noise_is_as_large;
}

/// By how much a wave is more upright than another: by a higher positive phase, or by a flatter negative one.
int Lift(PPhases wave, PPhases other) {
  return std::max({0, wave.positive - other.positive, other.negative - wave.negative});
}

/// Share of the larger phase in a wave: 1 for a wave of one phase, 0.5 for two equal ones.
float Dominance(PPhases wave, int swing) {
  if (swing <= 0) return 1;
  return static_cast<float>(static_cast<double>(std::max(wave.positive, wave.negative)) / swing);
}

/// Only a move towards the other types counts against a type.
int DirectedDifference(int type, int lead) {
  const PPhases wave = PhasesOfLead(lead);
  const PPhases usual = PhasesOfType(PReferenceTable[type], lead);
  const bool is_most_upright = type == kSinusP || (type == kOtherAtrialP && !IsKnownPType(kSinusP));
  if (!is_most_upright) return Lift(wave, usual);

  const int drop = Lift(usual, wave);
  const int usual_swing = PReferenceTable[type].RefSwing[lead];
  if (type != kSinusP || LeadPAmplitude[lead] <= usual_swing * 0.75) return drop;
  // A biphasic sinus P wave that keeps its size shifts easily between its phases.
  return RoundHalfEven(static_cast<float>(drop) * Dominance(wave, wave.Swing()) * Dominance(usual, usual_swing));
}

void CompareNotches(int votes, bool notched, TypeComparison& sums) {
  if (notched) {
    ++(votes > 0 ? sums.TypeMatchSum : sums.TypeMismatchSum);
  } else if (votes > 3) {
    sums.TypeMismatchSum += votes;
  }
}

/// Returns the type that the lead is most like; 0 = none.
int CompareLead(int lead, float weight, BeatPShape& shape) {
  const PPhases wave = PhasesOfLead(lead);
  int best_type = 0;
  int best_margin = 0;
  for (int type = kSinusP; type <= kOtherAtrialP; ++type) {
    const PReference& reference = PReferenceTable[type];
    if (reference.RefLeadValid[lead] <= 0) continue;

    const PPhases usual = PhasesOfType(reference, lead);
    const int common = CommonHeight(wave, usual);
    const int difference = DirectedDifference(type, lead);
    if (common - difference > best_margin) {
      best_margin = common - difference;
      best_type = type;
    }

    TypeComparison& sums = shape.Against[type];
    sums.TypeShiftPositive += Lift(wave, usual);
    sums.TypeShiftNegative += Lift(usual, wave);
    sums.TypeMatchSum += RoundHalfEven(static_cast<float>(common) * weight);
    sums.TypeMismatchSum += RoundHalfEven(static_cast<float>(difference) * weight);
    CompareNotches(reference.RefNotchVotes[lead], LeadPComposite[lead] > 0, sums);
  }
  return best_type;
}

}  // namespace

void CompareWithPTypes(const BeatFindings& findings, BeatPShape& shape) {
  float excluded_weight = 0;
  for (int lead = 1; lead <= LeadCount; ++lead) {
    const float weight = findings.LeadRowDistanceRatio[lead];
    if (ShowsItsShape(lead)) {
      LeadPRefMatch[lead] = CompareLead(lead, weight, shape);
    } else {
      LeadPRefMatch[lead] = 0;
      excluded_weight += weight;
    }
  }
  CurrentComplex().ComplexPExcludedWeight = excluded_weight;
  CurrentComplex().ComplexPShift = shape.Against[CurrentPType].Shift();
}

}  // namespace ecg::atrial
