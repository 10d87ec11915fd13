// Which type the beat's P wave is like: by the known types where they decide it, else by its direction.

#include "monitoring/beat_numbers.h"
#include "monitoring/p_waves/lead_waves.h"
#include "monitoring/p_waves/types/p_types.h"
#include "recording/beat_tables.h"

namespace ecg::atrial {
namespace {

/// A type that misses by this much is out of the question.
constexpr int kHopelessMismatch = 1000;

/// The first of the known types with the highest score; 0 = none.
int BestKnownType(const BeatPShape& shape, const auto& score) {
  int best_type = 0;
  int best_score = -kHopelessMismatch;
  for (int type = kSinusP; type <= kOtherAtrialP; ++type) {
    if (IsKnownPType(type) && score(shape.Against[type]) > best_score) {
      best_score = score(shape.Against[type]);
      best_type = type;
    }
  }
  return best_type;
}

/// Little ever speaks against the flat type in between. A large P wave that leans towards one of the outer types rather
/// belongs there.
int MatchNearOtherType(const BeatPShape& shape) {
  const TypeComparison& sinus = shape.Against[kSinusP];
  const TypeComparison& low = shape.Against[kLowAtrialP];
  const bool high_enough = shape.PosSum > PWaveLimit36;
  const bool deep_enough = shape.NegSum > PWaveLimit36;

  const int most_like = BestKnownType(shape, [](const TypeComparison& sums) { return sums.Margin(); });
  if (most_like == kSinusP && high_enough && sinus.TypeShiftNegative < sinus.TypeMatchSum * 0.6) return kSinusP;
  if (most_like == kLowAtrialP && deep_enough && low.TypeShiftPositive < low.TypeMatchSum * 0.6) return kLowAtrialP;

  const int lean = shape.Against[kOtherAtrialP].Shift();
  if (lean > 2 && high_enough && -sinus.Shift() * 0.5 < sinus.TypeMatchSum) return kSinusP;
  if (lean < -2 && deep_enough && low.Shift() < low.TypeMatchSum) return kLowAtrialP;
  return kOtherAtrialP;
}

int MatchByKnownTypes(const BeatPShape& shape) {
  const TypeComparison& sinus = shape.Against[kSinusP];
  switch (BestKnownType(shape, [](const TypeComparison& sums) { return -sums.TypeMismatchSum; })) {
    case kSinusP:
      return sinus.TypeMatchSum > sinus.TypeMismatchSum * 1.6 ? kSinusP : 0;
    case kLowAtrialP:
      return shape.Against[kLowAtrialP].Margin() > 0 ? kLowAtrialP : 0;
    case kOtherAtrialP:
      return MatchNearOtherType(shape);
    default:
      return 0;
  }
}

/// A P wave that has moved far from the current type belongs to the next one on the scale.
int MatchByShift(const BeatPShape& shape) {
  const int shift = shape.Against[CurrentPType].Shift();
  const int usual_size = CurrentPReference().RefPositiveSum + CurrentPReference().RefNegativeSum;
  const auto is_far = [&](int distance) { return distance > PWaveLimit60 && distance > usual_size * 0.6; };
  if (CurrentPType != kLowAtrialP && is_far(-shift)) return CurrentPType == kSinusP ? kOtherAtrialP : kLowAtrialP;
  if (CurrentPType != kSinusP && is_far(shift)) return CurrentPType == kLowAtrialP ? kOtherAtrialP : kSinusP;
  return 0;
}

int MatchByDirection(const BeatPShape& shape) {
  const TypeComparison& other = shape.Against[kOtherAtrialP];
  const bool roughly_other = IsKnownPType(kOtherAtrialP) && other.TypeMatchSum * 2 > other.TypeMismatchSum;
  const bool flat = shape.PosSum < PWaveLimit36 * 1.5 && shape.NegSum < PWaveLimit36 * 1.5;
  if (roughly_other && flat) return kOtherAtrialP;
  if (shape.IsUpright(PWaveLimit36) && shape.Against[kSinusP].TypeMismatchSum < PWaveLimit45) return kSinusP;
  if (shape.IsInverted(PWaveLimit36)) return kLowAtrialP;
  return roughly_other ? kOtherAtrialP : MatchByShift(shape);
}

int MatchInSeveralLeads(const BeatPShape& shape) {
  if (const int match = MatchByKnownTypes(shape); match != 0) return match;
  return CurrentComplex().ComplexPLeadCount >= WeakLeadScoreLimit ? MatchByDirection(shape) : 0;
}

/// One lead can only tell up from down.
int MatchInOneLead(const BeatPShape& shape) {
  if (shape.IsInverted(PWaveLimit27) || (shape.NegSum > PWaveLimit36 && shape.NegSum > shape.PosSum * 2)) {
    return kLowAtrialP;
  }
  const bool rather_upright = shape.PosSum > PWaveLimit27 && shape.PosSum > shape.NegSum * 1.1;
  return rather_upright || shape.IsUpright(PWaveLimit36) ? kSinusP : 0;
}

bool DiffersFromRecentBeatOfType(int beats_back) {
  const int beat = CurrentBeat - beats_back;
  return beat >= 1 && BeatPMatch[beat] == CurrentPType && PAlikeRecent[beats_back] == 0;
}

}  // namespace

int MatchingPType(const BeatFindings& findings, const BeatPShape& shape) {
  const bool can_be_judged = findings.PLeadWeight > PWaveFactor && MostLeadsWereCompared(CurrentComplex());
  if (!can_be_judged) return 0;

  const int match = LeadCount > 1 ? MatchInSeveralLeads(shape) : MatchInOneLead(shape);
  const TypeComparison& current = shape.Against[CurrentPType];
  if (match == CurrentPType) {
    const bool fits_badly = current.TypeMismatchSum > PWaveLimit60;
    return fits_badly && (DiffersFromRecentBeatOfType(1) || DiffersFromRecentBeatOfType(2)) ? 0 : match;
  }
  // Only a clearly lower P wave speaks against a sinus rhythm.
  return CurrentPType == kSinusP && current.Shift() > -PWaveLimit27 ? 0 : match;
}

}  // namespace ecg::atrial
