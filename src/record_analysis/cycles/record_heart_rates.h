#pragma once

#include "base/numbers.h"
#include "base/table.h"
#include "record_analysis/cycle_tables.h"
#include "record_analysis/cycles/pass_rhythm.h"

namespace ecg {

/// Beats or waves per minute at this interval in samples, 0 for none.
int RatePerMinute(double interval);

/// Rounded mean of a value that every pass has, over the passes of the record.
int MeanOverPasses(const Table<SmallInt, 1, kMaxPasses>& values);

/// Derives the mean intervals and the heart rates of the record from its settled cycles. Sets AbortFlag when there are
/// no intervals.
void MeasureHeartRates(const IntervalExtremes& extremes);

/// Marks the leads in the cycles behind which their baseline drifts too steeply to measure anything.
void MarkDriftingLeads();

}  // namespace ecg
