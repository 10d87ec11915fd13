/*
 * Turns the RR intervals of the cycles into mean intervals and heart rates for the whole record,
 * and marks leads in cycles where the baseline drifts too steeply. MeasureHeartRates gives each
 * pass equal weight, however many cycles it has, while RegularMeanRR pools the single intervals of
 * the passes. MarkDriftingLeads settles a lead's limit from its slopes and marks in
 * CycleLeadStatus before it adds marks of its own.
 */
#include "record_analysis/cycles/record_heart_rates.h"

#include <cmath>

#include "base/rounding.h"
#include "record_analysis/record_setup.h"
#include "recording/processing_options.h"
#include "recording/record_signal.h"

namespace ecg {
namespace {

int MeanOfRegularIntervals() {
  int sum = 0;
  int count = 0;
  for (int pass = 1; pass <= PassCount; ++pass) {
    for (int cycle = 1; cycle < Cikl[pass]; ++cycle) {
      // The interval runs from this cycle to the next one, so both ends have to be ordinary.
      if (CycleType[pass][cycle] != kOrdinaryCycle || CycleType[pass][cycle + 1] != kOrdinaryCycle) continue;
      sum += RRInterval[pass][cycle];
      ++count;
    }
  }
  return RoundedMean(sum, count);
}

bool HasEnoughCyclesBelow(double slope, int pass, int lead) {
  int count = 0;
  for (int cycle = 1; cycle < Cikl[pass]; ++cycle) {
    const float drift = IsolineSlope[lead][cycle];
    count += CycleType[pass][cycle] == kOrdinaryCycle && CycleLeadStatus[lead][cycle] < kLeadFarTooLarge &&
             drift > kNoSlope && std::fabs(drift) < slope;
  }
  // With RecordTenSecondUnits at 1, four cycles are enough and three are not.
  return count > 3.0F * RecordTenSecondUnits;
}

/// A lead with enough quiet cycles can do without the others.
float SteepestDrift(int pass, int lead) {
  if (WorkMode > 2) return 0.3F;
  // The strictest limit that leaves enough cycles wins: too few below 0.18 but enough below 0.2
  // give 0.2.
  if (HasEnoughCyclesBelow(0.18, pass, lead)) return 0.18F;
  return HasEnoughCyclesBelow(0.2, pass, lead) ? 0.2F : 0.3F;
}

}  // namespace

int RatePerMinute(double interval) { return interval != 0 ? RoundHalfEven(kSamplesPerMinute / interval) : 0; }

int MeanOverPasses(const Table<SmallInt, 1, kMaxPasses>& values) {
  int sum = 0;
  for (int pass = 1; pass <= PassCount; ++pass) sum += values[pass];
  return RoundedMean(sum, PassCount);
}

void MeasureHeartRates(const IntervalExtremes& extremes) {
  InitialMeanRR = MeanOverPasses(InitialPassMeanRR);
  RecordMeanRR = MeanOverPasses(PassMeanRR);
  if (InitialMeanRR != 0) InitialHeartRate = RatePerMinute(InitialMeanRR);
  if (InitialMeanRR == 0 || RecordMeanRR == 0) {
    AbortFlag = 1;
    return;
  }
  RecordHeartRate = RatePerMinute(RecordMeanRR);
  if (extremes.longest > 0) LowestHeartRate = RatePerMinute(extremes.longest);
  // Without a usable interval, shortest is still 1000 samples, or 4 seconds, which gives 15 per
  // minute.
  HighestHeartRate = RatePerMinute(extremes.shortest);
  RegularMeanRR = MeanOfRegularIntervals();
}

void MarkDriftingLeads() {
  for (int pass = 1; pass <= PassCount; ++pass) {
    const int last = Cikl[pass];
    for (int i = 1; i <= LeadCount; ++i) {
      const int lead = LeadOfPass(pass, i);
      const float steepest = SteepestDrift(pass, lead);
      for (int cycle = 1; cycle < last; ++cycle) {
        const float drift = IsolineSlope[lead][cycle];
        if (drift <= kNoSlope || std::fabs(drift) < steepest) continue;
        CycleLeadStatus[lead][cycle] = kLeadBaselineMoves;
        // The last cycle has no interval behind it, so it shares the mark of the one before.
        if (cycle == last - 1) CycleLeadStatus[lead][last] = kLeadBaselineMoves;
      }
    }
  }
}

}  // namespace ecg
