#include "monitoring/fibrillation/rr_slopes.h"

#include "monitoring/beat_classes.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

// The rules are written for intervals that grow, and see a shrinking run with the opposite sign.
constexpr int kLonger = 1;
constexpr int kShorter = -1;

bool FollowsTheAtria(int beat) {
  return HasClass(beat,
                  kSupraventricularGroup | CodeSet{kNormalBeat, kArtefactBeat, kLateBeat, kPauseBeat, kConductionBeat});
}

int Rise(int from, int to, int sign) { return sign * (BeatRR[to] - BeatRR[from]); }

/// From two beats before this one the interval grows by more than 65 ms within three to five beats.
bool StartsSlope(int beat, int sign) {
  const int foot = beat - 2;
  const auto grows_at = [&](int other) { return FollowsTheAtria(other) && Rise(other - 1, other, sign) > 1; };
  const auto high_at = [&](int other) { return Rise(foot, other, sign) > Dur65; };

  const bool steady_start = grows_at(beat - 1) && grows_at(beat);
  if (steady_start && high_at(beat)) return true;
  const bool start_with_dip = Rise(foot, beat - 1, sign) > Dur25 && Rise(beat - 1, beat, sign) > -Dur50;
  return (steady_start || start_with_dip) && grows_at(beat + 1) &&
         (high_at(beat + 1) || (grows_at(beat + 2) && high_at(beat + 2)));
}

/// Which steps the other way a walk gets over: those that the next beat clearly makes up for, or shallow ones, too.
enum class Dips { kClearlyRecovered, kAlsoShallow };

bool SlopeGoesOn(int beat, int direction, int sign, Dips dips) {
  const int next = beat + direction;
  if (!FollowsTheAtria(next)) return false;
  const int step = Rise(beat, next, sign);
  if (step > 0) return true;

  if (!FollowsTheAtria(next + direction)) return false;
  const int two_steps = Rise(beat, next + direction, sign);
  return (step > -Dur50 && two_steps > Dur20) || (dips == Dips::kAlsoShallow && step > -Dur25 && two_steps > 1);
}

int Walk(int beat, int direction, int bound, int sign, Dips dips) {
  while (direction * (bound - beat) > 0 && SlopeGoesOn(beat, direction, sign, dips)) beat += direction;
  return beat;
}

/// A lengthening counts when it is large, yet short of the doubled interval of a dropped beat; or when it ends clearly
/// below its start.
bool IsNotableLengthening(int first, int last) {
  const int start = BeatRR[first];
  if (BeatRR[last] <= 0.85 * start) return true;
  for (int beat = first + 1; beat <= last + 1; ++beat) {
    if (BeatRR[beat] > 1.35 * start && BeatRR[beat] < 1.75F * start) return true;
  }
  return false;
}

/// kLonger or kShorter; 0 = no slope starts at the beat.
int SlopeSignAt(int beat) {
  if (!FollowsTheAtria(beat) || !FollowsTheAtria(beat - 1) || !FollowsTheAtria(beat - 2)) return 0;
  if (StartsSlope(beat, kLonger)) return kLonger;
  return StartsSlope(beat, kShorter) ? kShorter : 0;
}

}  // namespace

std::optional<RRSlope> RRSlopeScan::Next() {
  while (beat_ < last_ - 1) {
    const int sign = SlopeSignAt(beat_);
    if (sign == 0) {
      ++beat_;
      continue;
    }
    const int start = Walk(beat_ - 2, -1, first_, -sign, Dips::kClearlyRecovered);
    const int end = Walk(beat_, 1, last_, sign, Dips::kAlsoShallow);
    beat_ = end + 2;

    const int swing = Rise(start, end, sign);
    if (sign == kShorter) return RRSlope{.lengthens = false, .peak = start, .trough = end, .swing = swing};
    if (IsNotableLengthening(start, end)) {
      return RRSlope{.lengthens = true, .peak = end, .trough = start, .swing = swing};
    }
  }
  return std::nullopt;
}

int DescendRRSlope(int beat, int direction, int bound) {
  return Walk(beat, direction, bound, kShorter, Dips::kAlsoShallow);
}

}  // namespace ecg
