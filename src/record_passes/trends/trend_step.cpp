/*
 * Turns the sums of one step into trend entries and running extremes. EndTrendStep takes the heart
 * rate first, because it decides how many PQ values are enough and is also handed to the ST and T
 * trends. PQ, conduction, the leads and QT follow. Results go to the tables at PassStep, to
 * MonitoringResult for the recording and to PassFindings for the pass, with BeatCursor, the beat
 * that closes the step, marking where an extreme was found.
 */
#include "record_passes/trends/trend_step.h"

#include <algorithm>

#include "base/rounding.h"
#include "monitoring/beat_classes.h"
#include "monitoring/beat_numbers.h"
#include "monitoring/beat_pass.h"
#include "monitoring/step_trends.h"
#include "record_passes/pass_position.h"
#include "record_passes/trends/rhythm_events.h"
#include "record_passes/trends/st_trend.h"
#include "record_passes/trends/t_trend.h"
#include "recording/monitoring_events.h"
#include "recording/monitoring_result.h"
#include "recording/processing_options.h"
#include "recording/start_references.h"

namespace ecg {
namespace {

// ---- Heart rate

/// A rate takes three intervals. A slow rhythm that has only two in the step borrows the first one of the next step.
void BorrowNextBeat(ValueSum& intervals) {
  const int next = BeatCursor + 1;
  if (intervals.count != 2 || next >= BeatCount) return;
  if (HasClass(next, kArtefactBeat) || BeatRR[next] <= 0) return;
  const bool belongs_to_rhythm = HasOtherClass(next, {kVentricularBeat, kSupraventricularBeat, kAberrantBeat}) ||
                                 HasMark(BeatCursor, kBigeminyMark) || HasClass(next, ClassOfRhythm(CurrentRhythm));
  if (belongs_to_rhythm && BeatOnset[next] < (PassStep + 1) * StepLength()) intervals.Add(BeatRR[next]);
}

// The samples add up over all steps beyond the limit, while rate and beat change only at a new
// extreme, which therefore takes the total over. The slow rate has to start high, since 0 could
// not be undercut.
void NoteExcursion(int rhythm, int rate, const ValueSum& intervals, PassFindings& findings) {
  const bool fibrillation = rhythm == kFibrillationRhythm;
  auto& [fast, slow] = fibrillation ? findings.fibrillation_rates : findings.rates;
  if (rate > (fibrillation ? P_max_css_merc : P_max_css)) {
    fast.samples += intervals.sum;
    if (rate > fast.rate) fast = {fast.samples, rate, BeatCursor};
  }
  if (rate < (fibrillation ? P_min_css_merc : P_min_css)) {
    slow.samples += intervals.sum;
    if (rate < slow.rate) slow = {slow.samples, rate, BeatCursor};
  }
}

/// Result: the rate of the fastest rhythm in the step; 0 = none has enough beats.
int EndRateStep(StepSums& step, PassFindings& findings) {
  BorrowNextBeat(step.rhythm_rr[CurrentRhythm]);
  int highest = 0;
  for (int rhythm = 0; rhythm <= step.rhythm_rr.kLast; ++rhythm) {
    const ValueSum& intervals = step.rhythm_rr[rhythm];
    // Each rhythm needs three intervals of its own: two rhythms with two each give no rate.
    if (intervals.count <= 2 || intervals.Mean() <= 0) continue;
    const int rate = RoundHalfEven(static_cast<double>(PortionLength2) / intervals.Mean());
    if (PassesTakeParts() && AlarmMode == 0) NoteExcursion(rhythm, rate, intervals, findings);
    highest = std::max(highest, rate);
  }
  if (highest > 0) TrendTable[PassStep].HeartRate = highest;
  return highest;
}

// ---- PQ and QT

int MeanInHundredths(const ValueSum& samples) {
  // With a RateFactor of 1, three intervals that sum to 96 samples give 96 / 6 = 16, or 0.16 s.
  // The count must not be 0; both callers check it first.
  return RoundHalfEven(static_cast<float>(samples.sum) / (static_cast<float>(2 * samples.count) * RateFactor));
}

void EndPqStep(const ValueSum& samples, int heart_rate, LongestInterval& longest) {
  // A slow step holds fewer beats, so fewer values suffice. A heart rate of 0, meaning none was
  // found, also falls below 45 and lets a single PQ count.
  const int least_count = heart_rate < 45 ? 1 : heart_rate < kSlowStepRate ? 2 : 3;
  if (samples.count < least_count) return;
  const int pq = MeanInHundredths(samples);
  TrendTable[PassStep].Pq = pq;
  if (pq > MonitoringResult.StepPqMax) {
    MonitoringResult.StepPqMax = pq;
    MonitoringResult.StepPqMaxPosition = BeatOnset[BeatCursor];
  }
  // A minimum of 0 means none yet, so the first positive PQ is taken whatever its size.
  if (pq > 0 && (pq < MonitoringResult.StepPqMin || MonitoringResult.StepPqMin == 0)) {
    MonitoringResult.StepPqMin = pq;
    MonitoringResult.StepPqMinPosition = BeatOnset[BeatCursor];
  }
  longest.Offer(0.01 * pq, BeatCursor);
}

void EndQtStep(const ValueSum& samples, LongestInterval& longest) {
  if (samples.count < 3) return;
  const int qt = MeanInHundredths(samples);
  TrendTable[PassStep].Qt = qt;
  if (qt > MonitoringResult.StepQtMax) {
    MonitoringResult.StepQtMax = qt;
    MonitoringResult.StepQtMaxPosition = BeatOnset[BeatCursor];
  }
  longest.Offer(0.01 * qt, BeatCursor);
}

}  // namespace

bool IsSummarizedBlock(int block) { return PassesTakeParts() && (AlarmMode != 0 || block == PassEndBlock); }

void EndTrendStep(int block, StepSums& step, PassFindings& findings) {
  const int heart_rate = EndRateStep(step, findings);
  // Added before EndPqStep applies its least count, so a step too sparse for a trend entry still
  // contributes to the summary.
  if (IsSummarizedBlock(block)) findings.last_block_pq.Add(step.pq);
  EndPqStep(step.pq, heart_rate, findings.longest[kPqFinding]);
  if (ConductionState > kNormalConduction)
    ConductionTrend[PassStep] = ConductionState == kRightBundleBranchBlock ? 1 : 2;

  for (int lead = 1; lead <= LeadCount; ++lead) {
    EndStStep(lead, step, heart_rate);
    EndTStep(lead, block, step.leads[lead].t_depth, heart_rate, findings.t_drops[lead]);
  }
  if (VentricularRhythmFlag == 0) {
    if (IsSummarizedBlock(block)) findings.last_block_qt.Add(step.qt);
    EndQtStep(step.qt, findings.longest[kQtFinding]);
  }

  // This comes last, because the entries above are written at the old PassStep from the old sums.
  PassStep = StepAfter(PassStep, BeatCursor);
  step = {};
}

}  // namespace ecg
