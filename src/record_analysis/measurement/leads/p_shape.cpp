/*
 * Reduces the two phases of a lead's P wave to one height and one shape code, then codes how
 * pointed the apex is. Two phases are looked for first, in the lead's row and then in MeanAp1 and
 * MeanAp2; a code for a single direction is given only if both fail.
 */
#include "record_analysis/measurement/leads/p_shape.h"

#include <algorithm>

#include "record_analysis/cycle_parameters.h"
#include "record_analysis/measurement/result_codes.h"
#include "record_analysis/p_waves/characteristic_p_waves.h"

namespace ecg {
namespace {

/// Both phases stand out from the noise, and neither is dwarfed by the other.
bool PhasesComparable(float up, float down) {
  // Heights of 0.3 and 0.25 pass, though each is below the 0.4 that counts by itself. The lower
  // limits come first and keep zero out of the divisions.
  return up > 0.24 && down > 0.24 && up + down > 0.5F && up / down < 4.0F && down / up < 4.0F;
}

int PShape(int lead) {
  const float up = EcgResult.Parameters[lead][EcgParameter::kPositiveP];
  const float down = EcgResult.Parameters[lead][EcgParameter::kNegativeP];
  if ((up >= 0.4 && down >= 0.4) || PhasesComparable(up, down)) return WaveCode::kBiphasicP;
  if ((MeanAp1[lead] > 0.4 && MeanAp2[lead] > 0.4) || PhasesComparable(MeanAp1[lead], MeanAp2[lead])) {
    return WaveCode::kBiphasicP;
  }
  if (down >= 0.3) return WaveCode::kInvertedP;
  return up >= 0.3 ? WaveCode::kUprightP : WaveCode::kSmallP;
}

}  // namespace

void ClassifyPShape(int lead) {
  auto& row = EcgResult.Parameters[lead];
  auto& codes = EcgResult.LeadCodes[lead];
  row[EcgParameter::kP] = std::max<float>(row[EcgParameter::kPositiveP], row[EcgParameter::kNegativeP]);
  codes[EcgLeadCode::kPShape] = PShape(lead);

  // Averaging rounds an apex off.
  Single& sharpness = row[EcgParameter::kPSharpness];
  // The reference updates the row as well, so the code below agrees with the stored value.
  sharpness = std::max<float>(sharpness, CycleParameters[lead][kRepresentativeCycle][EcgParameter::kPSharpness]);
  codes[EcgLeadCode::kPSharpness] = sharpness < 90.0F ? ApexSharpness::kRounded : ApexSharpness::kPointed;
}

}  // namespace ecg
