#include "record_passes/episodes/rr_patterns.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "monitoring/fibrillation/rr_slopes.h"
#include "record_passes/episodes/rhythm_terms.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

/// The largest step of a slope in its own direction. None when that leads to a single long interval between two short
/// ones: such a spike is a dropped beat, no slope.
std::optional<int> LargestStep(const RRSlope& slope) {
  const int first = slope.lengthens ? slope.trough + 1 : slope.peak;
  const int last = slope.lengthens ? slope.peak : slope.trough;
  int largest = 0;
  for (int beat = first; beat < last; ++beat) {
    const int longer = slope.lengthens ? beat + 1 : beat;
    const int shorter = slope.lengthens ? beat : beat + 1;
    const int step = BeatRR[longer] - BeatRR[shorter];
    if (step <= largest) continue;
    largest = step;

    const int other_side = 2 * longer - shorter;
    const float spike_height = 0.75F * BeatReferenceRR[beat];
    const int step_back = BeatRR[longer] - BeatRR[other_side];
    if (static_cast<float>(std::min(step, step_back)) > spike_height) return std::nullopt;
  }
  return largest;
}

void AddPattern(const RRSlope& slope, int largest_step) {
  RRPattern& row = RRPatternTable[++RRPatternCount];
  row.Kind = slope.lengthens ? kLengtheningRun : kShorteningRun;
  row.LongBeat = slope.peak;
  row.ShortBeat = slope.trough;
  row.Span = slope.swing;
  row.MaxStep = largest_step;
}

/// The run is of this kind, the next one of the other, and these ends of theirs lie at most two beats apart.
bool TurnFollowsRun(int row, int kind, Integer RRPattern::*end) {
  if (row < 1 || row >= RRPatternCount) return false;
  const RRPattern& run = RRPatternTable[row];
  const RRPattern& next = RRPatternTable[row + 1];
  return run.Kind == kind && next.Kind != kind && next.*end - run.*end <= 2;
}

/// Tells whether the step from the beat's interval to the next one belongs to the rhythm itself.
bool IsOrdinaryStep(int beat) {
  using episodes::kForeignClasses;
  constexpr CodeSet kOffTime =
      kForeignClasses | CodeSet{kPauseBeat, kPacedBeat, kMissedStimulusBeat, kUnconfirmedPacedBeat};
  if (HasClass(beat - 1, kForeignClasses) || HasClass(beat, kOffTime) || HasClass(beat + 1, kOffTime)) return false;
  if (BeatRR[beat] == 0 || BeatRR[beat + 1] == 0) return false;

  // A run of supraventricular beats is a rhythm, a single one is not.
  bool has_extrasystole = false;
  bool all_supraventricular = true;
  for (int other = beat - 1; other <= beat + 1; ++other) {
    if (HasClass(other, kSupraventricularBeat)) has_extrasystole = true;
    if (!HasClass(other, kSupraventricularGroup)) all_supraventricular = false;
  }
  return !has_extrasystole || all_supraventricular;
}

}  // namespace

void BuildRRPatternTable(int scan_beat) {
  RRPatternWindowEnd = std::min(scan_beat + 150, BeatCount - 2);
  RRPatternTable.Fill(RRPattern{});
  RRPatternCount = 0;

  RRSlopeScan scan(std::max(scan_beat - 400, 2), RRPatternWindowEnd);
  while (RRPatternCount < kMaxRRPatterns) {
    const std::optional<RRSlope> slope = scan.Next();
    if (!slope) break;
    if (const std::optional<int> step = LargestStep(*slope)) AddPattern(*slope, *step);
  }

  for (int row = 1; row < RRPatternCount; ++row) {
    if (PeakFollowsRun(row) || TroughFollowsRun(row))
      RRPatternTable[row].PairSpan = RoundedMean(RRPatternTable[row].Span + RRPatternTable[row + 1].Span, 2);
  }
}

bool PeakFollowsRun(int row) { return TurnFollowsRun(row, kLengtheningRun, &RRPattern::LongBeat); }

bool TroughFollowsRun(int row) { return TurnFollowsRun(row, kShorteningRun, &RRPattern::ShortBeat); }

RRWindowStats ComputeRRWindowStats(int scan_beat, int drop_limit, int rise_limit) {
  const int first = std::max(2, scan_beat - 200);
  const int last = std::min(scan_beat + 50, BeatCount - 2);
  int count = 0;
  int step_sum = 0;
  int large_steps = 0;
  int drops = 0;
  int rises = 0;
  for (int beat = first; beat <= last; ++beat) {
    if (!IsOrdinaryStep(beat)) continue;
    const int step = BeatRR[beat + 1] - BeatRR[beat];
    ++count;
    step_sum += std::abs(step);
    if (std::abs(step) > Dur50) ++large_steps;
    if (step < -drop_limit) ++drops;
    if (step > rise_limit) ++rises;
  }
  if (count < 0.3 * (last - first)) return {};
  return {.RRMeanStep = RoundedMean(step_sum, count),
          .RRLargeStepPercent = RoundedMean(100 * large_steps, count),
          .RRDropPercent = RoundedMean(100 * drops, count),
          .RRRisePercent = RoundedMean(100 * rises, count)};
}

}  // namespace ecg
