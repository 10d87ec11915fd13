#include "record_passes/alarms/ventricular_alarms.h"

#include <algorithm>
#include <optional>
#include <string>

#include "monitoring/beat_pass.h"
#include "monitoring/data_blocks.h"
#include "record_passes/alarms/ectopy_alarms.h"
#include "record_passes/alarms/rhythm_minutes.h"
#include "record_passes/alarms/rule_events.h"
#include "record_passes/alarms/sudden_rate_change.h"
#include "record_passes/pass_position.h"
#include "record_passes/trends/rhythm_events.h"
#include "recording/lead_limits.h"
#include "recording/monitoring_events.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

constexpr int kRun15SecondsRule = 36;
constexpr int kRun30SecondsRule = 10;
constexpr int kRun1MinRule = 11;
constexpr int kRun5MinRule = 12;
constexpr int kRun10MinRule = 13;
constexpr int kPolymorphicRunRule = 14;
constexpr int kRunAfterAlternansRule = 15;
constexpr int kRunOnBackgroundRule = 17;

// Times in minutes.
constexpr double k13Seconds = 13.0 / 60;
constexpr double k15Seconds = 0.25;
constexpr double k20Seconds = 1.0 / 3;
constexpr double k30Seconds = 0.5;
constexpr double k40Seconds = 2.0 / 3;

struct Episode {
  int first;
  int last;

  /// From onset to onset, and a second to either side.
  float Minutes() const {
    const auto seconds = static_cast<float>(static_cast<double>(OnsetOfBeat(last) - OnsetOfBeat(first)) / Dur1000 + 2);
    return seconds * (1.0F / 60);
  }
};

int EventOnset(int event) { return BeatOnset[RhythmEventList.beats[event]]; }
bool IsWideEvent(int event) { return kWideRhythms.Has(RhythmEventList.codes[event]); }

// ---- The episode

/// The one in force, or else the oldest that ended within the last 30 seconds.
std::optional<Episode> LatestEpisode() {
  if (kWideRhythms.Has(CurrentRhythm)) return Episode{CurrentRhythmBeat, BeatCursor};
  std::optional<Episode> episode;
  const int earliest_end = BeatOnset[BeatCursor] - PortionLength;
  for (int event = RhythmEventList.count - 1; event >= 1 && EventOnset(event + 1) > earliest_end; --event) {
    if (IsWideEvent(event)) episode = Episode{RhythmEventList.beats[event], RhythmEventList.beats[event + 1] - 1};
  }
  return episode;
}

/// The rate stays as it is unless most intervals are free of artefacts.
void MeasureEpisodeRate(const Episode& episode) {
  const ValueSum intervals = CleanIntervalsBetween(episode.first, episode.last);
  if (intervals.sum <= 0 || 2 * intervals.count <= episode.last - episode.first) return;
  VentricularEpisodeRate = WholeRate(PortionLength2 / intervals.ExactMean());
}

/// Counts where the form changes from one ventricular beat to the next, from beat `from` to the end of the episode.
bool IsPolymorphic(const Episode& episode, int from) {
  int changes = 0;
  for (int beat = from; beat < episode.last; ++beat) {
    // The walk has left the form numbers of such beats in PauseKind.
    const bool changes_form = HasClass(beat, kWideClasses) && HasClass(beat - 1, kWideClasses) &&
                              PauseKind[beat] != PauseKind[beat - 1] && BeatRecentScore[beat] < -ActivityLimit;
    if (!changes_form) continue;
    ++changes;
    ++beat;  // the way back from a single odd beat is no second change
  }
  return changes > 2 && changes > 0.1 * (episode.last - episode.first);
}

// ---- Rules on its length and rate

/// Tells whether so many minutes fit into the time since the rule's latest report, which so was on something else.
bool IsUnreported(int rule, float minutes, int block) { return minutes < (block - RuleLastBlock[rule]) * 0.5; }

bool IsTooFast(int rule) { return VentricularEpisodeRate > RuleLimit[rule]; }

bool LastsLongEnough(int rule, const Episode& episode, int block) {
  return episode.Minutes() >= RuleMinutes[rule] && IsUnreported(rule, episode.Minutes(), block);
}

/// Where the rule's duration is reached, if the rate jumped up so many minutes ago.
std::optional<int> SuddenEventPosition(int rule, float minutes) {
  const std::optional<int> onset =
      HrTrendHolds({minutes, RateChange::kRise, RuleLimit[rule], VentricularEpisodeRate, kWideRhythms});
  if (!onset) return std::nullopt;
  return EndOfRuleDuration(rule, *onset);
}

void TestTachycardiaRules(const Episode& episode, int block) {
  struct Rule {
    int number;
    float minutes;
  };
  constexpr Rule kRules[]{
      {kRun15SecondsRule, 0.25F}, {kRun30SecondsRule, 0.5F}, {kRun1MinRule, 1}, {kRun5MinRule, 5}, {kRun10MinRule, 10}};

  for (const auto [rule, minutes] : kRules) {
    // The short rules keep a minute between their reports.
    const bool is_due = minutes < 1 ? RuleLastBlock[rule] + 2 < block : IsRuleDue(rule, block);
    if (!is_due || !IsTooFast(rule) || !LastsLongEnough(rule, episode, block)) continue;
    if (const std::optional<int> position = SuddenEventPosition(rule, minutes)) {
      FireRateRule(rule, VentricularEpisodeRate, *position);
    } else if (rule == kRun15SecondsRule) {
      // Its rate is a danger however it began.
      FireRateRule(rule, VentricularEpisodeRate, OnsetOfBeat(episode.last));
    }
  }
}

void TestSlowEpisode(const Episode& episode, int block) {
  constexpr int kRule = kWideBradycardiaRule;
  const bool is_too_slow = VentricularEpisodeRate > 0 && VentricularEpisodeRate < RuleLimit[kRule];
  if (is_too_slow && !IsNightBlock(block) && LastsLongEnough(kRule, episode, block) && IsRuleDue(kRule, block)) {
    FireRateRule(kRule, VentricularEpisodeRate, OnsetOfBeat(episode.last));
  }
}

// ---- Rules on what came with it. They add up all ventricular rhythm within their duration.

/// That time; none while the rule isn't due, or has reported it already.
RhythmTime UnreportedTime(int rule, int block) {
  if (!IsRuleDue(rule, block)) return {};
  const RhythmTime time = EpisodeMinutesInWindow(RuleMinutes[rule], kWideRhythms);
  return IsUnreported(rule, time.minutes, block) ? time : RhythmTime{};
}

void TestPolymorphicRun(const Episode& episode, int block) {
  constexpr int kRule = kPolymorphicRunRule;
  if (PolymorphicEctopyFlag == 1 && IsTooFast(kRule) && UnreportedTime(kRule, block).minutes > k40Seconds) {
    FireRateRule(kRule, VentricularEpisodeRate, EndOfRuleDuration(kRule, OnsetOfBeat(episode.first)));
  }
}

bool IsConducted(int beat) { return HasClass(beat, kConductedClasses); }

void TestRunAfterAlternans(const Episode& episode, int block) {
  constexpr int kRule = kRunAfterAlternansRule;
  if (!IsTooFast(kRule)) return;
  const RhythmTime time = UnreportedTime(kRule, block);
  if (time.minutes > k40Seconds && TWavesAlternate(std::min(episode.first, time.first_beat), IsConducted)) {
    FireRateRule(kRule, VentricularEpisodeRate, EndOfRuleDuration(kRule, OnsetOfBeat(episode.first)));
  }
}

/// Where ventricular episodes from this event on, which begin within 30 seconds, add up to `wanted` samples; 0 = they
/// don't.
int PositionOfSum(int from_event, int wanted) {
  const int newest = RhythmEventList.count;
  int sum = 0;
  std::optional<int> window_end;
  for (int event = from_event; event < newest && (!window_end || EventOnset(event) < *window_end); ++event) {
    int end = EventOnset(event + 1);
    if (IsWideEvent(event)) {
      if (sum == 0) window_end = EventOnset(event) + PortionLength;
      sum += end - EventOnset(event);
    } else if (event + 1 == newest && IsWideEvent(newest) && window_end) {
      end = std::min<int>(*window_end, BeatOnset[BeatCursor]);
      sum += end - EventOnset(newest);
    }
    if (sum >= wanted) return end - (sum - wanted);
  }
  return 0;
}

/// The oldest ventricular event that began behind the first beat of the block; 0 = none.
int FirstWideEventSince(int block) {
  if (block < 1 || DataBlockTable[block].first < 1) return 0;
  const int since = BeatOnset[DataBlockTable[block].first];
  int oldest = 0;
  for (int event = RhythmEventList.count; event >= 1 && EventOnset(event) > since; --event) {
    if (IsWideEvent(event)) oldest = event;
  }
  return oldest;
}

/// Where the episodes of this block and the one before it add up to 25 seconds.
int PositionOf25Seconds(const Episode& episode, int block) {
  const int wanted = 25 * Dur1000;
  const int oldest = RhythmEventList.count > 2 ? FirstWideEventSince(block - 1) : 0;
  for (int event = oldest; event >= 1 && event < RhythmEventList.count; ++event) {
    if (const int position = PositionOfSum(event, wanted); position != 0) return position;
  }
  return OnsetOfBeat(episode.first) + wanted;
}

void TestRunAfterIschaemia(const Episode& episode, int block) {
  constexpr int kRule = kRunAfterIschaemiaRule;
  const bool is_polymorphic = PolymorphicEctopyFlag == 1;
  if (StEpisodeOpenFlag != 1 || UnreportedTime(kRule, block).minutes <= (is_polymorphic ? k15Seconds : k20Seconds))
    return;
  const std::string forms = is_polymorphic ? RuleDetail[kRule] + " (полиморфные) " : "";
  FireRule(kRule, PositionOf25Seconds(episode, block), forms + MeanRateText(VentricularEpisodeRate));
  RuleLastBlock[kRule] = block;
}

bool HasFibrillationAround() {
  const int newest = RhythmEventList.count;
  if (PreviousRhythm == kFibrillationRhythm || RhythmEventList.codes[newest] == kFibrillationRhythm) return true;
  return newest > 2 && RhythmEventList.codes[newest - 1] == kFibrillationRhythm &&
         EventOnset(newest - 1) > BeatOnset[BeatCursor] - PortionLength2;
}

void TestRunOnBackground(const Episode& episode, int block) {
  constexpr int kRule = kRunOnBackgroundRule;
  const bool in_fibrillation = HasFibrillationAround();
  if (!in_fibrillation && PacemakerFlag == 0) return;
  if (UnreportedTime(kRule, block).minutes <= (PolymorphicEctopyFlag == 1 ? k30Seconds : k40Seconds)) return;
  // The detail ends the sentence that the rule's text begins.
  FireRule(kRule, OnsetOfBeat(episode.last), in_fibrillation ? " фибрилляции предсердий" : " ИВР ");
}

}  // namespace

void TestVentricularRules(int block) {
  const RhythmTime last_minute = EpisodeMinutesInWindow(1, kWideRhythms);
  if (last_minute.minutes <= k13Seconds) return;
  const std::optional<Episode> episode = LatestEpisode();
  if (!episode) return;

  if (episode->Minutes() > 0) {
    MeasureEpisodeRate(*episode);
    TestTachycardiaRules(*episode, block);
    TestSlowEpisode(*episode, block);
  }
  PolymorphicEctopyFlag = IsPolymorphic(*episode, last_minute.first_beat);
  TestPolymorphicRun(*episode, block);
  TestRunAfterAlternans(*episode, block);
  TestRunAfterIschaemia(*episode, block);
  TestRunOnBackground(*episode, block);
}

}  // namespace ecg
