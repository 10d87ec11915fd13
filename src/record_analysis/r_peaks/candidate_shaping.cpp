#include "record_analysis/r_peaks/candidate_shaping.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>
#include <utility>
#include <vector>

#include "record_analysis/r_peaks/lead_walks.h"

namespace ecg {
namespace {

/// A stretch of the signal and how far it rises or falls.
struct Stretch {
  int from = 0;
  int to = 0;
  int height = 0;

  bool Found() const { return to != 0; }
};

/// How the walk to the last trough of a complex goes on.
struct Advance {
  /// Samples to the next trough; 0 = the walk ends.
  int step = 0;
  /// Above 0 when a wave that is stepped over proves to be the complex: its peak is searched anew from this sample.
  int later_peak = 0;
};

/// The largest rise within a fall.
Stretch FindLargestRise(int peak, int trough) {
  Stretch largest;
  for (int i = peak; i < trough - 4;) {
    if (Rise(i, i + 1) <= 0 || Rise(i + 1, i + 2) <= 0) {
      ++i;
      continue;
    }
    int top = i + 2;
    while (top < trough - 2 && (Rise(top, top + 1) > 0 || Rise(top, top + 2) > 0)) ++top;
    if (!largest.Found() || Rise(i, top) > largest.height) largest = {i, top, Rise(i, top)};
    i = top + 2;
  }
  return largest;
}

/// The largest fall within a rise, searched backwards.
Stretch FindLargestFall(int onset, int peak) {
  Stretch largest;
  for (int i = peak - 1; i > onset + 2;) {
    if (Fall(i - 1, i) < 0 || Fall(i - 2, i - 1) < 0) {
      --i;
      continue;
    }
    int top = i - 2;
    while (top > onset + 2 && (Fall(top - 1, top) >= 0 || Fall(top - 2, top) >= 0)) --top;
    if (!largest.Found() || Fall(top, i) > largest.height) largest = {top, i, Fall(top, i)};
    i = top - 2;
  }
  return largest;
}

/// Finds peak, trough, onset and end of the complex around a steep fall. What turns up on the way, such as a later and
/// larger wave, can send the search back to an earlier phase. Last, the complex is measured, and what is only noise or
/// a step of the baseline is cut off. The class is the complex that it shapes.
class CandidateShaping : private QrsCandidate {
 public:
  CandidateShaping(const PeakSearch& search, const PreviousCandidate& previous, int earliest)
      : search_(search), previous_(previous), earliest_(earliest) {}

  QrsCandidate Shape(int fall) {
    peak = fall;
    trough = fall + 5;
    Phase phase = Phase::kPeakAndTrough;
    while (phase != Phase::kDone) phase = Run(phase);
    return *this;
  }

 private:
  enum class Phase { kPeakAndTrough, kOnset, kEnd, kMeasures, kDone };

  Phase Run(Phase phase) {
    switch (phase) {
      case Phase::kPeakAndTrough:
        return FindPeakAndTrough();
      case Phase::kOnset:
        return FindOnset();
      case Phase::kEnd:
        return FindEnd();
      case Phase::kMeasures:
        return MeasureAndTrim();
      case Phase::kDone:
        break;
    }
    return Phase::kDone;
  }

  // ---- Peak and trough

  Phase FindPeakAndTrough() {
    first_peak = first_trough = second_peak = 0;
    const std::pair start(peak, trough);
    while (const int step = StepBackToPeak()) peak -= step;
    while (const int step = StepToFirstTrough()) trough += step;
    SettleOnExtremes(peak, trough);
    if (const std::pair fall(peak, trough); std::ranges::find(shaped_falls_, fall) == shaped_falls_.end()) {
      shaped_falls_.push_back(fall);
      return Phase::kOnset;
    }

    // From a wave right behind a spike the search climbs back onto the spike, which would send it to that wave again,
    // for ever. This time the spike stays behind, like an earlier complex.
    earliest_ = std::max(earliest_ + 1, trough);
    shaped_falls_.clear();
    std::tie(peak, trough) = start;
    return Phase::kPeakAndTrough;
  }

  int StepBackToPeak() const {
    if (peak < 5 || peak <= earliest_) return 0;
    if (Rise(peak, peak - 1) > 0) return 1;
    if (peak - 3 <= earliest_) return 0;
    if (Rise(peak, peak - 2) > 1) return 2;
    if (Rise(peak, peak - 3) > 5) return 3;
    return 0;
  }

  int StepToFirstTrough() const {
    if (trough >= AnalysisLimit - 5) return 0;
    if (const int step = StepDown(trough)) return step;
    return trough < AnalysisLimit - 7 ? StepDownOverNotch(trough) : 0;
  }

  // ---- Onset

  Phase FindOnset() {
    int recovered = trough;  // where the signal is back up behind the trough
    while (const int step = recovered <= AnalysisLimit - 5 ? StepUp(recovered) : 0) recovered += step;

    onset = peak;
    WalkBackToFoot(recovered);
    if (JoinEarlierPeak()) WalkBackToFoot(recovered);
    return Phase::kEnd;
  }

  void WalkBackToFoot(int recovered) {
    while (const int step = MayMoveOnsetBack(5) ? StepBackToFoot(recovered) : 0) onset -= step;
    if (Rise(onset, peak) < 7 || peak - onset < 2) onset = peak;  // no upstroke: the complex begins with its fall
  }

  /// The onset stays out of the complex before, unless that is very close.
  bool MayMoveOnsetBack(int first_sample) const {
    return onset > first_sample && (!previous_.found_now || onset > previous_.end || onset >= peak - 10);
  }

  /// One step back down the upstroke of R, 0 = this is its foot. The wider the step, the more it has to descend.
  int StepBackToFoot(int recovered) const {
    if (Fall(onset, onset - 1) > 2) return 1;
    if (Fall(onset, onset - 2) > 3) return 2;
    if (Fall(onset, onset - 3) > 6) return 3;
    if (Fall(onset, onset - 5) > 7) return 5;
    // The upstroke halts. That is only a notch or a slur when it is steep again 40 or 60 ms back.
    if (onset > 10 && Fall(onset, onset - 10) > 10 && Fall(onset - 5, onset - 10) > 7) return 5;
    if (onset > 15 && Fall(onset, onset - 15) > 5 &&
        (Fall(onset - 10, onset - 15) > 10 || Fall(onset - 5, onset - 15) > 12)) {
      return 10;
    }
    // Further back only a steep piece of the upstroke counts, and none that comes from far below the complex.
    const auto rises_from = [&](int distance, int least_rise) {
      const int foot = onset - distance;
      return foot > 0 && Fall(onset, foot) > 10 && Fall(foot + 5, foot) > least_rise && Fall(recovered, foot) < 15;
    };
    if (rises_from(17, 10)) return 17;
    if (rises_from(20, 10)) return 15;
    if (rises_from(22, 10)) return 17;
    if (rises_from(25, 15)) return 20;
    return 0;
  }

  /// The onset may be the trough behind an earlier peak. A sharp one belongs to the complex (true), a blunt one is the
  /// wave before it: then the complex begins on its top.
  bool JoinEarlierPeak() {
    if (!search_.earlier_peaks || onset >= peak) return false;
    const int foot = onset;
    while (const int step = MayMoveOnsetBack(6) ? StepBackToEarlierPeak() : 0) onset -= step;
    if (Rise(foot, onset) < 8 || foot - onset < 2) {
      onset = foot;
      return false;
    }

    const bool sharp =
        onset > 10 && (Rise(onset - 2, onset) > 10 || Rise(onset - 5, onset) > 20 || Rise(onset - 10, onset) > 35);
    if (!sharp) return false;
    const int reached = onset;
    for (int i = reached - 9; i < reached; ++i) {
      if (Rise(onset, i) > 0) onset = i;
    }
    first_peak = onset;
    first_trough = foot;
    return true;
  }

  int StepBackToEarlierPeak() const {
    if (Rise(onset, onset - 1) >= 2) return 1;
    if (Rise(onset, onset - 2) >= 4) return 2;
    if (onset > 7 && Rise(onset, onset - 3) >= 6) return 3;
    if (onset > 8 && Rise(onset, onset - 4) >= 8) return 4;
    if (onset > 9 && Rise(onset, onset - 5) >= 8) return 5;
    return 0;
  }

  // ---- End

  Phase FindEnd() {
    WalkToLastTrough();
    end = trough;
    if (trough <= AnalysisLimit - 25) {
      while (const int step = StepBackUp()) end += step;
    }

    if (trough > AnalysisLimit - 25 || second_peak != 0) return EndFound();
    if (end - onset > 50 && Fall(peak, trough) > Rise(onset, end)) {
      while (end > trough && Rise(onset, end - 1) > 0) --end;
      return EndFound();
    }
    const bool falls_again = Fall(end, end + 2) > 18 || Fall(end, end + 5) > 20 || Fall(end, end + 10) > 30;
    return falls_again ? TakeLateWave() : EndFound();
  }

  Phase EndFound() {
    if (later_wave_) return Phase::kPeakAndTrough;
    rejected = trough > AnalysisLimit - 25 && trough - peak < 5;
    return Phase::kMeasures;
  }

  /// Behind the first trough the fall may go on, or another wave may follow that proves to be the complex: then
  /// later_wave_ is set, with `peak` and `trough` on that wave.
  void WalkToLastTrough() {
    later_wave_ = false;
    for (Advance advance = NextAdvance(); advance.step > 0; advance = NextAdvance()) {
      trough += advance.step;
      if (advance.later_peak == 0) continue;
      peak = advance.later_peak;
      later_wave_ = true;
    }
  }

  Advance NextAdvance() const {
    if (trough > AnalysisLimit - 5) return {};
    if (const int step = StepDown(trough)) return {step};

    if (trough > AnalysisLimit - 7) return {};
    // What is wide already and follows the last complex so soon may be its T wave: it is not made any wider.
    const bool wide_and_close = previous_.found_now && peak - previous_.peak < 65 && trough - onset >= 30;
    if (wide_and_close) return {};
    if (const int step = StepDownOverNotch(trough)) return {step};

    if (trough > AnalysisLimit - 11 || IsAbovePeak(trough + 5)) return {};
    const bool falls_behind_small_wave = Fall(trough, trough + 10) > 10 && Fall(trough + 5, trough + 10) > 7;
    if (falls_behind_small_wave) return AdvanceOverSmallWave();
    if (trough > AnalysisLimit - 16 || IsAbovePeak(trough + 10)) return {};
    return FallsBehindWave(trough) || HasTroughBehindWave() ? AdvanceOverLargeWave() : Advance{};
  }

  bool IsAbovePeak(int sample) const { return Rise(peak, sample) > 0; }

  /// A wave of up to 10 samples is a notch in the fall, unless it is higher than the peak.
  Advance AdvanceOverSmallWave() const {
    for (int i = trough; i < trough + 10; ++i) {
      if (IsAbovePeak(i)) return {.step = 10, .later_peak = i};
    }
    return {later_wave_ ? 0 : 5};
  }

  /// Behind the wave the signal rises steeply out of a lower trough.
  bool HasTroughBehindWave() const {
    const int behind = trough + 15;
    return trough < AnalysisLimit - 25 && Fall(trough, behind) > 0 &&
           (Rise(behind, behind + 5) > 20 || Rise(behind, behind + 10) > 20);
  }

  /// A wave of up to 15 samples is the complex when it is higher than the peak, or far larger than a blunt wave before
  /// it. Otherwise it is a notch, as long as the fall is steep in spite of it.
  Advance AdvanceOverLargeWave() const {
    int top = trough;
    for (int i = trough; i < trough + 15; ++i) {
      if (Rise(top, i) > 0) top = i;
    }
    int bottom = trough + 15;
    for (int i = top + 1; i <= top + 10; ++i) {
      if (Fall(bottom, i) > 0) bottom = i;
    }

    const int first_swing = std::max(Rise(onset, peak), Fall(peak, trough));
    const bool first_is_blunt = first_swing < 1.5 * (top - peak);
    const bool is_far_larger = Fall(top, bottom) > 1.5 * first_swing;
    if (IsAbovePeak(top) || (is_far_larger && first_is_blunt)) {
      const int behind_top = std::min(top + 10, bottom);  // on the fall, from where the search climbs back to the top
      return {.step = 15, .later_peak = behind_top};
    }
    const bool steep = Fall(peak, trough + 10) > 2 * (trough + 10 - peak);
    return {steep && !later_wave_ ? 10 : 0};
  }

  int StepBackUp() const {
    if (end > AnalysisLimit - 5) return 0;
    if (const int step = StepToEnd(end, onset)) return step;

    // Deep below the onset the complex can't be over yet, even if the signal is flat for a while.
    if (end > AnalysisLimit - 26 || Fall(onset, end) <= 0.8 * Fall(peak, trough)) return 0;
    if (Rise(onset, end + 5) > 10 || Rise(onset, end + 10) > 0 || Rise(onset, end + 15) > 0) return 0;
    const bool rises_later =
        Rise(end, end + 20) > 15 && (Rise(end + 15, end + 20) > 20 || Rise(end + 15, end + 25) > 25);
    return rises_later ? 15 : 0;
  }

  /// Right behind the end the signal falls steeply once more: the peak there is the complex itself or its second peak.
  Phase TakeLateWave() {
    const int fall = Fall(peak, trough);
    const bool larger = Rise(peak, end) > 0 && (Fall(end, end + 5) > fall || Fall(end, end + 10) > fall);
    if (end - peak > 15 && larger) {
      peak = end;
      trough = end + 1;
      return Phase::kPeakAndTrough;
    }
    if (later_wave_) return Phase::kPeakAndTrough;

    if (Rise(onset, peak) < 4) {
      onset = peak;
      peak = end;
    } else {
      first_peak = peak;
      first_trough = trough;
      second_peak = end;
    }
    trough = end + 1;
    return Phase::kEnd;
  }

  // ---- Measures

  Phase MeasureAndTrim() {
    MeasureSwing();
    bool changed = DropSmallFirstPeak();
    steepness = MeasureSteepness();
    GradeBaselineStep();
    // From six leads on, the others outvote one that lies on a step.
    const bool may_be_step =
        LeadCount < 6 && search_.mode != PeakSearchMode::kOneCycle && baseline_step != BaselineStep::kNone;
    if (!changed && may_be_step) changed = LeaveStepBefore() || MoveIntoStep();

    sharpness = MeasureSharpness();
    noise = LeadCount == 1 ? MeasureNoise() : 0;
    if (previous_.exists && previous_.end >= peak) rejected = true;
    if (LeadCount == 1 && DropNoisyFirstPeak(changed)) changed = true;
    return changed && !rejected ? Phase::kMeasures : Phase::kDone;
  }

  void MeasureSwing() {
    highest = peak;
    if (first_peak > 0 && Rise(highest, first_peak) > 0) highest = first_peak;
    if (second_peak > peak && Rise(highest, second_peak) > 0) highest = second_peak;
    lowest = trough;
    if (first_trough > 0 && Fall(lowest, first_trough) > 0) lowest = first_trough;
    swing = Fall(highest, lowest);
  }

  /// A small first peak is the end of the wave before: the complex begins on its top.
  bool DropSmallFirstPeak() {
    if (first_peak == 0 || first_trough <= first_peak || first_peak >= highest) return false;
    const int fall = Fall(first_peak, first_trough);
    const float slope = first_trough > onset ? static_cast<float>(fall) / static_cast<float>(first_trough - onset) : 0;
    const bool small = (slope < 2.0F && fall < 0.6 * swing) || (slope < 3.0F && fall < 0.5 * swing);
    if (!small) return false;
    onset = first_peak;
    first_peak = 0;
    return true;
  }

  int MeasureSteepness() const {
    const int first = std::min(highest, lowest);
    const int last = std::max(highest, lowest);
    if (last - first <= 10) return swing;
    int largest = 0;
    for (int i = first; i <= last - 5; ++i) {
      for (int j = i + 5; j <= std::min(i + 10, last); ++j) largest = std::max(largest, Fall(i, j));
    }
    return largest;
  }

  void GradeBaselineStep() {
    baseline_fall = Fall(onset, end);
    const int fall = baseline_fall;
    const bool step_down = (fall > 80 && (2 * fall > swing || Rise(onset, peak) < fall)) || 1.4 * fall > swing;
    const bool step_up = fall < -100 || (fall < -75 && fall < -0.7 * swing) || (fall < -40 && fall < -0.8 * swing) ||
                         fall < -0.9 * swing;
    if (step_down) {
      baseline_step = fall > 0.8 * swing ? BaselineStep::kStrong : BaselineStep::kMarked;
    } else {
      baseline_step = step_up ? BaselineStep::kStrong : BaselineStep::kNone;
    }
  }

  /// The first peak lies on the step, the complex behind it.
  bool LeaveStepBefore() {
    if (first_peak == 0 || first_trough <= first_peak) return false;
    const bool apart = std::abs(Fall(onset, first_trough)) > std::abs(Fall(first_trough, end)) ||
                       Rise(first_trough, peak) > Rise(onset, first_peak) ||
                       (previous_.exists && previous_.end >= first_peak);
    if (!apart) return false;
    onset = first_trough;
    first_peak = 0;
    return true;
  }

  /// The complex is a small wave on a long slope.
  bool MoveIntoStep() {
    const int upstroke = Rise(onset, peak);
    if (baseline_fall > 0 && upstroke < 0.15 * swing) {
      const int fall_before = previous_.exists ? Fall(previous_.end, peak) : Fall(std::max(onset - 100, 2), onset);
      if (swing >= fall_before && upstroke >= 0.05 * swing && end - onset <= 60) return false;
      const Stretch rise = FindLargestRise(peak, trough);
      if (rise.height <= 4) return false;
      onset = rise.from;
      peak = rise.to;
      return true;
    }
    if (baseline_fall < 0 && peak - onset > 20) {
      const Stretch fall = FindLargestFall(onset, peak);
      if (!fall.Found()) return false;
      onset = fall.to;
      return true;
    }
    return false;
  }

  int MeasureSharpness() const {
    if (Rise(onset, peak) > Rise(trough, end)) {
      return Fall(peak, std::max(onset, peak - 5)) + Fall(peak, std::min(trough, peak + 5));
    }
    return Rise(trough, std::min(end, trough + 5)) + Rise(trough, std::max(peak, trough - 5));
  }

  /// Sums the flanks of the small peaks in the 50 samples before and behind the complex.
  int MeasureNoise() const {
    int sum = 0;
    int i = std::max(onset - 50, 3);
    if (previous_.exists) i = std::max(i, previous_.end + 2);
    while (i < end + 50 && i < AnalysisLimit - 5) {
      if (Fall(i, i - 2) > 1 && Fall(i, i + 2) > 1) {
        const bool before = i < onset;
        int left = i - 2;
        while (left > (before ? 2 : end) && Fall(left, left - 1) > 0) --left;
        int right = i + 2;
        while (right < (before ? peak : end + 50) && Fall(right, right + 1) > 0) ++right;
        sum += Fall(i, left) + Fall(i, right);
        i = right + 1;
      }
      ++i;
      if (i > onset - 2 && i < end) i = end + 5;
    }
    return sum;
  }

  bool DropNoisyFirstPeak(bool changed) {
    if (first_peak == 0 || first_trough == 0) return false;
    const int height = std::max(Fall(first_peak, first_trough), Fall(first_peak, onset));
    const bool early = previous_.exists && peak - previous_.peak < search_.SingleLeadMeanRR;
    const bool noisy = (!changed && 3 * height < noise) || (2 * height < noise && early);
    if (!noisy) return false;
    onset = first_trough;
    first_peak = 0;
    return true;
  }

  const PeakSearch& search_;
  const PreviousCandidate& previous_;
  int earliest_;
  bool later_wave_ = false;
  /// Peak and trough of the falls that the search has been at.
  std::vector<std::pair<int, int>> shaped_falls_;
};

}  // namespace

int QrsCandidate::Upstroke() const { return Rise(onset, peak); }

int QrsCandidate::Recovery() const { return Rise(trough, end); }

QrsCandidate ShapeCandidate(const PeakSearch& search, const PreviousCandidate& previous, int earliest, int fall) {
  return CandidateShaping(search, previous, earliest).Shape(fall);
}

}  // namespace ecg
