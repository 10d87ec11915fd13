#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"

namespace ecg {

// How the intervals behave around a beat. An early beat or a pause means little where the rhythm swings by as much all
// the time. Intervals and their steps are in samples.

// Values of RRPattern::Kind.
inline constexpr int kLengtheningRun = 1;
inline constexpr int kShorteningRun = 2;

/// A run of beats over which the interval grows or shrinks step by step.
struct RRPattern {
  SmallInt Kind;
  /// The beats at its long and at its short end.
  Integer LongBeat;
  Integer ShortBeat;
  /// The interval at the long end less that at the short one.
  Integer Span;
  /// Its largest single step; the first step of a lengthening doesn't count.
  SmallInt MaxStep;
  /// The mean of its span and that of the next run, when the two meet at a peak or in a trough; else 0.
  Integer PairSpan;
};

inline constexpr int kMaxRRPatterns = 200;

/// The runs in their order; rows above RRPatternCount are 0.
RECORDED(Table<RRPattern, 1, kMaxRRPatterns>) RRPatternTable;
RECORDED(Integer) RRPatternCount;

/// Fills the table for the 400 beats before a beat and the 150 behind it, and sets RRPatternWindowEnd (beat_pass.h).
void BuildRRPatternTable(int scan_beat);

/// Tell whether the run of a row meets the next one at a peak, or in a trough. Not so for a row that isn't in use.
bool PeakFollowsRun(int row);
bool TroughFollowsRun(int row);

/// The steps from one interval to the next, without those of artefacts, pauses, single extrasystoles and paced beats.
struct RRWindowStats {
  /// Their mean size.
  int RRMeanStep = 0;
  /// Shares of those above 50 ms, of drops by more than the drop limit, and of rises by more than the rise limit.
  int RRLargeStepPercent = 0;
  int RRDropPercent = 0;
  int RRRisePercent = 0;
};

/// Looks at the 200 beats before a beat and the 50 behind it. All is 0 when less than 30 % of them can be used.
RRWindowStats ComputeRRWindowStats(int scan_beat, int drop_limit, int rise_limit);

}  // namespace ecg
