#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/value_sum.h"

namespace ecg {

// The intervals between ordinary beats in periods of five minutes, as the heart rate variability needs them. They go
// into FiveMinuteMinRr, FiveMinuteMaxRegularity, FiveMinuteMeanRr and RecordMeanRR of MonitoringResult.

/// The period that is open, 1..288.
RECORDED(StartsAt<Integer, 1>) FiveMinuteIndex;
/// The intervals, in samples, of that period and of the whole recording.
RECORDED(ValueSum) FiveMinuteRr;
RECORDED(ValueSum) RecordRr;

void StartRrPeriods();

/// 0..2: one point each for the interval before and the one behind that of a beat, when it is about as long.
int RegularityScore(int beat);

/// Adds the interval of a beat, if that and the one before it are ordinary ones.
void AddToRrPeriod(int beat, int regularity);

/// At the end of a block: closes the open period when its time is over.
void EndRrPeriod(int block);

/// At the end of a pass: stores the mean interval of the recording so far.
void StoreRecordMeanRr();

}  // namespace ecg
