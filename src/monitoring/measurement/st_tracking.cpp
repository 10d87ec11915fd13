#include "monitoring/measurement/st_tracking.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <optional>
#include <string>

#include "base/rounding.h"
#include "monitoring/beat_numbers.h"
#include "record_analysis/cycle_tables.h"
#include "recording/answer_state.h"
#include "recording/beat_tables.h"
#include "recording/conclusion_text.h"
#include "recording/processing_options.h"
#include "recording/recorder_constants.h"
#include "recording/signal_window.h"
#include "recording/st_limits.h"
#include "recording/working_files.h"

namespace ecg {
namespace {

constexpr int kLargestStLevel = 120;

/// Mean ST value of the beats of the last 5 seconds; nothing when none of them has one in this lead.
std::optional<int> MeanStValue(int lead) {
  int sum = 0;
  int count = 0;
  for (int beat = CurrentBeat; beat > 0 && BeatOnset[CurrentBeat] - BeatOnset[beat] <= Dur5000; --beat) {
    const int value = BeatStDeviation[beat][lead];
    if (value <= kNoStValue) continue;
    sum += value;
    ++count;
  }
  if (count == 0) return std::nullopt;
  return RoundedMean(sum, count);
}

/// Small steps keep single disturbed beats from moving the level.
int StepTowards(int mean, int level) {
  const int distance = std::abs(mean - level);
  const int step = distance > 2 ? 2 : std::min(distance, 1);
  return std::clamp(mean > level ? level + step : level - step, -kLargestStLevel, kLargestStLevel);
}

std::string_view LeadName(int lead) {
  constexpr int kBeforeLeadD = 15;
  const int number = LeadList[lead];
  return LeadNames[DveLeadFlag == 1 && number <= 3 ? kBeforeLeadD + number : number];
}

/// What makes a changed ST level worth a phrase, in mm.
struct StThresholds {
  float least_change;
  /// From this level on a smaller change is enough, whatever is normal in the lead.
  float high_level;
  float change_at_high_level;
};

StThresholds ChooseThresholds() {
  const bool small_changes = StLevelMode == 1;
  if (OnlineMode == 1) return small_changes ? StThresholds{1.0F, 1.4F, 0.8F} : StThresholds{1.6F, 2.0F, 1.2F};
  constexpr float kNone = std::numeric_limits<float>::infinity();
  return {small_changes ? 0.6F : 1.0F, kNone, kNone};
}

/// Names the way in which a lead has left its normal ST level, as two steps show it; null = it has not. `lead` is the
/// lead number, the levels are in mm.
const char* NameStChange(int lead, float level, float previous, float start) {
  const StThresholds thresholds = ChooseThresholds();
  // Differences in single precision: from 0.2 to 0.8 is a change of 0.6.
  const float change = level - start;
  const float previous_change = previous - start;

  const float rise = std::min(change, previous_change);
  if (std::min(level, previous) > ElevationLimits[lead] && rise >= thresholds.least_change) return " элевация";
  if (level >= thresholds.high_level && previous > thresholds.high_level && rise >= thresholds.change_at_high_level) {
    return " элевация";
  }
  const float fall = -std::max(change, previous_change);
  const float depth = -std::max(level, previous);
  if (depth > DepressionLimits[lead] && fall >= thresholds.least_change) return " депрессия";
  if (depth >= thresholds.high_level && fall >= thresholds.change_at_high_level) return " депрессия";
  return nullptr;
}

/// Adds a phrase when the level lies beyond the normal limit, and has moved there since the start of the monitoring,
/// for two steps. While that lasts, every step adds it again.
void ReportStChange(int lead, float level) {
  if (StLevelMode == 0) return;
  const char* what = NameStChange(LeadList[lead], level, PrevSt[lead], StartSt[lead]);
  if (what == nullptr) return;

  std::string phrase = " - в ";
  phrase += LeadName(lead);
  phrase += " отв.";
  phrase += what;
  phrase += " сегмента ST увеличилась на " + FloatToPaddedStr(5, 1, std::abs(level - StartSt[lead])) + " мм";
  AddConclusionPhrase(phrase);
}

}  // namespace

void TrackStLevels() {
  StStepCount = std::min(StStepCount + 1, kMaxTrendSteps);
  StTrend[kHeartRateRow][StStepCount] = RecordHeartRate;

  for (int lead = 1; lead <= LeadCount; ++lead) {
    if (LeadCount == kMaxLeads && LeadList[lead] == kLeadAvr) continue;
    const std::optional<int> mean = MeanStValue(lead);
    if (!mean) continue;

    StLevel[lead] = StepTowards(*mean, StLevel[lead]);
    StTrend[lead][StStepCount] = StLevel[lead];
    const auto level = static_cast<float>(0.1 * StLevel[lead]);
    ReportStChange(lead, level);
    PrevSt[lead] = level;
  }
}

}  // namespace ecg
