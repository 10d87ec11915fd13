#include "record_analysis/measurement/record/qrs_patterns.h"

#include <algorithm>
#include <cmath>

#include "record_analysis/cycle_tables.h"
#include "record_analysis/measurement/record/qrs_heights.h"
#include "record_analysis/measurement/result_codes.h"

namespace ecg {
namespace {

using measurement::QrsOf;

float RMinusS(int lead) { return QrsOf(lead).r - QrsOf(lead).s; }
float RPlusS(int lead) { return QrsOf(lead).r + QrsOf(lead).s; }

/// The chest lead (1..6) in which R and S are most nearly equal, where the complexes turn over between V1 and V6.
void FindTransitionZone() {
  const float sign = RMinusS(kLeadV1) > 0 ? 1.0F : -1.0F;
  const auto like_v1 = [sign](int lead) { return sign * RMinusS(lead); };
  if (like_v1(kLeadV1) <= 0 || like_v1(kLeadV6) >= 0) return;

  int before = kLeadV1;
  for (int lead = kLeadV2; lead <= kLeadV5; ++lead) {
    if (like_v1(lead) > 0) before = lead;
  }
  const int after = before + 1;
  const float lean = like_v1(before) + like_v1(after);
  // Of two leads that are equally near, the transition has the smaller complex.
  const bool by_size = std::abs(lean) < 0.3 && std::abs(RPlusS(before) - RPlusS(after)) > 0.3;
  const bool in_first = by_size ? RPlusS(before) < RPlusS(after) : lean < 0;
  EcgResult.RecordCodes[EcgRecordCode::kTransitionZone] = (in_first ? before : after) - kLeadV1 + 1;
}

float LargestComplex(int first_lead, int last_lead) {
  float largest = 0.0F;
  for (int lead = first_lead; lead <= last_lead; ++lead) largest = std::max(largest, QrsOf(lead).PeakToPeak());
  return largest;
}

void CheckVoltage() {
  if (LargestComplex(kLeadI, kLeadAvf) < 6.1) {
    EcgResult.RecordCodes[EcgRecordCode::kLowVoltage] = LowVoltage::kLimbLeads;
  } else if (LargestComplex(kLeadV1, kLeadV6) <= 10.0) {
    EcgResult.RecordCodes[EcgRecordCode::kLowVoltage] = LowVoltage::kChestLeads;
  }
}

/// Which ventricle a limb lead faces: the right one as V1 does, or the left one as V6 does.
enum class Facing { kNeither, kSmallComplex, kRightVentricle, kLeftVentricle };

Facing FacingOf(int lead) {
  if (RPlusS(lead) < 5.0) return Facing::kSmallComplex;
  const bool like_v1 = RMinusS(lead) * RMinusS(kLeadV1) > 0;
  const bool v6_like_v1 = RMinusS(kLeadV6) * RMinusS(kLeadV1) > 0;
  if (like_v1 == v6_like_v1) return Facing::kLeftVentricle;
  return like_v1 ? Facing::kRightVentricle : Facing::kNeither;
}

/// A horizontal heart turns its left ventricle to the left arm, a vertical one to the feet.
int ElectricalPosition() {
  const Facing arm = FacingOf(kLeadAvl);
  const Facing feet = FacingOf(kLeadAvf);
  if (arm == Facing::kLeftVentricle) {
    if (feet == Facing::kLeftVentricle) return HeartPosition::kIntermediate;
    if (feet == Facing::kSmallComplex) return HeartPosition::kSemiHorizontal;
    if (feet == Facing::kRightVentricle) return HeartPosition::kHorizontal;
  } else if (feet == Facing::kLeftVentricle) {
    if (arm == Facing::kSmallComplex) return HeartPosition::kSemiVertical;
    if (arm == Facing::kRightVentricle) return HeartPosition::kVertical;
  }
  return HeartPosition::kIndeterminate;
}

}  // namespace

void ClassifyQrsPatterns() {
  if (RecordLeadCount < kMaxLeads) return;
  FindTransitionZone();
  CheckVoltage();
  EcgResult.RecordCodes[EcgRecordCode::kElectricalPosition] = ElectricalPosition();
}

}  // namespace ecg
