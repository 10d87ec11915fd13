#pragma once

#include <optional>

#include "monitoring/beat_classes.h"

namespace ecg {

// A paroxysm sets in from one beat to the next, where the sinus node takes its time: the rules that speak of a sudden
// tachycardia or bradycardia look for a jump in the 5-second trend of the heart rate.

enum class RateChange { kRise, kFall };

/// The change that a rule looks for.
struct SuddenChange {
  /// So long before PassStep.
  float minutes;
  RateChange direction;
  /// The rate that the trend crossed there: for a rise the rule's limit, for a fall the mean rate since then.
  int crossed_rate;
  /// The other of these two.
  int other_rate;
  /// Rhythms whose start near the jump gives it an exact time.
  CodeSet rhythms;
};

/// The absolute position of the jump: up by more than 50 a minute, or down to less than 60 %. None if there is no jump,
/// or if the rate has since gone back for two steps in a row.
std::optional<int> HrTrendHolds(const SuddenChange& change);

}  // namespace ecg
