// Where the T wave of a lead is searched, against which baseline, and its phases there.

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "base/rounding.h"
#include "monitoring/forms/form_table.h"
#include "monitoring/measurement/complex_measurement.h"
#include "monitoring/measurement/first_smallest.h"
#include "monitoring/measurement/t_wave/lead_t_wave.h"
#include "monitoring/p_waves/p_reference.h"
#include "recording/recorder_constants.h"
#include "recording/start_references.h"

namespace ecg::t_wave {
namespace {

/// The ST segment is left out. Behind a wide QRS there is hardly any, and T begins at once.
int WindowStart(const LeadTWave& t) {
  const int start = t.qrs_end + std::min<int>(RoundHalfEven(0.15 * TrackedQt), Dur75);
  if (start - t.onset <= Dur175) return start;
  return std::max(start - Dur75, t.onset + Dur175);
}

/// Up to 20 ms before the onset, as far as the signal keeps the level of the onset.
int BaselinePoint(const LeadTWave& t) {
  int point = t.onset - Dur20;
  while (point < t.onset && std::abs(t.signal[point] - t.signal[t.onset]) >= 6) ++point;
  return point;
}

// ---- The newest complex: what follows it isn't known yet

/// A QRS that is wider than that of a main form moves the end of T by as much.
int WideQrsAllowance(const LeadTWave& t) {
  int allowance = 0;
  for (const int form : {kChangedForm, kMainForm}) {
    const auto& measures = FormTable[form].Measures;
    if (measures[kQrsMeasure] <= 0) continue;
    const int wider = t.qrs_end - t.onset - measures[kQrsMeasure];
    allowance += std::clamp(wider - (measures[kQtMeasure] - TrackedQt), 0, 13);
  }
  return allowance;
}

/// A complex that falls into the previous T wave doesn't begin on the baseline: the start of the window may be nearer
/// to it.
void LeaveRaisedOnset(LeadTWave& t) {
  const bool on_previous_t = t.complex.RR < TrackedQt - Dur25;
  if (!(std::abs(t.baseline_slope) > 0.6 && on_previous_t && t.window_end - t.window_start > Dur35)) return;

  const float slope = t.signal.Slope(t.window_start, t.window_end);
  if (std::abs(slope) < 0.75 * std::abs(t.baseline_slope)) {
    t.baseline_slope = slope;
    t.baseline_point = t.window_start;
  }
}

/// The size of a slope as a whole number: floats without a sign have the order of their bits.
std::uint32_t Steepness(float slope) { return std::bit_cast<std::uint32_t>(std::abs(slope)); }

/// The window ends near the expected end of T, where the baseline to it is flattest.
void EndAtFlattestBaseline(LeadTWave& t, int expected_end) {
  const int first = std::max(expected_end - Dur75, t.baseline_point + 1);
  const int last = expected_end + Dur100 - 1;
  const SignalStretch ends = t.signal.Stretch(first, last);
  const int level = t.signal[t.baseline_point];
  FirstSmallest least_slope(Steepness(1000));
  for (int i = 0; i < ends.size(); ++i) {
    least_slope.Offer(Steepness(SlopePer5Ms(ends[i] - level, first + i - t.baseline_point)), i);
  }
  const int flattest = least_slope.Index() < 0 ? kNoPosition : first + least_slope.Index();

  t.window_end = IsPosition(flattest) ? flattest : expected_end;
  t.nominal_window_end = t.window_end;
  // Where all baselines are too steep, the one that was tried last stays.
  if (first <= last) t.baseline_slope = t.signal.Slope(t.baseline_point, IsPosition(flattest) ? flattest : last);
  if (!IsPosition(flattest)) return;
  LeadTEndEstimate[t.lead] = flattest + WindowOffset;
  LeaveRaisedOnset(t);
}

// ---- Older complexes

/// The window stops before the P wave of the next beat, unless that beat is early or its P wave would cut into T.
int EndBeforeNextBeat(const LeadTWave& t, int expected_end) {
  const int end = expected_end + Dur75;
  if (!IsPosition(t.next_onset)) return end;

  const int pq = CurrentPReference().RefPQ;
  const int next_rr = ComplexWindow[t.number - 1].RR;
  const bool next_is_early = next_rr <= MonitorExpectedQt + pq && next_rr <= 0.9 * ReferenceRR;
  const bool p_cuts_into_t = pq > Dur200 && t.next_onset - pq <= expected_end - Dur20;
  const int before_qrs = std::min(end, t.next_onset - Dur20);
  return next_is_early || p_cuts_into_t ? before_qrs : std::min(before_qrs, t.next_onset - pq);
}

/// Where there is room before the next P wave, the window grows as long as that makes the baseline flatter.
void ExtendToFlatterBaseline(LeadTWave& t) {
  if (!IsPosition(t.next_onset)) return;
  const int before_p = t.next_onset - std::max<int>(Dur200, CurrentPReference().RefPQ + Dur20);
  const int limit = std::min(t.nominal_window_end + Dur75, before_p);
  for (int x = t.nominal_window_end + 1; x < limit; ++x) {
    const float slope = t.signal.Slope(t.baseline_point, x);
    if (std::abs(slope) < std::abs(t.baseline_slope) - 0.02) {
      t.window_end = x;
      t.baseline_slope = slope;
    } else if (std::abs(t.baseline_slope) < 0.15) {
      return;
    }
  }
}

WindowOutcome PlaceBeforeNextBeat(LeadTWave& t, int expected_end) {
  const int end = EndBeforeNextBeat(t, expected_end);
  if (end < t.baseline_point) return WindowOutcome::kLeadUnfit;
  if (end == t.baseline_point) return WindowOutcome::kComplexUnfit;

  t.nominal_window_end = end;
  t.window_end = end;
  t.baseline_slope = t.signal.Slope(t.baseline_point, end);
  ExtendToFlatterBaseline(t);

  // A steep baseline costs a lead its better code and its T wave; one that has no code to lose is measured all the
  // same. Close to the next QRS the slope may be the fault of that complex.
  const int code = t.complex.LeadCodes[t.lead];
  const bool clear_of_next = IsPosition(t.next_onset) && t.next_onset - Dur50 > t.window_end;
  const bool drifts = std::abs(t.baseline_slope) > 1.0 && clear_of_next;
  return drifts && code > kGoodLead && code != kSwingLead ? WindowOutcome::kLeadUnfit : WindowOutcome::kPlaced;
}

// ---- Phases

/// Tells whether the signal comes back towards the baseline within 100 ms. Right before the next QRS it has no time to.
bool Returns(const LeadTWave& t, const Phase& phase) {
  const bool untestable = !IsPosition(t.next_onset) || t.next_onset - phase.position <= Dur25;
  if (t.number != kNewComplex && untestable) return true;

  int remainder = phase.sign * t.Deviation3(phase.position + Dur20);
  for (const int offset : {int{Dur40}, int{Dur60}, int{Dur100}}) {
    if (phase.position + offset > t.window_end) break;
    remainder = std::min(remainder, phase.sign * t.Deviation3(phase.position + offset));
  }
  return phase.Size() - remainder >= (phase.Size() <= 20 ? 3 : 6);
}

}  // namespace

int QtAllowance(int complex) {
  const QrsComplex& measured = ComplexWindow[complex];
  int allowance = std::max<int>(TrackedQt, MonitorExpectedQt);
  for (const int form : {kChangedForm, kMainForm}) {
    const auto& measures = FormTable[form].Measures;
    if (measures[kQrsMeasure] <= 0) continue;
    allowance = std::max<int>(allowance, measures[kQtMeasure]);
    if (complex == kNewComplex) continue;

    const int wider = measured.QrsEnd - measured.Onset - measures[kQrsMeasure];
    const int already_granted = std::max(0, measures[kQtMeasure] - TrackedQt);
    allowance += std::clamp(wider - already_granted, 0, 15);
  }
  return allowance;
}

WindowOutcome PlaceWindow(LeadTWave& t, int& qt_allowance) {
  t.window_start = WindowStart(t);
  t.baseline_point = BaselinePoint(t);
  if (t.number != kNewComplex) return PlaceBeforeNextBeat(t, t.onset + qt_allowance);

  qt_allowance += WideQrsAllowance(t);
  EndAtFlattestBaseline(t, t.onset + qt_allowance);
  return WindowOutcome::kPlaced;
}

void FindPhases(LeadTWave& t) {
  constexpr int kOutOfScale = 30'000;
  // A deviation counts only while the signal still moves away from the baseline: the fading end of the QRS doesn't.
  int previous = MeanOfOdd<3>(t.SumOf3(t.window_start - 1)) - t.Baseline().At(t.window_start);
  const SignalStretch samples = t.signal.Stretch(t.window_start, t.window_end);
  const LineStretch baseline(t.Baseline(), t.window_start, t.window_end);
  Phase positive = t.positive;  // copies stay in registers
  Phase negative = t.negative;
  for (int i = 2; i < samples.size() - 2; i += 2) {
    const int sum = samples[i - 2] + samples[i - 1] + samples[i] + samples[i + 1] + samples[i + 2];
    const int deviation = MeanOfOdd<5>(sum) - baseline[i];  // Deviation5 at window_start + i
    if (deviation > std::max(positive.amplitude, previous) && deviation < kOutOfScale) {
      positive = {kUpwards, deviation, t.window_start + i};
    }
    if (deviation < std::min(negative.amplitude, previous) && deviation > -kOutOfScale) {
      negative = {kDownwards, deviation, t.window_start + i};
    }
    previous = deviation;
  }
  t.positive = positive;
  t.negative = negative;
  if (t.HasPhase() && !Returns(t, t.LastPhase())) t.LastPhase().Remove();
}

}  // namespace ecg::t_wave
