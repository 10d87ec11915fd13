#include "record_analysis/measurement/record/electrical_axis.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/angles.h"
#include "base/rounding.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/measurement/record/qrs_heights.h"
#include "record_analysis/measurement/result_codes.h"

namespace ecg {
namespace {

using measurement::QrsHeights;
using measurement::QrsOf;

/// The R waves less the S waves; two of a kind are added when a wave of the other kind divides them.
float NetHeight(const QrsHeights& qrs) {
  const bool two_r = qrs.first_r > 0 && qrs.second_r > 0 && qrs.first_s > 0;
  const bool two_s = qrs.first_s > 0 && qrs.second_s > 0 && qrs.second_r > 0;
  return (two_r ? qrs.first_r + qrs.second_r : qrs.r) - (two_s ? qrs.first_s + qrs.second_s : qrs.s);
}

float LargestNegativeWave(int lead) { return std::max(QrsOf(lead).q, QrsOf(lead).s); }

/// Above 0 when the complex of the lead points upwards.
float Dominance(int lead) { return QrsOf(lead).r - LargestNegativeWave(lead); }

// ---- The angle

/// The direction with this tangent that points to the patient's left (`leftward` above 0) or right.
int Direction(double tangent, float leftward) {
  const int angle = RoundHalfEven(std::atan(tangent) * kDegreesPerRadian);
  if (leftward > 0) return angle;
  return angle <= 0 ? angle + 180 : angle - 180;
}

/// In such a record leads 5 and 6 lie at 0 and 60 degrees, as I and II do.
int AngleOfFourLeads() {
  const float first = NetHeight(QrsOf(kLeadAvl));
  const float second = NetHeight(QrsOf(kLeadAvf));
  if (first == 0) return second > 0 ? 60 : -120;
  return Direction((second - 0.5 * first) / (first * std::numbers::sqrt3 * 0.5), first);
}

int AngleOfTwelveLeads() {
  const float leftward = NetHeight(QrsOf(kLeadI)) - QrsOf(kLeadI).q;
  const float downward = NetHeight(QrsOf(kLeadAvf)) - QrsOf(kLeadAvf).q;
  if (leftward == 0) return downward > 0 ? 90 : -90;
  const int angle = Direction(downward / leftward, leftward);
  // Near 180 degrees the largest wave of aVF tells the side.
  if (angle > 155 && Dominance(kLeadAvf) < 0) return -175;
  if (angle < -155 && Dominance(kLeadAvf) > 0) return 175;
  return angle;
}

// ---- Deep S waves in I, II and III

float SDuration(int lead) { return EcgResult.Parameters[lead][EcgParameter::kSDuration]; }

bool AllHaveAnSWave() {
  constexpr double kLeastDuration = 0.019;  // five samples reach it
  const QrsHeights third = QrsOf(kLeadIII);
  // Without an R wave before it, the S of lead III is measured as Q.
  const float third_duration =
      std::max<float>(SDuration(kLeadIII), EcgResult.Parameters[kLeadIII][EcgParameter::kQDuration]);
  return SDuration(kLeadI) > kLeastDuration && SDuration(kLeadII) > kLeastDuration && third_duration > kLeastDuration &&
         QrsOf(kLeadI).s > 0.5 && QrsOf(kLeadII).s > 1.4 && std::max(third.s, third.q) > 0.5;
}

/// Deep by itself or against R; small complexes need less.
bool HasDeepS(int lead, bool small_complexes) {
  const QrsHeights qrs = QrsOf(lead);
  if (qrs.s > 3.0 || qrs.s > 0.4 * qrs.r) return true;
  const bool wide = qrs.s > 2.0 && SDuration(lead) >= 0.04;
  if (lead == kLeadII) return wide || (small_complexes && qrs.s > 0.25F * qrs.r);
  return (wide && qrs.s > 0.35 * qrs.r) || (small_complexes && qrs.s > 0.22 * qrs.r);
}

bool HasDeepSPattern() {
  constexpr int kLeads[] = {kLeadI, kLeadII, kLeadIII};
  const bool small = std::ranges::all_of(kLeads, [](int lead) { return QrsOf(lead).r + QrsOf(lead).s < 10; });
  return AllHaveAnSWave() && std::ranges::all_of(kLeads, [small](int lead) { return HasDeepS(lead, small); });
}

// ---- The class

struct Axis {
  int axis_class;
  int angle;
};

/// The angle is only good enough to tell which border between two classes is near. The side is told by the lead that
/// stands at right angles to that border, as a doctor reads it, and the angle is moved to that side. A record without
/// those leads goes by the angle.
Axis Classify(int angle) {
  const bool twelve = RecordLeadCount == kMaxLeads;
  // `border` is the lowest angle of `upper_class`.
  const auto at_border = [angle](int border, int upper_class, bool above) {
    return above ? Axis{upper_class, std::max(angle, border)} : Axis{upper_class + 1, std::min(angle, border - 1)};
  };
  const auto by_lead = [&](int border, int upper_class, bool lead_says_above) {
    return at_border(border, upper_class, twelve ? lead_says_above : angle >= border);
  };

  if (angle > 110) return by_lead(120, AxisClass::kFarRight, Dominance(kLeadAvr) >= 0);
  if (angle > 80) return by_lead(90, AxisClass::kRight, Dominance(kLeadI) < 0);
  if (angle > 60) {
    const bool avl_down = Dominance(kLeadAvl) < 0 && -Dominance(kLeadAvl) > 0.2 * LargestNegativeWave(kLeadAvl);
    return by_lead(70, AxisClass::kVertical, avl_down && QrsOf(kLeadI).s > 0.6);
  }
  if (angle > 30) {
    const bool third_up = Dominance(kLeadIII) > 0 && Dominance(kLeadIII) > 0.2 * QrsOf(kLeadIII).r;
    return by_lead(40, AxisClass::kNormal, third_up);
  }
  if (angle > -10) return at_border(0, AxisClass::kHorizontal, Dominance(kLeadAvf) >= 0);
  if (angle > -40) return by_lead(-29, AxisClass::kLeft, Dominance(kLeadII) > 0);
  return {AxisClass::kFarLeft, angle};
}

void Store(const Axis& axis) {
  EcgResult.RecordCodes[EcgRecordCode::kAxis] = axis.axis_class;
  ResultValue(EcgParameter::kAxis) = axis.angle;
}

}  // namespace

void ComputeElectricalAxis() {
  if (LeadCount == 4 && LeadList[1] == kLeadAvl && LeadList[2] == kLeadAvf) {
    Store(Classify(AngleOfFourLeads()));
  } else if (RecordLeadCount >= kMaxLeads) {
    const int angle = AngleOfTwelveLeads();
    Store(HasDeepSPattern() ? Axis{AxisClass::kDeepSWaves, angle} : Classify(angle));
  }
}

}  // namespace ecg
