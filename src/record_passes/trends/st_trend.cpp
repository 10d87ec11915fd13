/*
 * Turns the weighted sums of a step into an ST level per lead, with slope class and mean beside
 * it. EndStStep hands the new mean to SmoothLevels, which blends it with the two steps kept in
 * StHistory, rewrites the previous step in TrendTable and passes that one on to KeepExtremes.
 * AverageStOverMinutes reads the finished levels back from TrendTable, so it has to run after the
 * steps of the pass have ended.
 */
#include "record_passes/trends/st_trend.h"

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/beat_pass.h"
#include "monitoring/step_trends.h"
#include "record_passes/pass_position.h"
#include "recording/monitoring_result.h"

namespace ecg {
namespace {

/// A mean over neighbouring steps, in single precision.
class Smoothing {
 public:
  // Weight and weighted level are both divided by the distance. Level 10 with weight 4, joined by
  // level 20 with weight 2 at distance 2, gives (40 + 20) / (4 + 1) = 12.
  Smoothing& With(const StepStMean& step, int distance = 1) {
    levels_ += static_cast<float>(step.weight * step.level) / static_cast<float>(distance);
    weights_ += static_cast<float>(step.weight) / static_cast<float>(distance);
    return *this;
  }
  int Level() const { return RoundHalfEven(levels_ / weights_); }

 private:
  float levels_ = 0;
  float weights_ = 0;
};

/// Moves `position` to the beat of an earlier step that is shifted furthest up (`direction` 1) or down (-1), if any is.
void LocateExtreme(int lead, int step, int direction, Integer& position) {
  int beat = BeatCursor - 1;
  while (beat > 1 && BeatOnset[beat] > step * StepLength()) --beat;
  int furthest = 0;
  // A beat exactly at the end of the step still belongs to it, one exactly at its start does not.
  // The walk goes backwards, so of equally large shifts the latest beat wins.
  for (; beat > 0 && BeatOnset[beat] > (step - 1) * StepLength(); --beat) {
    const int deviation = BeatStDeviation[beat][lead];
    if (deviation > kNoStValue && direction * deviation > furthest) {
      furthest = direction * deviation;
      position = BeatOnset[beat];
    }
  }
}

void KeepExtremes(int lead, int step) {
  const int level = TrendTable[step].StLevel[lead];
  if (level > MonitoringResult.StMax[lead]) {
    MonitoringResult.StMax[lead] = level;
    LocateExtreme(lead, step, 1, MonitoringResult.StMaxPosition[lead]);
  }
  if (level < MonitoringResult.StMin[lead]) {
    MonitoringResult.StMin[lead] = level;
    LocateExtreme(lead, step, -1, MonitoringResult.StMinPosition[lead]);
  }
}

void SmoothLevels(int lead, const LeadStHistory& history, const StepStMean& newest) {
  const int last_step = history.StLastStep;
  const int gap = PassStep - last_step;
  if (gap <= 0) {  // the step ends once more, as the last one of the day does
    TrendTable[PassStep].StLevel[lead] = newest.level;
    return;
  }
  Smoothing around_last = Smoothing().With(newest, gap).With(history.last);
  // After the first level, at step 5 say, StGap and StLastStep are both 5, which shows that
  // before_last is still empty. A step that ended twice leaves a StGap of 0, which must not become
  // a divisor.
  const bool has_step_before = PassStep > 3 && history.StGap > 0 && last_step > history.StGap;
  if (has_step_before) around_last.With(history.before_last, history.StGap);
  TrendTable[last_step].StLevel[lead] = around_last.Level();
  TrendTable[PassStep].StLevel[lead] = Smoothing().With(newest).With(history.last, gap).Level();
  KeepExtremes(lead, last_step);
}

}  // namespace

void EndStStep(int lead, const StepSums& step, int heart_rate) {
  const LeadStepSums& sums = step.leads[lead];
  const bool one_beat_is_enough = heart_rate < kSlowStepRate || step.StepVentricularBeats >= 2;
  // Returning here leaves the history alone, so the next step with a level sees a wider gap and
  // its neighbour counts for less.
  if (sums.WeightedBeats < (one_beat_is_enough ? 1 : 2)) return;

  StSlopeClassTrend[PassStep][lead] = RoundedMean(sums.WeightedSlopeClassSum, sums.WeightSum);
  RepolMeanTrend[PassStep][lead] = sums.mean_level.count > 0 ? sums.mean_level.Mean() : kNoStValue;

  const StepStMean newest{Integer(RoundedMean(sums.WeightedStSum, sums.WeightSum)), Integer(sums.WeightSum)};
  LeadStHistory& history = StHistory[lead];
  if (history.StLastStep > 0) SmoothLevels(lead, history, newest);
  // The gap needs the old StLastStep, and before_last the old last, so neither pair may be
  // swapped.
  history.StGap = PassStep - history.StLastStep;
  history.StLastStep = PassStep;
  history.before_last = history.last;
  history.last = newest;
}

void AverageStOverMinutes() {
  const int first = std::max(FirstStepOfBlock(PassStartBlock), 2);
  const int last = std::min(PassEndBlock * kStepsPerBlock, kMaxTrendSteps - 1);
  for (int step = first; step <= last; ++step) {
    for (int lead = 1; lead <= LeadCount; ++lead) {
      ValueSum minute;
      for (int earlier = std::max(step - kStepsPerMinute + 1, 1); earlier <= step; ++earlier) {
        if (const int level = TrendTable[earlier].StLevel[lead]; level > kNoTrend) minute.Add(level);
      }
      // Four levels are needed; step 3 has at most three to look back on and gets no mean.
      if (minute.count > 3) StMinuteTrend[step][lead] = minute.Mean();
    }
  }
}

}  // namespace ecg
