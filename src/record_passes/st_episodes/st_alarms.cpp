#include "record_passes/st_episodes/st_alarms.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "base/number_text.h"
#include "base/rounding.h"
#include "monitoring/beat_pass.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/step_trends.h"
#include "record_passes/alarms/rule_events.h"
#include "record_passes/pass_position.h"
#include "record_passes/st_episodes/episode_report.h"
#include "record_passes/trends/t_trend.h"
#include "recording/st_limits.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

// The lower the number, the graver the event.
constexpr int kLongHighElevationRule = 31;
constexpr int kHighElevationRule = 32;
constexpr int kElevationRule = 33;
constexpr int kProgressingDepressionRule = 34;
constexpr int kLongDepressionRule = 35;

/// By so much a shift has to grow to alarm again: 0.5 mm.
constexpr int kWorsening = 5;

std::string LeadText(int kind, int lead) {
  return std::string(LeadNames[LeadList[lead]]) + " макс. смещение " + FixedText(StPeakMillimetres(kind, lead), 1);
}

/// The detail names the lead, and then all others that have such an episode.
void FireStRule(int rule, int kind, int lead, int position) {
  std::string detail = RuleDetail[rule];
  detail += "   В отв." + LeadText(kind, lead) + (kind == kElevation ? "мм" : " мм");
  for (int other = 1; other <= LeadCount; ++other) {
    if (other == lead || StEpisodeStart[kind][other] <= 0) continue;
    detail += (kind == kElevation ? ".  В отв." : ".  в отв.") + LeadText(kind, other) + "мм";
  }
  FireRule(rule, position, detail);
}

// ---- Elevation

/// Tells whether an event of the rule says more than the latest ST alarm did.
bool IsNewElevation(int rule, int lead, int block) {
  const int blocks_since = block - LastStAlarmBlock;
  const bool has_grown = StEpisodePeak[kElevation][lead] > StAlarmPeak[kElevation][lead] + kWorsening;
  return blocks_since > 12 || LastStAlarmRule > rule || (LastStAlarmRule == rule && blocks_since > 5 && has_grown);
}

/// The alarm covers what the other leads have shown during the episode, too.
void NoteElevationPeaks(int lead) {
  for (int other = 1; other <= LeadCount; ++other) {
    SmallInt& peak = StAlarmPeak[kElevation][other];
    if (other == lead) {
      peak = StEpisodePeak[kElevation][lead];
      continue;
    }
    for (int step = StEpisodeStart[kElevation][lead]; step <= PassStep; ++step) {
      peak = std::max<int>(peak, TrendTable[step].StLevel[other]);
    }
  }
}

void TestElevation(int lead, int block, float minutes) {
  const double peak = StPeakMillimetres(kElevation, lead);
  const bool is_high = peak > 2.0 && peak - StEpisodeBase[kElevation][lead] * 0.1 > 2.0;
  for (const int rule : {kLongHighElevationRule, kHighElevationRule, kElevationRule}) {
    const bool is_high_enough = rule == kElevationRule ? peak > 1.1 : is_high;
    if (RuleState[rule] != 0 || minutes < RuleMinutes[rule] || !is_high_enough || !IsNewElevation(rule, lead, block)) {
      continue;
    }
    // The event is where the rule's duration was reached.
    const int overtime = RoundHalfEven((minutes - RuleMinutes[rule]) * 60 * static_cast<float>(Dur1000));
    FireStRule(rule, kElevation, lead, block * PortionLength - overtime);
    NoteElevationPeaks(lead);
    return;
  }
}

// ---- Depression

/// What has happened in a lead since its depression began. Ischaemia lowers R and turns T over.
struct Progress {
  int r_at_onset;
  int r_now;
  /// Fall of ST in the last five minutes.
  int st_fall;
  int t_now;
  int t_deepening;

  int RDrop() const { return r_at_onset - r_now; }
  bool HasTDeepened(int by) const { return t_now < -20 && t_deepening > by; }
};

/// The level of the step, or else the latest one before it.
int LevelUpTo(int step, int lead) {
  while (step > 1 && TrendTable[step].StLevel[lead] == kNoTrend) --step;
  return TrendTable[step].StLevel[lead];
}

Progress ProgressSince(int onset_block, int lead, int block) {
  const LeadElements& form = FormTable[kMainForm].SetA[lead];
  const int t_now = std::min<int>(form[kFirstTElement], form[kSecondTElement]);
  const int t_at_onset = FormBlockTMinimum[onset_block][lead];
  const int earlier_step = std::max((block - 10) * kStepsPerBlock, 1);
  return {.r_at_onset = FormBlockDescriptor13[onset_block][lead],
          .r_now = form[kTopElement],
          .st_fall = LevelUpTo(earlier_step, lead) - LevelUpTo(block * kStepsPerBlock, lead),
          .t_now = t_now,
          .t_deepening = t_at_onset > 0 ? std::abs(t_now) : t_at_onset - t_now};
}

bool ProgressesFast(const Progress& progress) {
  const bool r_has_halved = 2 * progress.r_now < progress.r_at_onset;
  const bool r_has_dropped = progress.RDrop() > (r_has_halved ? 20 : 40);
  return r_has_dropped && (progress.RDrop() > 60 || progress.st_fall > 10 || progress.HasTDeepened(15));
}

bool Progresses(const Progress& progress) {
  return progress.RDrop() > 25 || progress.st_fall > 5 || progress.HasTDeepened(10);
}

bool IsNewLongDepression(int lead, int block) {
  const bool has_grown = StEpisodePeak[kDepression][lead] < StAlarmPeak[kDepression][lead] - kWorsening;
  return block - LastStAlarmBlock > 40 || LastStAlarmRule > kLongDepressionRule ||
         (LastStAlarmRule == kLongDepressionRule && has_grown);
}

void TestDepression(int lead, int block, float minutes) {
  const bool is_deep_and_long =
      StPeakMillimetres(kDepression, lead) < -2.0 && minutes >= RuleMinutes[kProgressingDepressionRule];
  if (!is_deep_and_long || block - LastStAlarmBlock <= 10) return;

  // A change of the conduction would explain all of it.
  const int onset_block = std::min(StEpisodeStart[kDepression][lead] / kStepsPerBlock + 1, kMaxDataBlocks);
  if (ConductionMarkBeat >= DataBlockTable[onset_block].first || ConductionState != kNormalConduction) return;

  const Progress progress = ProgressSince(onset_block, lead, block);
  if (RuleState[kProgressingDepressionRule] == 0 && IsRuleDue(kProgressingDepressionRule, block) &&
      ProgressesFast(progress)) {
    FireStRule(kProgressingDepressionRule, kDepression, lead, block * PortionLength);
  } else if (RuleState[kLongDepressionRule] == 0 && minutes >= RuleMinutes[kLongDepressionRule] &&
             IsNewLongDepression(lead, block) && Progresses(progress)) {
    FireStRule(kLongDepressionRule, kDepression, lead, block * PortionLength);
    StAlarmPeak[kDepression][lead] = StEpisodePeak[kDepression][lead];
  }
}

}  // namespace

void TestStAlarmRules(int kind, int lead, int block, float minutes) {
  if (kind == kElevation) {
    TestElevation(lead, block, minutes);
  } else {
    TestDepression(lead, block, minutes);
  }
}

}  // namespace ecg
