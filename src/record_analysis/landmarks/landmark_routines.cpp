#include "record_analysis/landmarks/landmark_routines.h"

#include <algorithm>
#include <cmath>

#include "base/rounding.h"
#include "base/saturation.h"

namespace ecg {
namespace {

/// So far from a landmark, which lies on a mean of five samples, can the true apex be.
constexpr int kApexReach = 3;

/// `sign` = 1 looks for the highest sample, -1 for the lowest.
int RecordExtremeNear(int lead, int position, int sign) {
  int best = position;
  int best_value = -1000;
  for (int i = std::max(position - kApexReach, 1); i <= position + kApexReach; ++i) {
    if (sign * RecordSample(lead, i) > best_value) {
      best = i;
      best_value = sign * RecordSample(lead, i);
    }
  }
  return best;
}

/// The middle of the samples near the position that share the extreme value; 0 = none has a value.
int MiddleOfApex(int lead, int position, int sign) {
  int first = 0;
  int count = 0;
  int best_value = kMissingSample;
  for (int i = position - kApexReach; i <= position + kApexReach; ++i) {
    const int value = sign * RecordSample(lead, i);
    if (value > best_value) {
      best_value = value;
      first = i;
      count = 1;
    } else if (value == best_value) {
      ++count;
    }
  }
  return first == 0 ? 0 : first + RoundHalfEven((count - 1) * 0.5);
}

/// Walks from one bound of the QRS towards the R peak, to the first sample that reaches the level and has clearly left
/// the bound.
int FlankOfR(int lead, int bound, int peak, int step, int level) {
  const int least = std::max(level, RecordSample(lead, bound) + 10);
  int i = bound;
  while ((peak - i) * step > 0 && RecordSample(lead, i) < least) i += step;
  return i;
}

}  // namespace

float AngleOfChord(int rise, int run) {
  return run == 0 ? 0.0F : static_cast<float>(AngleOfSlope(rise / static_cast<double>(run)));
}

float LevelLine::LevelAt(int position) const {
  return static_cast<float>(level) + slope * static_cast<float>(position - origin);
}

int LevelLine::HeightOf(int value, int position) const {
  // A line through a step of the signal is so steep that it soon leaves what the tables of heights can hold.
  return SaturatedHeight(RoundHalfEven(static_cast<float>(value) - LevelAt(position)));
}

LevelLine CurrentBaseline() { return {BaselineOrigin, BaselineLevel, BaselineSlope}; }

int AmplitudeAt(int lead, int position) {
  return CurrentBaseline().HeightOf(DelineationSample(lead, position), position);
}

void RejectCycle(int lead, int cycle) { CycleRejected[lead][cycle] = kCycleRejected; }

void SetLandmarkAtApex(int landmark, int vertex) {
  LandmarkVector[landmark] = VertexApex(vertex) != 0 ? VertexApex(vertex) : VertexSample(vertex);
}

void SetLandmarkAtKink(int landmark, int vertex) {
  LandmarkVector[landmark] = VertexKink(vertex) != 0 ? VertexKink(vertex) : VertexSample(vertex);
}

int InterpolateToBaseline(int lead, int from_landmark, int to_landmark) {
  const int from = LandmarkVector[from_landmark];
  const int to = LandmarkVector[to_landmark];
  const int from_height = LandmarkAmplitude[from_landmark];
  const int to_height = LandmarkAmplitude[to_landmark];
  if (from_height == to_height) return from;
  if (from == 0) return to;
  if (to == 0) return from;

  // The last sample that isn't above the baseline yet. Behind a gap it is too far from the crossing to count.
  int last_below = 0;
  const int step = from < to ? 1 : -1;
  for (int i = from + step; (to - i) * step > 0; i += step) {
    if (DelineationSample(lead, i) <= kMissingSample) {
      last_below = 0;
    } else if (AmplitudeAt(lead, i) <= 0) {
      last_below = i;
    } else {
      break;
    }
  }
  if (last_below != 0) return last_below;
  const double share = from_height / static_cast<double>(from_height - to_height);
  return NearestValidSample(lead, from + RoundHalfEven(share * (to - from)));
}

void SideAngleDifference(int lead, int onset_landmark, int apex_landmark, int end_landmark) {
  int onset = LandmarkVector[onset_landmark];
  const int apex = LandmarkVector[apex_landmark];
  int end = LandmarkVector[end_landmark];
  if (onset >= apex || apex >= end) return;

  // A long limb is measured without its flat foot.
  if (apex - onset >= 15) onset = NearestValidSample(lead, onset + 5);
  if (end - apex >= 15) end = NearestValidSample(lead, end - 5);
  const int top = DelineationSample(lead, apex);
  const float left = AngleOfChord(top - DelineationSample(lead, onset), apex - onset);
  const float right = AngleOfChord(top - DelineationSample(lead, end), end - apex);
  LandmarkLevel[EcgParameter::kTSymmetry] = right - left;
}

void MeasureRWaveWidth(int lead) {
  LandmarkLevel[EcgParameter::kRWidth] = 0.0F;
  const int first_r = LandmarkVector[Landmark::kRApex];
  const int second_r = LandmarkVector[Landmark::kSecondRApex];
  if (first_r == 0 && second_r == 0) return;

  const bool second_is_higher =
      second_r > 0 && (first_r <= 0 || RecordSample(lead, second_r) > RecordSample(lead, first_r));
  const int peak = second_is_higher ? second_r : first_r;
  const int foot = RecordSample(lead, LandmarkVector[Landmark::kRFoot]);
  const int level = foot + RoundHalfEven((RecordSample(lead, peak) - foot) * 0.4);
  const int left = FlankOfR(lead, LandmarkVector[Landmark::kQrsOnset], peak, 1, level);
  const int right = FlankOfR(lead, LandmarkVector[Landmark::kJPoint], peak, -1, level);
  LandmarkLevel[EcgParameter::kRWidth] = right - left + 1;
}

int RecordMaxNear(int lead, int position) { return RecordExtremeNear(lead, position, 1); }

int RecordMinNear(int lead, int position) { return RecordExtremeNear(lead, position, -1); }

float SlopeAngleChange(int lead, int position) {
  if (position == 0) return 0.0F;
  const auto value = [lead](int i) { return RecordSample(lead, i); };
  const int sign = value(position) >= RoundHalfEven((value(position - 5) + value(position + 5)) * 0.5) ? 1 : -1;
  const int middle = MiddleOfApex(lead, position, sign);
  if (middle == 0) return 0.0F;

  // The flanks begin beside the two samples that form the top.
  int lean = sign * (value(middle - 1) - value(middle + 1));
  if (lean == 0) lean = sign * (value(middle - 2) - value(middle + 2));
  const int left = lean > 0 ? middle - 2 : middle - 1;
  const int right = left + 3;
  if (left <= 5 || right > RecordLength - 5) return 0.0F;

  // Each flank is five samples long but drawn over three, which spreads the angles of the low P and T waves.
  return std::abs(AngleOfChord(value(left) - value(left - 5), 3) - AngleOfChord(value(right + 5) - value(right), 3));
}

}  // namespace ecg
