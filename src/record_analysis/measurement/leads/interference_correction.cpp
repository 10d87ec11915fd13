#include "record_analysis/measurement/leads/interference_correction.h"

#include <algorithm>

#include "record_analysis/atrial_waves/atrial_waves.h"
#include "record_analysis/measurement/leads/measured_lead.h"
#include "record_analysis/measurement/leads/st_t_codes.h"
#include "record_analysis/measurement/result_codes.h"
#include "record_analysis/rhythm/record_rhythm.h"

namespace ecg {
namespace {

using measurement::MeasuredLead;

/// Atrial waves this large in one lead leave a fifth of their height in the others, in the unit of EcgResult.
double SpreadOfAtrialWaves() { return LargestAtrialWaveAmplitude * 0.02; }
bool AtrialWavesSpread() { return SpreadOfAtrialWaves() > 0.5; }

float AtrialInterference(const MeasuredLead& lead) {
  const bool flutter =
      RhythmFindings[RhythmFinding::kRegularFlutter] != 0 || RhythmFindings[RhythmFinding::kIrregularFlutter] != 0;
  const bool other_waves =
      RhythmFindings[RhythmFinding::kFibrillation] != 0 || RhythmFindings[RhythmFinding::kAtrialTachycardia] != 0;
  if (!flutter && !other_waves) return 0.0F;

  // Flutter waves keep in step with the beats, so that no choice of cycles evens them out.
  float height = lead.row[EcgParameter::kFibrillation] * (flutter ? 1.0F : 0.5F);
  height = std::max(height, static_cast<float>(LeadAtrialWaveAmplitude[lead.number] * 0.1));
  // What was measured as a P wave is one of them then.
  if (AtrialWavesSpread()) height = std::max<float>(height, lead.row[EcgParameter::kP]);
  return height;
}

float MovedTowards(float value, float goal, float step) { return std::clamp(goal, value - step, value + step); }

/// Even in a quiet lead, a shallow negative phase of T may be an atrial wave.
void DoubtBiphasicT(const MeasuredLead& lead) {
  Single& down = lead.row[EcgParameter::kNegativeT];
  if (lead.codes[EcgLeadCode::kT] != WaveShape::kBiphasic || down >= 1.0 || !AtrialWavesSpread()) return;
  down = std::max(down - SpreadOfAtrialWaves(), 0.0);
  lead.codes[EcgLeadCode::kT] = lead.row[EcgParameter::kPositiveT] > 0.8 ? WaveShape::kPositive : WaveShape::kFlat;
}

void CorrectAmplitudes(const MeasuredLead& lead, float interference) {
  lead.row[EcgParameter::kSt] = MovedTowards(lead.row[EcgParameter::kSt], 0.0F, interference);
  for (const int parameter : {EcgParameter::kQ, EcgParameter::kNegativeT}) {
    lead.row[parameter] = MovedTowards(lead.row[parameter], lead.MeanOf(parameter), interference);
  }
  const float r = lead.row[EcgParameter::kR];
  Single& t = lead.row[EcgParameter::kPositiveT];
  if (t >= r) t = std::max(t - interference, 0.5F * r);
}

/// The phases have to be higher to count than in a quiet lead.
int ShapeOfDisturbedT(const MeasuredLead& lead) {
  const float up = lead.row[EcgParameter::kPositiveT];
  const float down = lead.row[EcgParameter::kNegativeT];
  if ((up >= 0.6 && down >= 0.6 && down > 0.25F * up) || (up >= 0.9 && down >= 0.9)) return WaveShape::kBiphasic;
  if (up > 0.8) return ShapeOfUprightT(lead, 12);
  if (down > 2.0) return WaveShape::kNegative;
  return up < down && down > 0.3 ? WaveShape::kSlightlyNegative : WaveShape::kFlat;
}

void DoubtSplitQrs(const MeasuredLead& lead, float interference) {
  const bool tall_wide_r = lead.row[EcgParameter::kR] > 7.0F && lead.row[EcgParameter::kRWidth] > 0.04;
  if (tall_wide_r) return;  // as a conduction block makes it
  const float smaller_r = std::min<float>(lead.row[EcgParameter::kFirstR], lead.row[EcgParameter::kSecondR]);
  SmallInt& split = lead.codes[EcgLeadCode::kRs];
  if (split == WaveCode::kSecondR && smaller_r < 1.8 * interference) split = 0;
  if (split == WaveCode::kNotchedQrs && interference > 0.4) split = 0;
}

void Correct(const MeasuredLead& lead) {
  const float interference = std::max(AtrialInterference(lead), 0.5F * lead.row[EcgParameter::kTremor]);
  if (interference > 0.1) {
    CorrectAmplitudes(lead, interference);
    lead.codes[EcgLeadCode::kT] = ShapeOfDisturbedT(lead);
  } else {
    DoubtBiphasicT(lead);
  }
  DoubtSplitQrs(lead, interference);
}

}  // namespace

void CorrectForAtrialWaves() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (const int lead : LeadsOfPass(pass)) Correct(MeasuredLead(pass, lead));
  }
}

}  // namespace ecg
