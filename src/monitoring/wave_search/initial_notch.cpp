// The delta wave of pre-excitation: a notch or a slow start in the first large limb of the QRS.

#include "base/rounding.h"
#include "monitoring/wave_search/final_tests.h"
#include "recording/recorder_constants.h"

namespace ecg::wave_search {
namespace {

struct Limb {
  int base;
  int tip;
  int polarity;
};

/// To the first wave that is neither small nor early, from the wave before it. Without such a wave the tip is none.
Limb FindFirstLargeLimb(const WaveSearchState& qrs) {
  const struct {
    int tip;
    int polarity;
    int least_size;
  } waves[] = {{qrs.Q, kDownwards, 15}, {qrs.R, kUpwards, 15}, {qrs.S, kDownwards, 30}};
  int base = qrs.Onset;
  for (const auto& [tip, polarity, least_size] : waves) {
    if (tip <= qrs.Onset) continue;
    if (tip - qrs.Onset >= Dur20 && polarity * qrs.Height(tip) >= least_size) return {base, tip, polarity};
    base = tip;
  }
  return {base, kNoPosition, kUpwards};
}

/// Clear of both ends of the limb.
bool IsWithinLimb(const WaveSearchState& qrs, const Limb& limb, int position) {
  return limb.polarity * qrs.Rise(limb.base, position) > 20 && limb.polarity * qrs.Rise(position, limb.tip) > 30;
}

// The divisors 3 and 4 below make slopes per 5 ms out of changes over 15 and 20 ms.

/// A short stretch that is flatter than the limb on both sides of it.
bool StartsNotch(SignalAround at, int polarity) {
  const float before = SlopePerSample(polarity * -at[-Dur15], 3);
  for (int length = 2; length <= Dur20; ++length) {
    const float within = SlopePer5Ms(polarity * at[length], length);
    if (within < 0.7 * before && within < 0.7 * SlopePerSample(polarity * (at[length + Dur15] - at[length]), 3)) {
      return true;
    }
  }
  return false;
}

/// A rise that has been going on for a while becomes much steeper here.
bool EndsSlur(SignalAround at) {
  const float earlier = SlopePerSample(at[-Dur15] - at[-2 * Dur15], 3);
  const float before = SlopePerSample(-at[-Dur15], 3);
  const float after = SlopePerSample(at[Dur20], 4);
  return (earlier > 10.0F && before < 1.2 * earlier && before < 0.7 * after) ||
         (earlier > 4.0F && before < 0.5 * after);
}

/// Only the first 70 % of the limb count: towards its tip every wave flattens.
int FindNotchOrSlur(const WaveSearchState& qrs, const Limb& limb) {
  const int highest = RoundHalfEven(0.7 * (limb.polarity * qrs.Rise(limb.base, limb.tip)));
  for (int position = limb.base + Dur15; position < limb.tip - Dur20; ++position) {
    const bool is_low = limb.polarity * qrs.Rise(limb.base, position + 3) < highest;
    if (is_low && IsWithinLimb(qrs, limb, position) && StartsNotch(qrs.Around(position), limb.polarity)) {
      return position;
    }
  }
  if (limb.polarity == kDownwards) return kNoPosition;
  for (int position = limb.base + Dur30; position < limb.tip - Dur15; ++position) {
    const bool is_low = qrs.Rise(limb.base, position) < highest;
    if (is_low && IsWithinLimb(qrs, limb, position) && EndsSlur(qrs.Around(position))) return position;
  }
  return kNoPosition;
}

}  // namespace

void FindInitialNotch(WaveSearchState& qrs) {
  const bool has_early_notch = qrs.ExcursionAmplitude > 20 && 2 * (qrs.Notch - qrs.Onset) < qrs.ComplexWidth;
  if (has_early_notch) return;
  const Limb limb = FindFirstLargeLimb(qrs);
  if (!IsPosition(limb.tip)) return;
  const int notch = FindNotchOrSlur(qrs, limb);
  if (!IsPosition(notch)) return;
  qrs.Notch = notch;
  qrs.ExcursionWidth = kSlurWidth;
}

}  // namespace ecg::wave_search
