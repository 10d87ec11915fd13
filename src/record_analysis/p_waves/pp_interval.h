#pragma once

#include "base/numbers.h"
#include "base/recorded.h"
#include "base/table.h"
#include "record_analysis/cycle_tables.h"

namespace ecg {

// The beat of the atria, as SummarizePP derives it from the P waves of the cycles. It tells a blocked beat, which keeps
// to it, from an early one. Positions and intervals are in samples, 0 = none.

/// A point in the cycle's P wave, 10 samples behind its onset.
RECORDED(Table<Integer, 1, kMaxPasses, 1, kMaxCycles>) CyclePPosition;
/// Interval from there to the P wave of the next cycle.
RECORDED(Table<SmallInt, 1, kMaxPasses, 1, kMaxCycles>) PPInterval;
/// The typical one of these intervals: the one that all are nearest to.
RECORDED(SmallInt) P_P_mean;
/// The shortest one between ordinary cycles that a second one confirms, as the mean of the two; else the typical one.
RECORDED(SmallInt) P_P_min;

/// Duration of the P waves in seconds, 0 = not known.
RECORDED(Single) RecordPDuration;

/// Sets all of the above, once the PQ intervals and the P waves in EcgResult are settled. It relies on
/// FindCharacteristicPWaves having cleared it.
void SummarizePP();

}  // namespace ecg
