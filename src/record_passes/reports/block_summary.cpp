/*
 * Condenses the findings of a pass into BlockSummary. The counts come from the ectopy counters,
 * intervals and averaged complexes from PassFindings, and the ST levels from the trends. A figure
 * without enough data is left as it was, except for the averaged curve, which is emptied.
 */
#include "record_passes/reports/block_summary.h"

#include "base/rounding.h"
#include "base/saturation.h"
#include "monitoring/step_trends.h"
#include "record_passes/trends/ectopy_counters.h"
#include "record_passes/trends/st_trend.h"
#include "recording/recorder_constants.h"

namespace ecg {
namespace {

bool HasEnough(const ValueSum& intervals) { return intervals.count > 4; }

double MeanSeconds(const ValueSum& intervals) {
  return static_cast<double>(intervals.sum) / (static_cast<double>(Dur1000) * intervals.count);
}

void SummarizeIntervals(const PassFindings& findings) {
  if (const ValueSum& rr = findings.last_block_rr; HasEnough(rr)) {
    // At 250 samples a second, five intervals of 1000 samples in all have a mean of 200, which
    // gives a rate of 75.
    BlockSummary.MeanRate = RoundHalfEven(60 * Dur1000 / rr.ExactMean());
  }
  if (HasEnough(findings.last_block_pq)) BlockSummary.MeanPq = MeanSeconds(findings.last_block_pq);
  if (HasEnough(findings.last_block_qt)) BlockSummary.MeanQt = MeanSeconds(findings.last_block_qt);
}

/// The first step in which a lead has a level gets it only when the second one ends.
void SummarizeStLevel(int lead) {
  const int step = StHistory[lead].StLastStep;
  if (step <= 0) return;
  const int level = TrendTable[step].StLevel[lead];
  if (level != kNoTrend) BlockSummary.StLevels[lead] = 0.1 * level;
}

void SummarizeComplex(int lead, const PassFindings& findings) {
  const ComplexSums& complex = findings.complexes[lead];
  auto& curve = BlockSummary.AverageComplexes[lead];
  if (complex.count <= 2) {
    curve.Fill(0);
    return;
  }
  for (int point = 1; point <= kMaxAverageQrsLength; ++point) {
    curve[point] = Saturated16(RoundedMean(complex.sums[point], complex.count));
  }
  // Shared by the leads, and left alone when none of them has three complexes.
  BlockSummary.AveragePoints = findings.average_points;
}

}  // namespace

void FillBlockSummary(const PassFindings& findings) {
  // Takes the uncertain beats in full, so this has to run before CountUncertainBeats adds their
  // share to the same counter. 5 certain and 10 uncertain beats give 15 here; afterwards the
  // counter would be 11 and the sum 21.
  BlockSummary.VentricularCount = Saturated16(EctopyCounters[kVentricularCounter] + UncertainVCount);
  BlockSummary.SupraventricularCount = Saturated16(EctopyCounters[kSupraventricularCounter]);
  BlockSummary.PauseCount = Saturated16(EctopyCounters[kPauseCounter]);
  SummarizeIntervals(findings);
  for (int lead = 1; lead <= LeadCount; ++lead) {
    SummarizeStLevel(lead);
    SummarizeComplex(lead, findings);
  }
}

}  // namespace ecg
