/*
 * Condenses lists of intervals into their count, mean and extremes, and writes the heart rates of
 * an episode derived from them to EcgResult.
 */
#include "record_analysis/beat_types/episodes.h"

#include "base/rounding.h"
#include "record_analysis/cycles/record_heart_rates.h"
#include "recording/ecg_result.h"

namespace ecg {

int IntervalStatistics::Mean() const { return RoundedMean(sum, count); }

IntervalStatistics StatisticsOf(const std::vector<int>& intervals) {
  IntervalStatistics statistics;
  for (const int interval : intervals) statistics.Add(interval);
  return statistics;
}

void StoreEpisodeRates(const IntervalStatistics& intervals) {
  EcgResult.Parameters[0][EcgParameter::kEpisodeRate] = RatePerMinute(intervals.Mean());
  // Rate and interval run opposite ways: the longest interval gives the lowest rate.
  EcgResult.Parameters[1][EcgParameter::kEpisodeRate] = RatePerMinute(intervals.longest);
  EcgResult.Parameters[2][EcgParameter::kEpisodeRate] = RatePerMinute(intervals.shortest);
}

}  // namespace ecg
